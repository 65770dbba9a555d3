/*
 * Lays out and paints one cell of an icon view. The number of text lines comes first, since it
 * limits the room for the picture; the picture's frame follows from that room, and the text hangs
 * below the frame. Painting goes from back to front over these same rectangles: selection plate,
 * picture or placeholder, borders, badges, text. Painting changes nothing in the cell, so one
 * object can serve many cells with different content. Options and colours must be set before;
 * loading the theme replaces all of them, so colours of one's own have to be set after it.
 */
#include "ThumbnailCell.h"

#include "BrowserPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "KXCenterRect.h"
#include "KXFinderLabel.h"
#include "KXProgressIndicator.h"
#include "icon.h"
#include "shownText.h"
#include "theme.h"
#include "themeBackground.h"
#include "thumbnailShadow.h"
#include "transparencyBackdrop.h"

#include <array>

#include <QFontInfo>
#include <QPainter>

namespace {

constexpr int lineGap = 10; // from one line of text to the next, beside the font's size
// Where an average character is 7 points wide, a name with less than 140 points of room loses its
// beginning instead of its middle.
constexpr int shortName = 20; // characters
constexpr double borderWidth = 1;
constexpr double selectedBorderWidth = 2;

// The options that take a line each, for counting only; the order on screen is that of the calls
// in drawLines(). An option for another line has to be added in both places.
constexpr std::array textOptions{
    ThumbnailCell::Name, ThumbnailCell::Keywords, ThumbnailCell::Tags, ThumbnailCell::Date};

QRect centred(QSize size, const QRect &space)
{
    return KXCenterRect(QRectF(space.topLeft(), size), space.size()).toRect();
}

// Pictures below it may have any colour.
void drawBadge(QPainter &painter, const QString &name, const QColor &color, const QRect &rect)
{
    // A translucent black copy, one point lower, sets the badge off from light pictures.
    icon(name, QColor(0, 0, 0, 150)).paint(&painter, rect.translated(0, 1));
    icon(name, color).paint(&painter, rect);
}

void drawPlate(QPainter &painter, const QRect &rect, QColor color, float opacity)
{
    // This replaces whatever alpha the colour had. The painter is saved and restored because
    // callers go on with their own pen and brush.
    color.setAlphaF(opacity);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawRoundedRect(rect, look::radius, look::radius);
    painter.restore();
}

constexpr int starPadding = 2;

// In the picture's upper right corner, as in a viewer. Smaller where it is narrow. Empty without stars.
QRect starPlate(const QRect &frame, int rating)
{
    // Empty, but its position matters: draw() reads the left edge to place the pin, and without
    // stars that is the frame's right edge.
    if (rating <= 0)
        return {frame.topRight(), QSize()};
    // Five stars on a frame 100 wide would have 92 / 5 = 18 points each and are held at 14, which
    // gives a plate of 74 x 18. At a width of 60 they get 52 / 5 = 10, and the plate is 54 x 14.
    const int side = std::clamp((frame.width() - 4 * starPadding) / rating, 8, 14);
    QRect plate(0, 0, rating * side + 2 * starPadding, side + 2 * starPadding);
    plate.moveTopRight(frame.topRight() + QPoint(-starPadding, starPadding));
    return plate;
}

void drawStars(QPainter &painter, const QRect &plate, int rating)
{
    if (plate.isEmpty())
        return;
    // Undoes the sum in starPlate(), so the padding must be the same in both: a height of 18 gives
    // back stars of 14.
    const int side = plate.height() - 2 * starPadding;
    drawPlate(painter, plate, Qt::black, 0.55F);
    const QIcon star = icon(QStringLiteral("star"), QColor(255, 204, 51));
    for (int i = 0; i < rating; ++i)
        star.paint(&painter, plate.x() + starPadding + i * side, plate.y() + starPadding, side, side);
}

QColor contrasting(const QColor &ground)
{
    // Lightness runs from 0 to 255; grounds above 140 get dark text, the others white.
    return ground.lightness() > 140 ? QColor(0x1c, 0x1c, 0x1c) : QColor(Qt::white);
}

QString tagNames(const QList<KXColorTag> &tags)
{
    QStringList names;
    for (const KXColorTag &tag : tags)
        names.append(tag.name);
    return names.join(QStringLiteral(", "));
}

} // namespace

