#include "SavingPanel.h"

#include "IVEditingManager.h"
#include "text.h"

#include <algorithm>

#include <QApplication>
#include <QLocale>
#include <QProgressDialog>

namespace {

constexpr qint64 moment = 500; // milliseconds

} // namespace

SavingPanel::SavingPanel(const IVEditingManager &edits)
    : m_edits(edits)
{
    m_clock.start();
}

SavingPanel::~SavingPanel() = default;

void SavingPanel::update()
{
    const int left = int(m_edits.numberOfChanges());
    if (!m_panel && m_clock.elapsed() > moment) {
        m_panel = std::make_unique<QProgressDialog>(QApplication::activeWindow());
        m_panel->setWindowModality(Qt::ApplicationModal);
        m_panel->setCancelButton(nullptr);
        m_panel->setMinimumDuration(0);
        m_panel->setRange(0, left);
        m_panel->show();
    }
    if (m_panel) {
        m_panel->setMaximum(std::max(m_panel->maximum(), left));
        m_panel->setLabelText(left > 0 ? text("Saving changes… (%1 left)", {QLocale().toString(left)})
                                       : text("Saving changes…"));
        m_panel->setValue(m_panel->maximum() - left);
    }
    QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}
