#pragma once

#include "IVSLControl.h"

class QComboBox;

// A pop-up menu with the rows that belong to the present choice below it.
class IVSLPages : public IVSLControl {
    Q_OBJECT

public:
    struct Page {
        QString name;
        IVSLControl *control = nullptr; // none for a choice without options
    };

    IVSLPages(const QString &title, const QList<Page> &pages, int index = 0);

    int value() const;
    void setValue(int index);

    int titleWidth() const override;
    void setTitleWidth(int width) override;

Q_SIGNALS:
    void pageChanged(int index);

private:
    void showPage();

    QList<Page> m_pages;
    IVSLControl *m_choice;
    QComboBox *m_popup;
};
