#pragma once

#include "CanvasTools.h"
#include "IVFilterBlockView.h"

class IVSLFilterSlider;
class QComboBox;
class QPushButton;

// Crops and straightens. It keeps no state: it shows that of the window's tools, whoever changed it.
class IVToolsBlockView : public IVFilterBlockView {
    Q_OBJECT

public:
    IVToolsBlockView(const QString &prefix, CanvasTools &tools);

    void reloadData() override;

private:
    QWidget *makeButtons();
    void fillCropPopUp();
    QToolButton *addToolButton(
        IVSLControl *row, CanvasTools::Tool tool, const QString &icon, const QString &toolTip);
    void cancelButtonAction();
    void keyPressEvent(QKeyEvent *event) override;

    CanvasTools &m_tools;
    QComboBox *const m_cropPopUp;
    IVSLControl *const m_ratio;
    IVSLFilterSlider *const m_angle;
    QToolButton *const m_cropButton;
    QToolButton *const m_straightenButton;
    QPushButton *const m_cancelButton;
    QPushButton *const m_editButton;
};
