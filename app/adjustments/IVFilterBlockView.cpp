#include "IVFilterBlockView.h"

#include "IVSLGroup.h"
#include "IVSimpleLayout.h"
#include "icon.h"
#include "text.h"
#include "textCommands.h"
#include "theme.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QSlider>
#include <QToolButton>

namespace {

constexpr int startSpacing = 2;
constexpr int endSpacing = 8;

// Qt closes the list of a pop-up before Return or Escape is a key press, and the key then reaches the window,
// where it ends a crop. Here the press itself closes the list.
class ListKeyGuard : public QObject {
public:
    explicit ListKeyGuard(QComboBox &popUp)
        : QObject(&popUp)
        , m_popUp(popUp)
    {
        popUp.view()->installEventFilter(this);
    }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress)
            return false;
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key != Qt::Key_Return && key != Qt::Key_Enter && key != Qt::Key_Escape)
            return false;
        event->accept();
        if (event->type() == QEvent::ShortcutOverride)
            return true;
        const int row = m_popUp.view()->currentIndex().row();
        m_popUp.hidePopup();
        if (key != Qt::Key_Escape && row >= 0) {
            m_popUp.setCurrentIndex(row);
            Q_EMIT m_popUp.activated(row);
        }
        return true;
    }

    QComboBox &m_popUp;
};

} // namespace

IVFilterBlockView::IVFilterBlockView(
    const QString &title, const QString &prefix, std::optional<Filters::Group> group)
    : m_group(group)
{
    setTitle(title, prefix);
    if (!group)
        return;
    enableButton()->setFocusPolicy(Qt::TabFocus);
    enableButton()->setAccessibleName(text(title));
    connect(enableButton(), &QCheckBox::clicked, this, [this](bool isOn) {
        changeFilters([&](Filters &filters) {
            if (isOn)
                makeVisible(filters);
            filters.setEnabled(*m_group, isOn);
        });
    });
    connect(revertButton(), &QToolButton::clicked, this,
        [this] { changeFilters([this](Filters &filters) { revert(filters); }); });
}

void IVFilterBlockView::addControls(const QList<IVSLControl *> &controls)
{
    m_controls = new IVSLGroup(controls, startSpacing, endSpacing);
    setContent(new IVSimpleLayout(m_controls));
    // After a click the arrow keys still step through the pictures.
    for (QWidget *control : m_controls->findChildren<QWidget *>()) {
        if (qobject_cast<QSlider *>(control) || qobject_cast<QComboBox *>(control))
            control->setFocusPolicy(Qt::TabFocus);
    }
    for (QComboBox *popUp : m_controls->findChildren<QComboBox *>())
        new ListKeyGuard(*popUp);
}

QToolButton *IVFilterBlockView::makeToolButton(const QString &iconName, const QString &toolTip)
{
    auto *button = new QToolButton;
    button->setIcon(icon(iconName));
    button->setIconSize({16, 16});
    button->setFixedSize(22, 22);
    button->setAutoRaise(true);
    button->setCheckable(true);
    button->setFocusPolicy(Qt::TabFocus);
    button->setToolTip(toolTip);
    button->setAccessibleName(toolTip);
    return button;
}

void IVFilterBlockView::placeBeforeTitle(QToolButton *button, IVSLControl *row)
{
    button->setParent(row);
    button->move(look::spacing, 2);
}

QToolButton *IVFilterBlockView::makePickerButton(const QString &toolTip)
{
    m_pickerButton = makeToolButton("tb_eyedropper-16", toolTip);
    connect(m_pickerButton, &QToolButton::clicked, this, &IVFilterBlockView::pickingWanted);
    return m_pickerButton;
}

void IVFilterBlockView::setPicking(bool isPicking)
{
    if (m_pickerButton)
        m_pickerButton->setChecked(isPicking);
}

int IVFilterBlockView::titleWidth() const
{
    return m_controls ? m_controls->titleWidth() : 0;
}

void IVFilterBlockView::setTitleWidth(int width)
{
    if (m_controls)
        m_controls->setTitleWidth(width);
}

void IVFilterBlockView::selectionDidChange(const std::shared_ptr<IVImage> &image)
{
    m_gesture.end();
    m_image = image;
}

void IVFilterBlockView::reloadData()
{
    const auto rows = m_controls ? m_controls->findChildren<IVSLControl *>(Qt::FindDirectChildrenOnly)
                                 : QList<IVSLControl *>();
    for (IVSLControl *row : rows)
        row->setEnabled(isAdjustable() || hasCursor(*row)); // without it, what is typed on would be commands
    if (!m_group)
        return;
    const Filters shown = filters();
    enableButton()->setEnabled(isAdjustable());
    enableButton()->setChecked(shown.isEnabled(*m_group));
    revertButton()->setEnabled(isAdjustable());
    showFilters(shown);
}

bool IVFilterBlockView::isAdjustable() const
{
    return m_image && m_image->isAdjustable();
}

IVImageStandardFilters IVFilterBlockView::filters() const
{
    const auto filters = m_image ? m_image->knownEdits().filters : nullptr;
    return filters ? *filters : Filters();
}

void IVFilterBlockView::adjust(const std::function<void(Filters &)> &change)
{
    changeFilters([&](Filters &filters) {
        change(filters);
        filters.setEnabled(*m_group, true);
    });
}

void IVFilterBlockView::revert(Filters &filters) const
{
    setDefaults(filters);
    filters.setEnabled(*m_group, false);
}

void IVFilterBlockView::changeFilters(const std::function<void(Filters &)> &change)
{
    if (!isAdjustable())
        return reloadData(); // which takes back what was typed
    const auto changeEdits = [&](Edits &edits) {
        Filters filters = edits.filters ? *edits.filters : Filters();
        change(filters);
        edits.filters = std::make_shared<const Filters>(filters);
    };
    IVUndoManager::sharedUndoManager().change("Filter", {m_image}, changeEdits, m_gesture.id());
    reloadData();
}
