#pragma once

#include "IVFilterBlockView.h"

// The histogram of the picture as it is drawn, above what the camera says of its exposure.
class IVHistogramBlockView : public IVFilterBlockView {
    Q_OBJECT

public:
    explicit IVHistogramBlockView(const QString &prefix);

    void showHistograms(const Histograms &histograms) override;
    void currentPixelColor(const PickedColor &color) override;

private:
    class Plot;
    Plot *const m_plot;
};
