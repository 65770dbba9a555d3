#include "IVSplitView.h"

#include <algorithm>
#include <cmath>

#include "KXViewController.h"
#include "Setting.h"
#include "TextScale.h"

namespace {

Setting<QStringList> keptFrames(const QString &name)
{
    return Setting<QStringList>(QStringLiteral("NSSplitView Subview Frames %1").arg(name));
}

// x, y, width, height, whether the pane is collapsed, and a word more where that is for lack of room alone.
QString frameText(const QRect &frame, bool isCollapsed, bool isAway)
{
    const auto number = [](int value) { return QString::number(value, 'f', 2); };
    return QStringList{number(frame.x()), number(frame.y()), number(frame.width()), number(frame.height()),
               isCollapsed ? "YES" : "NO"}
               .join(", ")
        + (isAway ? ", AWAY" : "");
}

struct KeptPane {
    int size;
    bool isCollapsed;
    bool isAway;
};

std::optional<KeptPane> keptPane(const QString &frame, Qt::Orientation orientation)
{
    const QStringList fields = frame.split(", ");
    if (fields.size() < 5)
        return std::nullopt;
    const double size = fields[orientation == Qt::Horizontal ? 2 : 3].toDouble();
    if (!std::isfinite(size))
        return std::nullopt;
    return KeptPane{
        int(std::clamp(size, 0.0, double(QWIDGETSIZE_MAX))), fields[4] == "YES", fields.last() == "AWAY"};
}

// The preferred size is kept for who has chosen none: it goes on growing with texts.
int withinLimits(int size, const IVSplitViewItem &item)
{
    if (size == item.preferred)
        return 0;
    if (item.maximum && size > item.maximum)
        return item.preferred ? 0 : item.maximum;
    return std::max(size, item.minimum);
}

} // namespace

IVSplitView::IVSplitView(Qt::Orientation orientation, QWidget *parent)
    : QSplitter(orientation, parent)
{
    connect(this, &QSplitter::splitterMoved, this, [this] {
        readSizes();
        save();
    });
    connect(&TextScale::shared(), &TextScale::changed, this, &IVSplitView::applySizes);
}

int IVSplitView::Pane::thickness() const
{
    if (chosen)
        return chosen;
    const int wanted = int(std::lround(item.preferred * (item.hasTexts ? TextScale::shared()() : 1)));
    return item.maximum ? std::min(wanted, item.maximum) : wanted;
}

void IVSplitView::addItem(const IVSplitViewItem &item)
{
    addWidget(item.view);
    setStretchFactor(count() - 1, item.isMain);
    setCollapsible(count() - 1, !item.isMain);
    setLimits(item);
    m_panes.push_back({item});
    applySizes();
}

QWidget *IVSplitView::view(const QString &identifier) const
{
    const auto found =
        std::ranges::find(m_panes, identifier, [](const Pane &p) { return p.item.identifier; });
    return found == m_panes.end() ? nullptr : found->item.view;
}

bool IVSplitView::isCollapsed(const QWidget *widget) const
{
    return std::ranges::any_of(m_panes, [widget](const Pane &pane) {
        return pane.isCollapsed && (pane.item.view == widget || pane.item.view->isAncestorOf(widget));
    });
}

void IVSplitView::setCollapsed(const QString &identifier, bool isCollapsed)
{
    for (Pane &pane : m_panes) {
        if (pane.item.identifier != identifier || pane.isCollapsed == isCollapsed || pane.item.isMain)
            continue;
        pane.isCollapsed = isCollapsed;
        pane.isAway = false;
        applySizes();
        tell(pane);
        if (isVisible()) {
            if (pane.item.useful && !isCollapsed && !hasRoom())
                leaveRoomTo(pane);
            makeRoom();
        }
        return save();
    }
}

QSize IVSplitView::minimumSizeHint() const
{
    QSize size = QSplitter::minimumSizeHint();
    for (const Pane &pane : m_panes) {
        if (pane.item.useful)
            size -= pane.item.view->minimumSize();
    }
    return size;
}

void IVSplitView::resizeEvent(QResizeEvent *event)
{
    QSplitter::resizeEvent(event);
    makeRoom();
}

// For all panes that the user has open.
bool IVSplitView::hasRoom() const
{
    int room = orientation() == Qt::Horizontal ? width() : height();
    for (const Pane &pane : m_panes) {
        if (!pane.isCollapsed || pane.isAway)
            room -= std::max(pane.item.useful, pane.item.minimum) + handleWidth();
    }
    return room >= 0;
}

