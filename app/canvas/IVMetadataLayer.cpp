#include "IVMetadataLayer.h"

#include "IVImage.h"
#include "IVImageStandardFilters.h"
#include "icon.h"

#include <QPainter>

#include "KXFinderLabel.h"

namespace {

// Points.
constexpr double badgeSide = 16;
constexpr double padding = 4;
constexpr double margin = 6;

QList<QIcon> badgesOf(const Edits &edits)
{
    QList<QIcon> badges(edits.rating, icon("star", QColor(255, 204, 64)));
    if (const int label = KXFinderLabel::labelOfTags(edits.tags))
        badges.append(icon("tag", KXFinderLabel::colorForLabel(label)));
    if (edits.flagged)
        badges.append(icon("flagged", QColor(255, 110, 70)));
    if (edits.filters && edits.filters->isActive())
        badges.append(icon("sb_adjustments", Qt::white));
    return badges;
}

} // namespace

void drawMetadataLayer(QPainter &painter, const IVImage &image, const QRectF &frame)
{
    const QList<QIcon> badges = badgesOf(image.knownEdits());
    const QSizeF size(badgeSide * double(badges.size()) + 2 * padding, badgeSide + 2 * padding);
    if (badges.isEmpty() || size.width() + 2 * margin > frame.width()
        || size.height() + 2 * margin > frame.height())
        return;

    const QRectF plate(QPointF(frame.right() - margin - size.width(), frame.top() + margin).toPoint(), size);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 130)); // legible on any picture
    painter.drawRoundedRect(plate, padding, padding);
    QRectF place(plate.topLeft() + QPointF(padding, padding), QSizeF(badgeSide, badgeSide));
    for (const QIcon &badge : badges) {
        badge.paint(&painter, place.toRect());
        place.translate(badgeSide, 0);
    }
    painter.restore();
}
