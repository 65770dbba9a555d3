#pragma once

#include "IVSLControl.h"

class NumberField;

// Width and height. Each keeps the proportion of the first size when the other is typed.
class IVSLSizeControl : public IVSLControl {
    Q_OBJECT

public:
    IVSLSizeControl(const QString &title, const QString &unit, int min, int max, QSize size);

    QSize size() const;
    void setSize(QSize size);

    // Whether the width follows a typed height, and the other way round.
    void setReflectWidth(bool follows) { m_reflectWidth = follows; }
    void setReflectHeight(bool follows) { m_reflectHeight = follows; }

private:
    NumberField *m_width;
    NumberField *m_height;
    bool m_reflectWidth = true;
    bool m_reflectHeight = true;
};
