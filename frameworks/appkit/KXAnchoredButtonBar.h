#pragma once

#include <array>

#include "KXView.h"

class QHBoxLayout;

// A bar of buttons below a panel: some on the left, some in the middle, some on the right.
class KXAnchoredButtonBar : public KXView {
    Q_OBJECT

public:
    enum Gravity { Leading, Center, Trailing };

    explicit KXAnchoredButtonBar(QWidget *parent = nullptr);

    void addView(QWidget *view, Gravity gravity);
    void setSpacing(int spacing);

private:
    std::array<QHBoxLayout *, 3> m_groups;
};
