#pragma once

#include "IVFilterBlockView.h"

#include <map>

class IVSLFilterSlider;

// The blocks that are a slider for each value of their group: Basic, High-Dynamic Range, Black & White,
// Sepia, Vignette and Film Grain.
class SliderBlockView : public IVFilterBlockView {
    Q_OBJECT

public:
    SliderBlockView(const QString &title, const QString &prefix, Filters::Group group);

protected:
    IVSLFilterSlider *slider(Filters::Value value) const { return m_sliders.at(value); }
    void setDefaults(Filters &filters) const override;

private:
    void showFilters(const Filters &filters) override;
    void makeVisible(Filters &filters) const override;

    std::map<Filters::Value, IVSLFilterSlider *> m_sliders;
};
