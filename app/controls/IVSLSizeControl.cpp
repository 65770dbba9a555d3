#include "IVSLSizeControl.h"

#include <cmath>

#include <QLabel>
#include <QSignalBlocker>

#include "NumberField.h"

namespace {

// A first size without extent has no proportion.
void follow(NumberField &field, double other, int side, int otherSide)
{
    if (side <= 0 || otherSide <= 0)
        return;
    const QSignalBlocker quiet(field);
    field.setValue(std::round(other * side / otherSide));
}

} // namespace

IVSLSizeControl::IVSLSizeControl(
    const QString &title, const QString &unit, int min, int max, QSize size, Sides sides)
    : IVSLControl(title)
    , m_width(new NumberField(min, max, 0))
    , m_height(new NumberField(min, max, 0))
{
    m_width->setValue(size.width());
    m_height->setValue(size.height());
    auto *unitField = new QLabel(unit);
    unitField->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    for (QWidget *part :
        std::initializer_list<QWidget *>{m_width, new QLabel(QStringLiteral("×")), m_height, unitField})
        addContent(part);

    if (sides == Sides::Free)
        return;
    connect(m_width, &QDoubleSpinBox::valueChanged, this,
        [this, size](double width) { follow(*m_height, width, size.height(), size.width()); });
    connect(m_height, &QDoubleSpinBox::valueChanged, this,
        [this, size](double height) { follow(*m_width, height, size.width(), size.height()); });
}

void IVSLSizeControl::setSize(QSize size)
{
    const QSignalBlocker quietWidth(m_width);
    const QSignalBlocker quietHeight(m_height);
    m_width->setValue(size.width());
    m_height->setValue(size.height());
}

QSize IVSLSizeControl::size() const
{
    return {int(m_width->value()), int(m_height->value())};
}
