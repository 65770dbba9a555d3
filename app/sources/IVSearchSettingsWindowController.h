#pragma once

#include <memory>

#include <QVariantMap>
#include <QWidget>

class IVRuleEditor;
class IVSpotlightDirectory;

// The popover with a smart folder's settings. It lies inside the window, where it can point at the folder's
// row on any desktop. It edits a copy, which the folder gets when the popover closes or ends with its window,
// but not at Escape.
class IVSearchSettingsWindowController : public QWidget {
    Q_OBJECT
public:
    // Shows itself to the right of a point of the window, and deletes itself when it is closed.
    IVSearchSettingsWindowController(
        std::shared_ptr<IVSpotlightDirectory> folder, const QPoint &point, QWidget &window);
    ~IVSearchSettingsWindowController() override;

private:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *window, QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    bool focusNextPrevChild(bool isNext) override;
    void place();
    void commit();

    const std::shared_ptr<IVSpotlightDirectory> m_folder;
    const QPoint m_point;
    IVRuleEditor *const m_editor;
    QVariantMap m_committed;
};
