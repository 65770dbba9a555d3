#pragma once

#include "IVFilterBlockView.h"

class ChannelSelection;
class IVCurvesView;
class QLabel;

// The tone curves, over the histogram of what reaches them. The picker adds a point at a colour's luminance.
class IVToneCurveBlockView : public IVFilterBlockView {
    Q_OBJECT

public:
    explicit IVToneCurveBlockView(const QString &prefix);

    void selectionDidChange(const std::shared_ptr<IVImage> &image) override;
    void showHistograms(const Histograms &histograms) override;
    void currentPixelColor(const PickedColor &color) override;
    void selectedPixelColor(const PickedColor &color) override;

private:
    QWidget *makeInfoLine();
    void showEditingPoint();
    void showFilters(const Filters &filters) override;
    void setDefaults(Filters &filters) const override;

    ChannelSelection *const m_channelSelection;
    IVCurvesView *const m_editor;
    QLabel *const m_input;
    QLabel *const m_output;
};
