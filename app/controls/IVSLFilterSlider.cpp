#include "IVSLFilterSlider.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <QSignalBlocker>

#include "GradientSlider.h"
#include "NumberField.h"

IVSLFilterSlider::IVSLFilterSlider(const QString &title, double min, double max, double value, int digits)
    : IVSLControl(title)
    , m_slider(new GradientSlider)
    , m_field(new NumberField(min, max, digits))
    , m_stepsPerUnit(std::pow(10, digits))
{
    if (digits == 0) // a single kelvin shows nothing
        m_field->setSingleStep(std::max(1.0, (max - min) / 250));
    m_slider->setRange(int(std::lround(min * m_stepsPerUnit)), int(std::lround(max * m_stepsPerUnit)));
    m_slider->setSingleStep(std::max(1, (m_slider->maximum() - m_slider->minimum()) / 100));
    m_slider->setPageStep(m_slider->singleStep() * 10);
    addContent(m_slider);
    addContent(m_field);
    setValue(value);
    connect(m_slider, &QSlider::valueChanged, this, [this](int steps) { change(steps / m_stepsPerUnit); });
    connect(m_field, &QDoubleSpinBox::valueChanged, this, &IVSLFilterSlider::change);
}

void IVSLFilterSlider::setValue(double value)
{
    const QSignalBlocker quietSlider(m_slider);
    const QSignalBlocker quietField(m_field);
    m_slider->setValue(int(std::lround(value * m_stepsPerUnit)));
    if (std::exchange(m_value, value) != value) // or what is being typed would go
        m_field->setValue(value);
}

void IVSLFilterSlider::change(double value)
{
    setValue(value);
    Q_EMIT valueChanged(value);
}
