#include "icon.h"

#include <QGuiApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

namespace {

const QPalette *present = nullptr;

QColor colorFor(QIcon::Mode mode)
{
    const QPalette palette = present ? *present : QGuiApplication::palette();
    switch (mode) {
    case QIcon::Disabled:
        return palette.color(QPalette::Disabled, QPalette::WindowText);
    case QIcon::Selected:
        return palette.color(QPalette::Active, QPalette::HighlightedText);
    default:
        // A little softer than text, since its lines are thicker.
        QColor color = palette.color(QPalette::Active, QPalette::WindowText);
        color.setAlphaF(0.85F);
        return color;
    }
}

// The file is a stencil: only its coverage counts.
QPixmap drawn(const QString &file, const QSize &size, const QColor &color)
{
    QPixmap pixmap(size);
    pixmap.fill(Qt::transparent);
    QSvgRenderer renderer(file);
    renderer.setAspectRatioMode(Qt::KeepAspectRatio);
    QPainter painter(&pixmap);
    renderer.render(&painter);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(pixmap.rect(), color);
    return pixmap;
}

class StencilEngine : public QIconEngine {
public:
    explicit StencilEngine(const QString &file, const QColor &color = {})
        : m_file(file)
        , m_color(color)
    {
    }

    QIconEngine *clone() const override { return new StencilEngine(m_file, m_color); }

    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override
    {
        const qreal scale = painter->device()->devicePixelRatio();
        painter->drawPixmap(rect, pixmap((QSizeF(rect.size()) * scale).toSize(), mode, state));
    }

    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State) override
    {
        const QColor color = m_color.isValid() ? m_color : colorFor(mode);
        const QString key =
            QStringLiteral("%1 %2 %3 %4").arg(m_file).arg(size.width()).arg(size.height()).arg(color.rgba());
        QPixmap result;
        if (!QPixmapCache::find(key, &result)) {
            result = drawn(m_file, size, color);
            QPixmapCache::insert(key, result);
        }
        return result;
    }

private:
    QString m_file;
    QColor m_color;
};

QString fileOf(const QString &name)
{
    return QStringLiteral(":/icons/%1.svg").arg(name);
}

} // namespace

QIcon icon(const QString &name)
{
    return QIcon(new StencilEngine(fileOf(name)));
}

QIcon icon(const QString &name, const QColor &color)
{
    return QIcon(new StencilEngine(fileOf(name), color));
}

IconPalette::IconPalette(const QPalette &palette)
    : m_palette(palette)
    , m_outer(std::exchange(present, &m_palette))
{
}

IconPalette::~IconPalette()
{
    present = m_outer;
}
