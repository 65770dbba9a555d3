#include "IVThumbnailCollectionController.h"

#include "CpuRenderer.h"
#include "FontsAndColorsPrefs.h"
#include "IVImageDrawable.h"
#include "ImageManager.h"
#include "ScreenColors.h"
#include "ThumbnailCell.h"
#include "onMainThread.h"
#include "theme.h"

#include <algorithm>
#include <utility>

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

namespace {

QImage drawFrameThumbnail(const RenderImage &image, const IVColorSpace &colors, const std::stop_token &stop)
{
    try {
        if (image.source) {
            return CpuRenderer().render(
                image, QRect(QPoint(), image.size()), colors, QImage::Format_ARGB32_Premultiplied, stop);
        }
    } catch (const std::exception &error) {
        qWarning("The thumbnail of a frame can't be drawn: %s", error.what());
    }
    return {};
}

} // namespace

IVThumbnailCollectionController::IVThumbnailCollectionController(int side)
    : m_side(side)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus); // the keys go on turning pages
    setFont(smallFont());
    viewport()->setBackgroundRole(QPalette::Window);

    const FontsAndColorsPrefs &theme = FontsAndColorsPrefs::sharedPrefs();
    const auto followTheme = [this] {
        QPalette colors;
        colors.setBrush(QPalette::Window, ThumbnailCell::background());
        viewport()->setPalette(colors);
        viewport()->update();
    };
    const SettingBase *const settings[] = {
        &theme.thumbnailBgColor, &theme.thumbnailBgPattern, &theme.thumbnailNameColor};
    for (const SettingBase *setting : settings)
        connect(setting, &SettingBase::changed, this, followTheme);
    followTheme();
}

IVThumbnailCollectionController::~IVThumbnailCollectionController()
{
    cancelOutside(0, -1);
}

void IVThumbnailCollectionController::setDrawable(IVImageDrawable *drawable)
{
    if (drawable && drawable == m_drawable)
        return;
    if (m_drawable)
        m_drawable->disconnect(this);
    m_drawable = drawable;
    cancelOutside(0, -1);
    m_thumbnails.clear();
    m_selected = -1;
    if (drawable) {
        connect(drawable, &IVImageDrawable::ready, this, &IVThumbnailCollectionController::followDrawable);
        connect(drawable, &IVImageDrawable::lookChanged, this, &IVThumbnailCollectionController::lookChanged);
    }
    followDrawable();
    viewport()->update();
}

void IVThumbnailCollectionController::followDrawable()
{
    const int count = m_drawable ? m_drawable->numberOfFrames() : 0;
    if (std::exchange(m_count, count) != count)
        updateRange();
    // The frames of an animation pass too fast to be followed.
    const int selected = m_drawable && !m_drawable->isAnimating() ? m_drawable->frame() : -1;
    if (std::exchange(m_selected, selected) == selected)
        return;
    if (selected >= 0) {
        const int top = selected * rowHeight();
        QScrollBar &bar = *verticalScrollBar();
        bar.setValue(std::min(top, std::max(bar.value(), top + rowHeight() - viewport()->height())));
    }
    viewport()->update();
}

// What is in work is finished first, so that a slider that moves always shows something.
void IVThumbnailCollectionController::lookChanged()
{
    ++m_look;
    viewport()->update();
}

// ---- Rows

int IVThumbnailCollectionController::rowHeight() const
{
    return m_side + fontMetrics().height() + 3 * look::spacing;
}

QRect IVThumbnailCollectionController::rowRect(int frame) const
{
    return {0, frame * rowHeight() - verticalScrollBar()->value(), viewport()->width(), rowHeight()};
}

void IVThumbnailCollectionController::updateRange()
{
    verticalScrollBar()->setRange(0, std::max(0, m_count * rowHeight() - viewport()->height()));
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setSingleStep(rowHeight() / 4);
    viewport()->update();
}

