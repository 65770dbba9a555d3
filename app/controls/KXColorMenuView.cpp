#include "KXColorMenuView.h"

#include <QKeySequence>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QWidgetAction>

#include "icon.h"
#include "text.h"
#include "theme.h"

namespace {

constexpr int none = -1;
constexpr std::array labels = {0, 6, 7, 5, 2, 4, 3, 1}; // as they stand in the row

constexpr int swatchSize = 15;
constexpr int pitch = 20;

int nameHeight(const QWidget &view)
{
    return std::max(16, view.fontMetrics().height());
}

void drawCross(QPainter &painter, const QRectF &rect)
{
    const QRectF cross = rect.adjusted(4, 4, -4, -4);
    painter.drawLine(cross.topLeft(), cross.bottomRight());
    painter.drawLine(cross.topRight(), cross.bottomLeft());
}

} // namespace

KXColorMenuView::KXColorMenuView(QWidget *parent)
    : QWidget(parent)
{
    setMouseTracking(true);
    setFont(smallFont());
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

KXColorMenuView *KXColorMenuView::addTo(QMenu &menu)
{
    auto *view = new KXColorMenuView;
    view->setContentsMargins(look::margin, 4, look::margin, 4);
    auto *action = new QWidgetAction(&menu);
    action->setDefaultWidget(view);
    menu.addAction(action);
    connect(view, &KXColorMenuView::chosen, &menu, &QMenu::close);
    return view;
}

int KXColorMenuView::colorLabelFromKey(QChar key)
{
    const int place = key.unicode() - '0';
    return place >= 0 && place < int(labels.size()) ? labels[place] : 0;
}

QChar KXColorMenuView::keyFromColorLabel(int label)
{
    const auto found = std::ranges::find(labels, label);
    return QChar('0' + (found == labels.end() ? 0 : int(found - labels.begin())));
}

void KXColorMenuView::setColorTags(const QList<KXColorTag> &tags)
{
    m_tags = tags;
    update();
}

QSize KXColorMenuView::sizeHint() const
{
    const QMargins margins = contentsMargins();
    return QSize(int(labels.size()) * pitch, pitch + nameHeight(*this)).grownBy(margins);
}

void KXColorMenuView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor line = palette().color(QPalette::WindowText);
    const QColor onColor = lightPalette().color(QPalette::WindowText);
    for (int place = 0; place < int(labels.size()); ++place) {
        const int label = labels[place];
        const QRectF rect = swatch(place);
        const bool isThere = label && KXFinderLabel::containsLabel(m_tags, label);
        const bool isPointed = label == m_pointed;
        painter.setPen(QPen(line, 1.5, Qt::SolidLine, Qt::RoundCap));
        if (isPointed)
            painter.drawEllipse(rect.adjusted(-2, -2, 2, 2));
        if (label == 0) {
            drawCross(painter, rect);
            continue;
        }
        painter.setPen(Qt::NoPen);
        painter.setBrush(KXFinderLabel::colorForLabel(label));
        painter.drawEllipse(rect);
        painter.setBrush(Qt::NoBrush);
        if (isPointed || isThere)
            icon(!isPointed   ? "check"
                    : isThere ? "minus"
                              : "plus",
                onColor)
                .paint(&painter, rect.toRect().adjusted(2, 2, -2, -2));
    }
    painter.setPen(m_pointed == none ? palette().color(QPalette::PlaceholderText) : line);
    const QRect row(contentsRect().topLeft(), QSize(int(labels.size()) * pitch, pitch + nameHeight(*this)));
    painter.drawText(row, Qt::AlignHCenter | Qt::AlignBottom, pointedName());
}

void KXColorMenuView::mouseMoveEvent(QMouseEvent *event)
{
    setPointed(labelUnder(event->position()));
}

void KXColorMenuView::mouseReleaseEvent(QMouseEvent *event)
{
    const int label = labelUnder(event->position());
    if (event->button() != Qt::LeftButton || label == none)
        return;
    using KXFinderLabel::Operation;
    const bool isThere = label && KXFinderLabel::containsLabel(m_tags, label);
    Q_EMIT chosen(label, isThere ? Operation::Remove : Operation::Add);
}

void KXColorMenuView::leaveEvent(QEvent *)
{
    setPointed(none);
}

QRectF KXColorMenuView::swatch(int place) const
{
    constexpr double around = (pitch - swatchSize) / 2.0;
    const QPointF start = contentsRect().topLeft();
    return {start.x() + place * pitch + around, start.y() + around, swatchSize, swatchSize};
}

int KXColorMenuView::labelUnder(const QPointF &point) const
{
    for (int place = 0; place < int(labels.size()); ++place) {
        if (swatch(place).adjusted(-2, -2, 2, 2).contains(point))
            return labels[place];
    }
    return none;
}

void KXColorMenuView::setPointed(int label)
{
    m_pointed = label;
    update();
}

// The keys are those of the whole row while nothing is pointed at.
QString KXColorMenuView::pointedName() const
{
    const QString name = m_pointed > 0 ? KXFinderLabel::localizedNameForLabel(m_pointed) : QString();
    if (!m_showsKeys)
        return name;
    const QString keys = QKeySequence(int(Qt::CTRL) | int(Qt::ALT) | keyFromColorLabel(m_pointed).unicode())
                             .toString(QKeySequence::NativeText);
    if (m_pointed == none)
        return text("Label: %1…%2", {keys, keyFromColorLabel(labels.back())});
    if (m_pointed == 0)
        return keys;
    return QStringLiteral("\u201c%1\u201d - %2").arg(name, keys);
}