void ThumbnailCell::setTheme()
{
    const FontsAndColorsPrefs &theme = FontsAndColorsPrefs::sharedPrefs();
    // Through setFont() and not straight into the field, so that the size that the layout counts
    // with follows the font.
    setFont(theme.listviewFont());
    m_nameColor = theme.thumbnailNameColor();
    m_keywordsColor = theme.thumbnailKeywordsColor();
    m_borderColor = theme.thumbnailBorderColor();
    m_selectedBorderColor = theme.thumbnailSelectedBorderColor();

    const BrowserPrefs &browser = BrowserPrefs::sharedPrefs();
    // Each option is set or cleared here, so whatever setOptions() chose before is gone. Some
    // settings say what to hide and are turned round.
    m_options.setFlag(Shadow, theme.drawsThumbnailShadow());
    m_options.setFlag(Border, theme.drawsThumbnailBorder());
    m_options.setFlag(Badges, browser.showingMetadata());
    m_options.setFlag(Name, !browser.hideThumbnailNames());
    m_options.setFlag(Keywords, !browser.hideThumbnailKeywords());
    m_options.setFlag(Date, browser.showThumbnailDate());
    m_options.setFlag(Tags, !browser.hideThumbnailTags());
}

void ThumbnailCell::setTextColors(const QColor &name, const QColor &keywords)
{
    m_nameColor = name;
    m_keywordsColor = keywords;
}

void ThumbnailCell::setFont(const QFont &font)
{
    m_font = font;
    // A QFont that was set in points has no pixel size of its own. QFontInfo tells that of the
    // font that is really used.
    m_fontSize = QFontInfo(font).pixelSize();
}

int ThumbnailCell::numberOfLines(const QRect &cell) const
{
    const auto wanted = std::count_if(
        textOptions.begin(), textOptions.end(), [this](Option option) { return m_options.testFlag(option); });
    // Rounded down: with a font size of 12 a line takes 22, so a cell 200 high has room for 100 /
    // 22 = 4 lines, one of 80 for a single line, and one below 44 for none.
    return std::min(int(wanted), cell.height() / 2 / (m_fontSize + lineGap));
}

QRect ThumbnailCell::imageSpace(const QRect &cell) const
{
    // A cell of 160 x 200 with a shadow and two lines at font size 12 leaves 160 - 14 = 146 by 200
    // - 14 - 44 = 142 for the picture. Without the shadow the margins are narrower and the room
    // grows by 10 each way.
    const int inset = m_options.testFlag(Shadow) ? 7 : 2;
    return cell.adjusted(inset, inset, -inset, -inset - numberOfLines(cell) * (m_fontSize + lineGap));
}

QRect ThumbnailCell::imageFrame(const QRect &cell, QSize picture) const
{
    const QRect space = imageSpace(cell);
    // Only shrinks. A panorama of 10000 x 10 in a room 146 wide would come out with a height of 0;
    // it is kept at 1, or it would count as empty and get the placeholder's box.
    if (picture.width() > space.width() || picture.height() > space.height())
        picture = picture.scaled(space.size(), Qt::KeepAspectRatio).expandedTo({1, 1});
    if (!picture.isEmpty() && !space.isEmpty())
        return centred(picture, space);
    // Three quarters as high as wide: a room of 146 x 142 gives 146 x 109, and 136 x 99 after the
    // inset of 5 on each side.
    const QSize box(space.width(), std::min(space.width() * 3 / 4, space.height()));
    return centred(box, space).adjusted(5, 5, -5, -5);
}

QRect ThumbnailCell::textFrame(const QRect &cell, const QRect &image) const
{
    // QRect's bottom() is the last row inside, hence the 1 before the gap of 8. drawLines() takes
    // only the position and the width from here.
    return {cell.x() + 10, image.bottom() + 1 + 8, cell.width() - 20, (m_fontSize + 4) * numberOfLines(cell)};
}