void IVThumbnailCollectionController::resizeEvent(QResizeEvent *)
{
    updateRange();
}

void IVThumbnailCollectionController::mousePressEvent(QMouseEvent *event)
{
    const int frame = (event->pos().y() + verticalScrollBar()->value()) / rowHeight();
    if (!m_drawable || event->button() != Qt::LeftButton || frame >= m_count)
        return;
    m_drawable->setAnimating(false);
    m_drawable->setFrame(frame);
    followDrawable();
}

// ---- Drawing

void IVThumbnailCollectionController::paintEvent(QPaintEvent *)
{
    if (!m_drawable)
        return;
    const int top = verticalScrollBar()->value();
    const int first = top / rowHeight();
    const int last = std::min(m_count - 1, (top + viewport()->height()) / rowHeight());
    cancelOutside(first, last);
    QPainter painter(viewport());
    for (int frame = last; frame >= first; --frame) { // what is asked for last is drawn first
        const Thumbnail *thumbnail = m_thumbnails.object(frame);
        if ((!thumbnail || thumbnail->look != m_look) && !m_drawing.contains(frame))
            draw(frame);
        paintRow(painter, frame);
    }
}

void IVThumbnailCollectionController::paintRow(QPainter &painter, int frame) const
{
    const QRect row =
        rowRect(frame).adjusted(look::spacing, look::spacing / 2, -look::spacing, -look::spacing / 2);
    const bool isSelected = frame == m_selected;
    if (isSelected) {
        QColor mark = palette().color(QPalette::Active, QPalette::Highlight);
        mark.setAlphaF(0.35F);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(mark);
        painter.drawRoundedRect(row, look::radius, look::radius);
        painter.setRenderHint(QPainter::Antialiasing, false);
    }
    if (const Thumbnail *thumbnail = m_thumbnails.object(frame); thumbnail && !thumbnail->image.isNull()) {
        QRect place(QPoint(), thumbnail->image.deviceIndependentSize().toSize());
        place.moveCenter({row.center().x(), row.top() + look::spacing + m_side / 2});
        painter.setPen(separatorColor(palette()));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(place.adjusted(-1, -1, 0, 0));
        painter.drawImage(place.topLeft(), thumbnail->image);
    }
    const QString caption = frame == 0
        ? fontMetrics().elidedText(m_drawable->image()->name(), Qt::ElideMiddle, row.width() - look::spacing)
        : QString("%1/%2").arg(frame + 1).arg(m_count);
    painter.setPen(FontsAndColorsPrefs::sharedPrefs().thumbnailNameColor());
    painter.drawText(row.adjusted(0, 0, 0, -look::spacing / 2), Qt::AlignHCenter | Qt::AlignBottom, caption);
}

void IVThumbnailCollectionController::draw(int frame)
{
    const double ratio = devicePixelRatioF();
    const RenderImage image = m_drawable->frameInBox(frame, QSize(m_side, m_side) * ratio);
    m_drawing[frame] = ImageManager::shared().tileStore()->queue.addOperation(
        [this, image, frame, ratio, look = m_look, colors = ScreenColors::shared().space()](
            const std::stop_token &stop) {
            QImage drawn = drawFrameThumbnail(image, *colors, stop);
            drawn.setDevicePixelRatio(ratio);
            onMainThread([this, frame, drawn, look, stop] {
                if (stop.stop_requested())
                    return;
                m_drawing.erase(frame);
                m_thumbnails.insert(frame, new Thumbnail{drawn, look});
                viewport()->update();
            });
        });
}

void IVThumbnailCollectionController::cancelOutside(int first, int last)
{
    std::erase_if(m_drawing, [&](const auto &job) {
        const bool isOutside = job.first < first || job.first > last;
        if (isOutside) {
            std::stop_source(job.second).request_stop();
            ImageManager::shared().tileStore()->queue.cancelOperation(job.second);
        }
        return isOutside;
    });
}
