#pragma once

#include <QWidget>

class IVSLControl;

// A settings panel: its rows in two columns, titles on the left.
class IVSimpleLayout : public QWidget {
    Q_OBJECT

public:
    explicit IVSimpleLayout(IVSLControl *control, QWidget *parent = nullptr);

private:
    void changeEvent(QEvent *event) override;

    IVSLControl *const m_control;
};
