#include "IVLevelsBlockView.h"

#include "ChannelSelection.h"
#include "IVLevelsView.h"

IVLevelsBlockView::IVLevelsBlockView(const QString &prefix)
    : IVFilterBlockView("Levels", prefix, Filters::Group::Levels)
    , m_channelSelection(new ChannelSelection(
          {Filters::Channel::RGB, Filters::Channel::Red, Filters::Channel::Green, Filters::Channel::Blue}))
    , m_editor(new IVLevelsView)
{
    addControls({m_channelSelection, new IVSLControl(m_editor)});
    observe(m_editor);
    connect(m_channelSelection, &ChannelSelection::channelSelected, this, &IVLevelsBlockView::reloadData);
    connect(m_editor, &IVLevelsView::valueChanged, this, [this] {
        adjust([this](Filters &filters) {
            filters.setLevels(m_channelSelection->channel(), m_editor->levels());
        });
    });
}

void IVLevelsBlockView::selectionDidChange(const std::shared_ptr<IVImage> &image)
{
    m_editor->reset();
    IVFilterBlockView::selectionDidChange(image);
}

void IVLevelsBlockView::showHistograms(const Histograms &histograms)
{
    m_editor->setHistogram(histograms.beforeLevels);
}

void IVLevelsBlockView::currentPixelColor(const PickedColor &color)
{
    m_editor->setCurrentColor(color.beforeLevels);
}

void IVLevelsBlockView::showFilters(const Filters &filters)
{
    m_editor->setChannel(m_channelSelection->channel());
    m_editor->setLevels(filters.levels(m_channelSelection->channel()));
}

void IVLevelsBlockView::setDefaults(Filters &filters) const
{
    for (int i = 0; i < Filters::ChannelCount; ++i)
        filters.setLevels(Filters::Channel(i), {});
}
