/*
 * Shows an IVRuleEditor in a pointed plate inside the window and hands its options to the folder
 * at the end. m_committed holds the options as last handed over, and commit() acts only if the
 * editor's differ. Closing and destruction both commit, so the second time finds nothing to do.
 * Escape marks the current options as committed beforehand, which drops them. The window's events
 * are filtered to keep the popover in place and to close it along with the window.
 */
#include "IVSearchSettingsWindowController.h"

#include "IVRuleEditor.h"
#include "IVSpotlightDirectory.h"
#include "text.h"
#include "theme.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPainterPath>
#include <QPointer>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

constexpr int popoverWidth = 540;
constexpr int popoverTip = 9;
constexpr int popoverRadius = 2 * look::radius;

} // namespace

IVSearchSettingsWindowController::IVSearchSettingsWindowController(
    std::shared_ptr<IVSpotlightDirectory> folder, const QPoint &point, QWidget &window)
    : QWidget(&window)
    , m_folder(std::move(folder))
    , m_point(point)
    , m_editor(new IVRuleEditor(m_folder->infoDict(), this))
    , m_committed(m_editor->options())
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_NoMousePropagation);
    setPalette(darkPalette());
    auto *done = new QPushButton(text("Done"));
    connect(done, &QPushButton::clicked, this, &QWidget::close);

    auto *layout = new QVBoxLayout(this);
    // The tip is drawn inside the widget, so the left margin is wider by its length.
    layout->setContentsMargins(popoverTip + look::margin, look::margin, look::margin, look::margin);
    layout->addWidget(m_editor);
    layout->addWidget(done, 0, Qt::AlignRight);
    window.installEventFilter(this);
    place();
    show();
    // A text field that has the keys is left alone until it is destroyed. Otherwise the first
    // control gets them now.
    const auto *name = qobject_cast<QLineEdit *>(window.focusWidget());
    if (!name)
        focusNextPrevChild(true);
    else // the folder is being named, in a list that gets the keys back
        connect(name, &QObject::destroyed, this, [this, list = QPointer(name->parentWidget())] {
            if (list && list->hasFocus())
                focusNextPrevChild(true);
        });
}

IVSearchSettingsWindowController::~IVSearchSettingsWindowController()
{
    // Covers a popover that is deleted with its window without being closed. The editor is a
    // child, which QWidget's destructor deletes later, so its options can still be read.
    commit();
}

// Looking alone changes nothing: another program may have written a query that the options don't tell.
void IVSearchSettingsWindowController::commit()
{
    // The exchange returns the old options and stores the new ones, so m_committed is already up
    // to date when the folder gets it.
    if (std::exchange(m_committed, m_editor->options()) != m_editor->options())
        m_folder->setInfoDictFromOptions(m_committed);
}

void IVSearchSettingsWindowController::closeEvent(QCloseEvent *)
{
    commit();
    // The keys go back to the list at which it points.
    if (QWidget *beside = parentWidget()->childAt(m_point - QPoint(popoverTip, 0));
        beside && isAncestorOf(window()->focusWidget()))
        beside->setFocus();
}

// The width is at most 540 and at most the window's, but not below the minimum. In a window 1000
// wide, a point at x = 200 puts the left edge at 202, while one at 600 moves it back to 460. The
// outer max() keeps the top left corner visible when the window is too small.
void IVSearchSettingsWindowController::place()
{
    const QSize room = parentWidget()->size();
    resize(std::max(minimumSizeHint().width(), std::min(popoverWidth, room.width())), sizeHint().height());
    move(std::max(0, std::min(m_point.x() + 2, room.width() - width())),
        std::max(0, std::min(m_point.y() - 3 * look::margin, room.height() - height())));
}

// Plain keys are meant for its controls, never for the pictures behind it.
bool IVSearchSettingsWindowController::event(QEvent *event)
{
    // Accepting ShortcutOverride makes Qt deliver the key as a press instead of triggering a
    // shortcut, and accepting the press keeps it from the parent. With Control or Alt both are
    // ignored, so the window's shortcuts still work.
    if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress)
        return QWidget::event(event);
    const auto &press = static_cast<QKeyEvent &>(*event);
    const bool isPress = event->type() == QEvent::KeyPress;
    if (isPress && press.key() == Qt::Key_Escape)
        m_committed = m_editor->options(); // what was changed here is dropped
    if (isPress && QList<int>{Qt::Key_Escape, Qt::Key_Return, Qt::Key_Enter}.contains(press.key()))
        close();
    event->setAccepted(!press.modifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier));
    return true;
}

bool IVSearchSettingsWindowController::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        place();
    else if (event->type() == QEvent::Close)
        close();
    // The window still handles the event itself.
    return false;
}

// Keeps Tab within the popover, where QWidget would walk on through the whole window. The focus
// chain is a ring, and the walk ends at the latest at the Done button, which is enabled and takes
// Tab.
bool IVSearchSettingsWindowController::focusNextPrevChild(bool isNext)
{
    QWidget *next = isAncestorOf(window()->focusWidget()) ? window()->focusWidget() : this;
    do
        next = isNext ? next->nextInFocusChain() : next->previousInFocusChain();
    while (!isAncestorOf(next) || !next->isEnabled() || !next->isVisibleTo(this)
        || !(next->focusPolicy() & Qt::TabFocus));
    next->setFocus(isNext ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

void IVSearchSettingsWindowController::paintEvent(QPaintEvent *)
{
    // The half pixels put the one-pixel outline on whole pixels. The plate begins at 9.5 and the
    // tip's base at 10.5, an overlap that lets both unite into one outline. The tip's height comes
    // from the window's point, so it still points there when place() had to shift the popover.
    const QRectF plate = QRectF(rect()).adjusted(popoverTip + 0.5, 0.5, -0.5, -0.5);
    const double y = mapFromParent(m_point).y();
    QPainterPath shape;
    shape.addRoundedRect(plate, popoverRadius, popoverRadius);
    QPainterPath tip;
    tip.addPolygon(QPolygonF(
        {{plate.left() + 1, y - popoverTip - 1}, {0.5, y}, {plate.left() + 1, y + popoverTip + 1}}));

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QColor(110, 110, 110));
    painter.setBrush(palette().window());
    painter.drawPath(shape.united(tip));
}