void IVSplitView::makeRoom()
{
    const bool isNarrow = !hasRoom();
    if (isNarrow && std::ranges::any_of(m_panes, &Pane::isAway))
        return;
    for (Pane &pane : m_panes) {
        if (isNarrow ? pane.item.useful && !pane.isCollapsed : pane.isAway)
            setAway(pane, isNarrow);
    }
}

void IVSplitView::leaveRoomTo(const Pane &opened)
{
    for (Pane &pane : m_panes) {
        if (&pane != &opened && !pane.item.isMain && !pane.isCollapsed)
            setAway(pane, true);
    }
}

void IVSplitView::setAway(Pane &pane, bool isAway)
{
    pane.isAway = isAway;
    setState(pane, isAway);
    applySizes();
}

int IVSplitView::thickness(const QString &identifier) const
{
    for (const Pane &pane : m_panes) {
        if (pane.item.identifier == identifier)
            return pane.isCollapsed ? 0 : pane.thickness() + handleWidth();
    }
    return 0;
}

void IVSplitView::setLimits(const IVSplitViewItem &item)
{
    const int maximum = item.maximum ? item.maximum : QWIDGETSIZE_MAX;
    const bool isHorizontal = orientation() == Qt::Horizontal;
    item.view->setMinimumSize(isHorizontal ? QSize(item.minimum, 0) : QSize(0, item.minimum));
    item.view->setMaximumSize(
        isHorizontal ? QSize(maximum, QWIDGETSIZE_MAX) : QSize(QWIDGETSIZE_MAX, maximum));
}

bool IVSplitView::setAutosaveName(const QString &name)
{
    if (name == m_autosaveName)
        return true;
    save();
    m_autosaveName = name;
    return restore();
}

// Takes over what the user did to the dividers.
void IVSplitView::readSizes()
{
    const QList<int> now = sizes();
    for (size_t i = 0; i < m_panes.size(); ++i) {
        Pane &pane = m_panes[i];
        if (now[i])
            pane.chosen = now[i];
        else if (!pane.isCollapsed && pane.chosen <= pane.item.minimum)
            pane.chosen = 0; // it only passed its minimum on the way out
        if (!pane.item.view->isHidden())
            setState(pane, now[i] == 0);
    }
}

void IVSplitView::setState(Pane &pane, bool isCollapsed)
{
    pane.isAway &= isCollapsed;
    if (std::exchange(pane.isCollapsed, isCollapsed) != isCollapsed)
        tell(pane);
}

void IVSplitView::tell(const Pane &pane)
{
    if (pane.isCollapsed)
        takeKeysFrom(pane.item.view);
    Q_EMIT collapsedChanged(pane.item.identifier, pane.isCollapsed);
}

void IVSplitView::applySizes()
{
    QList<int> sizes;
    for (const Pane &pane : m_panes)
        sizes.append(pane.isCollapsed ? 0 : std::max({pane.thickness(), pane.item.minimum, 1}));
    setSizes(sizes);
}

void IVSplitView::save()
{
    if (m_autosaveName.isEmpty())
        return;
    const QList<int> now = sizes();
    QStringList frames;
    int start = 0;
    for (size_t i = 0; i < m_panes.size(); ++i) {
        const Pane &pane = m_panes[i];
        const int size = pane.item.isMain ? now[i] : pane.chosen ? pane.chosen : pane.item.preferred;
        const QRect frame = orientation() == Qt::Horizontal ? QRect(start, 0, size, height())
                                                            : QRect(0, start, width(), size);
        frames.append(frameText(frame, pane.isCollapsed, pane.isAway));
        start += pane.isCollapsed ? 0 : size + handleWidth();
    }
    keptFrames(m_autosaveName).set(frames);
}

// By their sizes and not by where they stood, so that a pane at the end keeps its size in a window of
// another.
bool IVSplitView::restore()
{
    const QStringList frames = m_autosaveName.isEmpty() ? QStringList() : keptFrames(m_autosaveName)();
    std::vector<KeptPane> kept;
    for (const QString &frame : frames) {
        const auto pane = keptPane(frame, orientation());
        if (!pane)
            return false;
        kept.push_back(*pane);
    }
    for (size_t i = 0; i < std::min(kept.size(), m_panes.size()); ++i) {
        Pane &pane = m_panes[i];
        pane.chosen = withinLimits(kept[i].size, pane.item);
        setState(pane, kept[i].isCollapsed && !pane.item.isMain);
        pane.isAway = pane.isCollapsed && kept[i].isAway;
    }
    applySizes();
    return !kept.empty();
}
