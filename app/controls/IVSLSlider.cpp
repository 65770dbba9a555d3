#include "IVSLSlider.h"

#include <cmath>

#include <QGridLayout>
#include <QLabel>
#include <QSlider>

namespace {

constexpr int steps = 100;

} // namespace

IVSLSlider::IVSLSlider(const QString &title, const QString &minLabel, const QString &maxLabel, double min,
    double max, double value)
    : IVSLControl(title)
    , m_slider(new QSlider(Qt::Horizontal))
    , m_min(min)
    , m_max(max)
{
    m_slider->setRange(0, steps);
    m_slider->setPageStep(steps / 10);
    setValue(value);

    auto *content = new QWidget;
    auto *grid = new QGridLayout(content);
    grid->setContentsMargins(0, 3, 0, 0);
    grid->setSpacing(2);
    grid->addWidget(m_slider, 0, 0, 1, 2);
    grid->addWidget(new QLabel(minLabel), 1, 0);
    grid->addWidget(new QLabel(maxLabel), 1, 1, Qt::AlignRight);
    addContent(content);
}

double IVSLSlider::value() const
{
    return m_min + (m_max - m_min) * m_slider->value() / steps;
}

void IVSLSlider::setValue(double value)
{
    m_slider->setValue(int(std::lround((value - m_min) / (m_max - m_min) * steps)));
}
