#pragma once

#include "IVFilterBlockView.h"

class ChannelSelection;
class IVLevelsView;

// Black, middle and white of each channel, over the histogram of what reaches the levels.
class IVLevelsBlockView : public IVFilterBlockView {
    Q_OBJECT

public:
    explicit IVLevelsBlockView(const QString &prefix);

    void selectionDidChange(const std::shared_ptr<IVImage> &image) override;
    void showHistograms(const Histograms &histograms) override;
    void currentPixelColor(const PickedColor &color) override;

private:
    void showFilters(const Filters &filters) override;
    void setDefaults(Filters &filters) const override;

    ChannelSelection *const m_channelSelection;
    IVLevelsView *const m_editor;
};
