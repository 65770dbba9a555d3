#pragma once

#include <QWidget>

class QHBoxLayout;
class QLabel;

// A row of a settings panel, which its owner declares:
//
//     m_quality = new IVSLSlider(text("Quality:"), text("Least"), text("Best"), 0, 100, 80);
//     m_interlaced = new QCheckBox(text("Interlaced"));
//     panel = new IVSimpleLayout(new IVSLGroup({m_quality, new IVSLControl(QString(), m_interlaced)}));
//
// Any widget makes a row: a check box, a pop-up menu, a button. Those with a class of their own here do more.
// Tabs are a QTabWidget with such a panel on each page.
class IVSLControl : public QWidget {
    Q_OBJECT

public:
    // With or without a title, the content begins where the titles of the panel end.
    IVSLControl(const QString &title, QWidget *content);
    // The content has the whole width of the panel.
    explicit IVSLControl(QWidget *content);

    // All titles of a panel are as wide as its widest one.
    virtual int titleWidth() const;
    virtual void setTitleWidth(int width);

protected:
    IVSLControl() = default;
    // Subclasses add what stands behind the title, from left to right.
    explicit IVSLControl(const QString &title);
    void addContent(QWidget *content);

private:
    void changeEvent(QEvent *event) override;
    void fixHeight(QWidget &content) const;

    QLabel *m_titleField = nullptr;
    QHBoxLayout *m_row = nullptr;
};
