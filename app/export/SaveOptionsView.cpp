#include "SaveOptionsView.h"

#include "IPTCSavePresetsViewController.h"
#include "IVImageSaver.h"
#include "IVSLGroup.h"
#include "IVSLSizeControl.h"
#include "IVSimpleLayout.h"
#include "text.h"
#include "theme.h"

namespace {

constexpr int largestSavedSide = 200000;

} // namespace

SaveOptionsView::SaveOptionsView(QSize box, bool isTransparent)
    : m_size(new IVSLSizeControl(text("Fit within:"), text("px"), 0, largestSavedSide, box))
    , m_formats(new SaverPages(isTransparent))
    , m_presets(new IPTCSavePresetsViewController)
{
    addTab(new IVSimpleLayout(new IVSLGroup({m_size, m_formats}, look::spacing)), text("Common"));
    m_presets->setContentsMargins(look::spacing, look::spacing, look::spacing, look::spacing);
    addTab(m_presets, text("Metadata"));
    setFixedHeight(9 * look::rowHeight);
}

QString SaveOptionsView::extension() const
{
    return m_formats->currentSaver().extension();
}

SaveSettings SaveOptionsView::settings() const
{
    SaveSettings settings = m_formats->currentSaver().settings();
    settings.box = m_size->size();
    settings.preset = {m_presets->properties(), m_presets->isReplacing()};
    return settings;
}
