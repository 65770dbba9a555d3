#pragma once

#include <QDoubleSpinBox>

// A field for a number, without arrows or needless zeros. It tells of a new number when the user leaves it or
// presses Return.
class NumberField : public QDoubleSpinBox {
    Q_OBJECT

public:
    NumberField(double min, double max, int digits);
    // For what takes the number that somebody is typing, but not the cursor.
    static void storeTypedNumber();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }
    QValidator::State validate(QString &input, int &position) const override;

private:
    QString textFromValue(double value) const override;
};
