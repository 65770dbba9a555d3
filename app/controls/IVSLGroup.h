#pragma once

#include "IVSLControl.h"

// Rows of a settings panel, one below the other. Spacings are points above the first and below the last one.
class IVSLGroup : public IVSLControl {
    Q_OBJECT

public:
    explicit IVSLGroup(const QList<IVSLControl *> &controls, int startSpacing = 0, int endSpacing = 0);

    int titleWidth() const override;
    void setTitleWidth(int width) override;

private:
    QList<IVSLControl *> m_controls;
};