void ThumbnailCell::draw(QPainter &painter, const QRect &cell, const Content &content) const
{
    // Measured by the size in the content, not by the pixmap, so the frame can be right before the
    // picture is there and stays when a thumbnail of another size stands in.
    const QRect frame = imageFrame(cell, content.size);
    // A frame alone is lost beside a picture of its colour.
    if (content.selection != Selection::None)
        drawPlate(painter, cell.adjusted(1, 1, -1, -1), m_selectedBorderColor, 0.25F);
    if (content.picture.isNull())
        drawPlaceholder(painter, frame, content);
    else
        drawPicture(painter, frame, content);
    drawFrames(painter, frame, content);
    if (content.edits && m_options.testFlag(Badges))
        drawBadges(painter, frame, std::max(frame.y() - 8, cell.y()), content);
    if (content.hasPin) { // in the middle, or as far to the left as the stars want
        // The same condition as for the badges above. Where no stars are drawn, the pin needn't
        // make way for them.
        const bool hasStars = content.edits && m_options.testFlag(Badges);
        const int end = starPlate(frame, hasStars ? content.edits->rating : 0).left();
        // On a frame from x = 0 to 99 the pin stands at 49 - 11 = 38. Five stars begin at 24
        // there, so it moves to 24 - 24 = 0.
        const QRect badge(
            std::min(frame.center().x() - 11, end - 24), std::max(frame.y() - 8, cell.y()), 24, 24);
        drawBadge(painter, QStringLiteral("pin"), FontsAndColorsPrefs::sharedPrefs().mapsPinColor(), badge);
    }
    drawLines(painter, textFrame(cell, frame), numberOfLines(cell), content);
}

void ThumbnailCell::drawPicture(QPainter &painter, const QRect &frame, const Content &content) const
{
    if (m_options.testFlag(Shadow))
        drawThumbnailShadow(painter, frame);
    if (content.picture.hasAlphaChannel()) {
        // The pattern starts at the picture's corner, so it looks the same wherever the cell lies.
        painter.setBrushOrigin(frame.topLeft());
        painter.fillRect(frame, transparencyBackdrop());
    }
    // Stretches the pixmap to the frame, whatever its own size.
    painter.drawPixmap(frame, content.picture);
}

// A quiet box in the tone of the ground.
void ThumbnailCell::drawPlaceholder(QPainter &painter, const QRect &frame, const Content &content) const
{
    drawPlate(painter, frame, m_nameColor, 0.12F);
    const QColor tone = faded(m_nameColor, 0.6F);
    // A failure goes before a spinner. With neither, the box stays empty.
    if (content.hasFailed)
        icon(QStringLiteral("warning"), tone).paint(&painter, centred({24, 24}, frame));
    else if (content.spinner)
        KXProgressIndicator::draw(painter, centred({20, 20}, frame), tone, *content.spinner);
}

void ThumbnailCell::drawFrames(QPainter &painter, const QRect &frame, const Content &content) const
{
    const auto drawFrame = [&](const QColor &color, double width) {
        // The pen runs along the middle of the line, so the rectangle grows by half the width. A
        // line of 4 then covers the 4 points outside the picture and none of its pixels.
        const double half = width / 2;
        painter.setPen(QPen(color, width, Qt::SolidLine, Qt::SquareCap, Qt::RoundJoin));
        painter.drawRect(QRectF(frame).adjusted(-half, -half, half, half));
    };
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    if (m_options.testFlag(Border))
        drawFrame(m_borderColor, borderWidth);
    // Drawn before the selection, which covers its inner part: of these 6 points, 2 stay visible
    // around a primary selection of 4, and 4 around another one of 2.
    if (content.isTagged) // shows around the frame of a selection
        drawFrame(Qt::yellow, 3 * selectedBorderWidth);
    if (content.selection != Selection::None)
        drawFrame(m_selectedBorderColor,
            content.selection == Selection::Primary ? 2 * selectedBorderWidth : selectedBorderWidth);
    painter.restore();
}

// All but the stars stand on the upper edge of the picture, but never outside the cell.
void ThumbnailCell::drawBadges(QPainter &painter, const QRect &frame, int top, const Content &content) const
{
    // The edits must be known here; draw() checks that before it calls.
    drawStars(painter, starPlate(frame, content.edits->rating), content.edits->rating);
    int x = frame.x() - 8;
    if (content.kind == IVImage::Kind::Movie) {
        drawBadge(painter, QStringLiteral("movie"), Qt::white, {x, top, 24, 24});
        x += 24;
    }
    // Stands beside the movie badge, or in its place when there is none.
    if (content.edits->flagged)
        drawBadge(painter, QStringLiteral("flagged"), QColor(255, 120, 60), {x, top, 24, 24});
}

