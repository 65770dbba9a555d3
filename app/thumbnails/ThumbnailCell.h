#pragma once

#include "IVImage.h"

#include <QBrush>
#include <QColor>
#include <QFont>
#include <QPixmap>

class QPainter;

// One thumbnail of an icon view: the picture on its ground, badges, and lines of text below. All sizes are
// points.
class ThumbnailCell {
public:
    enum Option {
        Shadow = 1,
        Border = 2,
        Badges = 8, // stars, movie, flag
        Name = 32,
        Keywords = 64,
        Date = 128,
        Tags = 256,
    };
    Q_DECLARE_FLAGS(Options, Option)
    enum class Selection { None, Other, Primary };

    // As the settings say.
    void setTheme();
    void setTextColors(const QColor &name, const QColor &keywords); // in place of the theme's
    void setOptions(Options options) { m_options = options; }
    Options options() const { return m_options; }
    void setFont(const QFont &font);

    // The room for a picture.
    QRect imageSpace(const QRect &cell) const;
    // Of a picture of that size, which is never enlarged; of the box that stands in for it when that is
    // empty.
    QRect imageFrame(const QRect &cell, QSize picture) const;
    // All lines together.
    QRect textFrame(const QRect &cell, const QRect &image) const;

    struct Content {
        QPixmap picture; // none while it is built
        QSize size; // of the picture
        Selection selection = Selection::None;
        bool hasFailed = false;
        bool hasPin = false;
        bool isTagged = false;
        std::optional<int> spinner; // its step
        std::optional<Edits> edits; // none until they are known
        IVImage::Kind kind = IVImage::Kind::Picture;
        QString name;
        QString date;
    };
    void draw(QPainter &painter, const QRect &cell, const Content &content) const;

    // What lies behind the cells: the theme's pattern, else its colour.
    static QBrush background();
    // A file's name as the settings want it shown.
    static QString displayName(const QString &fileName);

private:
    // Those that leave the picture at least half of the cell.
    int numberOfLines(const QRect &cell) const;
    void drawPicture(QPainter &painter, const QRect &frame, const Content &content) const;
    void drawPlaceholder(QPainter &painter, const QRect &frame, const Content &content) const;
    void drawFrames(QPainter &painter, const QRect &frame, const Content &content) const;
    void drawBadges(QPainter &painter, const QRect &frame, int top, const Content &content) const;
    void drawLines(QPainter &painter, const QRect &rect, int count, const Content &content) const;
    void drawLine(QPainter &painter, const QRect &line, const QString &text, const QColor &color) const;
    void drawName(QPainter &painter, const QRect &line, const Content &content) const;

    Options m_options;
    QFont m_font;
    int m_fontSize = 10;
    QColor m_nameColor;
    QColor m_keywordsColor;
    QColor m_borderColor;
    QColor m_selectedBorderColor;
};

Q_DECLARE_OPERATORS_FOR_FLAGS(ThumbnailCell::Options)
