#include "NumberField.h"

NumberField::NumberField(double min, double max, int digits)
{
    setDecimals(digits);
    setRange(min, max);
    setSingleStep(digits ? (max - min) / 100 : 1);
    setButtonSymbols(NoButtons);
    setKeyboardTracking(false);
    setAlignment(Qt::AlignCenter);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QSize NumberField::sizeHint() const
{
    return {55, QDoubleSpinBox::sizeHint().height()};
}

QString NumberField::textFromValue(double value) const
{
    QString text = QDoubleSpinBox::textFromValue(value);
    const QString point = locale().decimalPoint();
    if (!text.contains(point))
        return text;
    while (text.endsWith(locale().zeroDigit()))
        text.chop(1);
    return text.endsWith(point) ? text.chopped(point.size()) : text;
}
