#pragma once

#include <QDialog>

class QTabWidget;

// What the views of thumbnails show. Every change holds at once.
class ThumbnailViewOptionsWindowController : public QDialog {
    Q_OBJECT
public:
    explicit ThumbnailViewOptionsWindowController(QWidget *parent = nullptr);

    enum View { Icons, List };
    void selectView(View view);

private:
    static QWidget *iconOptions();
    static QWidget *listOptions();

    QTabWidget *const m_tabView;
};
