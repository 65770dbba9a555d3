#pragma once

#include <QIcon>
#include <QWidget>

class QButtonGroup;
class QStackedWidget;

// Pages under a narrow bar of icons, for the panels beside a picture.
class IVTabView : public QWidget {
    Q_OBJECT

public:
    explicit IVTabView(QWidget *parent = nullptr);

    void addTab(const QString &identifier, const QIcon &icon, const QString &toolTip, QWidget *view);
    // Hands the view back, or nothing for an unknown tab.
    QWidget *removeTab(const QString &identifier);

    QStringList identifiers() const { return m_identifiers; }
    // False for an unknown tab.
    bool selectTab(const QString &identifier);
    QString selectedTab() const;

Q_SIGNALS:
    void tabSelected(const QString &identifier);
    // By the user, also when it was selected before.
    void tabClicked(const QString &identifier);

private:
    QWidget *m_bar;
    QStackedWidget *m_pages;
    QButtonGroup *m_buttons;
    QStringList m_identifiers; // in the order of the pages
};
