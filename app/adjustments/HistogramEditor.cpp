#include "HistogramEditor.h"

#include "focusRing.h"

HistogramEditor::HistogramEditor(int areaHeight, int margin)
    : m_margin(margin)
{
    setFixedHeight(areaHeight + 2 * margin);
    setMinimumWidth(IVHistogramLayer::histogramWidth + 10);
}

void HistogramEditor::setHistogram(const IVHistogramData &data)
{
    m_histogram.histogramData = data;
    update();
}

// Channels and types of histograms have the same numbers.
void HistogramEditor::setChannel(IVImageStandardFilters::Channel channel)
{
    m_histogram.histogramType = IVHistogramData::Type(channel);
    update();
}

IVImageStandardFilters::Channel HistogramEditor::channel() const
{
    return IVImageStandardFilters::Channel(m_histogram.histogramType);
}

void HistogramEditor::setCurrentColor(const QColor &color)
{
    m_histogram.currentLuminance = IVHistogramLayer::luminance(color);
    update();
}

QRect HistogramEditor::areaRect() const
{
    constexpr int areaWidth = IVHistogramLayer::histogramWidth;
    return {(width() - areaWidth) / 2, m_margin, areaWidth, height() - 2 * m_margin};
}

void HistogramEditor::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    m_histogram.paint(painter, areaRect(), 0.6);
    if (hasFocus())
        drawFocusRing(painter, areaRect().adjusted(-2, -2, 2, 2), palette(), 0);
    painter.setRenderHint(QPainter::Antialiasing);
    paintHandles(painter);
}
