#pragma once

#include "KXView.h"

class QCheckBox;
class QHBoxLayout;
class QLabel;
class QToolButton;
class QVariantAnimation;

// A titled part of a panel that a click on its title folds away. Whether it is folded is kept for the next
// start.
class IVBlockView : public KXView {
    Q_OBJECT

public:
    explicit IVBlockView(QWidget *content = nullptr, QWidget *parent = nullptr);

    void setContent(QWidget *content);
    // The fold is kept under the prefix and the title, and taken from there. Without a prefix it isn't kept.
    void setTitle(const QString &title, const QString &prefix = {});
    QString title() const { return m_title; }

    void setCanCollapse(bool canCollapse);
    bool isCollapsed() const { return m_isCollapsed; }
    void setCollapsed(bool isCollapsed);

    // What may stand in the title bar. Nothing does until it is asked for.
    QCheckBox *enableButton();
    QToolButton *revertButton();
    QToolButton *autoButton();

    // Shows what the present images have.
    virtual void reloadData() { }

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    QToolButton *addButton(const QString &icon, const QString &toolTip, int place);
    void fold(bool isCollapsed);
    void toggle();
    void foldStep(int height);
    void foldEnded();

    QWidget *m_titleBar;
    QHBoxLayout *m_titleRow;
    QToolButton *m_triangle;
    QLabel *m_titleField;
    QWidget *m_body;
    QVariantAnimation *m_fold;
    QCheckBox *m_enableButton = nullptr;
    QToolButton *m_revertButton = nullptr;
    QToolButton *m_autoButton = nullptr;
    QString m_title;
    QString m_key;
    bool m_canCollapse = true;
    bool m_isCollapsed = false;
};