void ThumbnailCell::drawLines(QPainter &painter, const QRect &rect, int count, const Content &content) const
{
    QRect line(rect.x(), rect.y(), rect.width(), m_fontSize + lineGap);
    // Each option that is on uses up one line, even if its text is empty, so the lines below keep
    // their places. When room is short the later ones fall away: with all four on and a count of
    // 2, only name and date are drawn.
    const auto draw = [&](Option option, auto drawLine) {
        if (!m_options.testFlag(option) || count == 0)
            return;
        drawLine();
        line.translate(0, line.height());
        --count;
    };
    // Until the edits are known, keywords and tags are blank lines.
    const Edits edits = content.edits.value_or(Edits());
    painter.setFont(m_font);
    draw(Name, [&] { drawName(painter, line, content); });
    draw(Date, [&] {
        // In its middle stands the year.
        const QString date = QFontMetrics(m_font).elidedText(content.date, Qt::ElideRight, line.width());
        // Already cut at its right end to fit, before drawLine() would shorten it in the middle.
        drawLine(painter, line, date, m_nameColor);
    });
    draw(Keywords,
        [&] { drawLine(painter, line, edits.keywords.join(QStringLiteral(", ")), m_keywordsColor); });
    draw(Tags, [&] { drawLine(painter, line, tagNames(edits.tags), m_keywordsColor); });
}

void ThumbnailCell::drawLine(
    QPainter &painter, const QRect &line, const QString &text, const QColor &color) const
{
    painter.setPen(color);
    // The text is converted before it is measured, so that the width is that of what is drawn.
    const QString shown = QFontMetrics(m_font).elidedText(shownText(text), Qt::ElideMiddle, line.width());
    painter.drawText(line, Qt::AlignHCenter | Qt::AlignTop | Qt::TextSingleLine | Qt::TextDontClip, shown);
}

// Colour tags are a pill behind it.
void ThumbnailCell::drawName(QPainter &painter, const QRect &line, const Content &content) const
{
    const QFontMetrics metrics(m_font);
    const QList<KXColorTag> labels =
        content.edits ? KXFinderLabel::filteredLabelsFromTags(content.edits->tags) : QList<KXColorTag>();
    const int height = metrics.height();
    // A single label needs no dots, as the pill alone shows it. Three labels at a height of 16
    // take 3 * 16 / 2 = 24 points away from the name.
    const int dots = labels.size() > 1 ? int(labels.size()) * height / 2 : 0;
    const int room = line.width() - dots;
    // Most names begin alike and end with a number.
    const bool isNarrow = room < shortName * metrics.averageCharWidth();
    const QString name = metrics.elidedText(content.name, isNarrow ? Qt::ElideLeft : Qt::ElideMiddle, room);
    const int width = metrics.horizontalAdvance(name) + dots;
    // Name and dots are centred together. The name is drawn from the left edge, which leaves the
    // room for the dots on its right.
    QRect text(line.x() + (line.width() - width) / 2, line.y(), width, height);
    painter.setPen(m_nameColor);
    if (!labels.isEmpty()) {
        KXFinderLabel::drawColorTags(painter, labels, text.adjusted(-6, 0, 6, 0), true);
        // The name stands on the pill now, so the theme's colour may not be readable; the last
        // label's colour decides between dark and white.
        painter.setPen(contrasting(KXFinderLabel::colorForLabel(labels.last().color)));
    }
    painter.drawText(text, Qt::AlignLeft | Qt::AlignTop | Qt::TextSingleLine | Qt::TextDontClip, name);
}

QBrush ThumbnailCell::background()
{
    const FontsAndColorsPrefs &theme = FontsAndColorsPrefs::sharedPrefs();
    return themeBackground(
        theme.thumbnailBgColor(), hasHighContrast() ? QString() : theme.thumbnailBgPattern());
}

QString ThumbnailCell::displayName(const QString &fileName)
{
    const qsizetype dot = fileName.lastIndexOf(QLatin1Char('.'));
    // A dot at the start is no extension: ".profile" stays whole, while "a.tar.gz" becomes
    // "a.tar". Names without a dot stay as they are.
    const bool isShort = dot > 0 && !BrowserPrefs::sharedPrefs().showFileExtension();
    return isShort ? fileName.first(dot) : fileName;
}
