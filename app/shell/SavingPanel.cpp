#include "SavingPanel.h"

#include "IVEditingManager.h"
#include "text.h"

#include <algorithm>

#include <QApplication>
#include <QCloseEvent>
#include <QLocale>
#include <QProgressDialog>

namespace {

constexpr qint64 moment = 500; // milliseconds

// Stays until its owner ends it: the windows behind would else take commands while the program saves, or
// close.
class LastingDialog : public QProgressDialog {
public:
    using QProgressDialog::QProgressDialog;

    void reject() override { }

protected:
    void closeEvent(QCloseEvent *event) override { event->setAccepted(!event->spontaneous()); }
};

} // namespace

SavingPanel::SavingPanel(const IVEditingManager &edits)
    : m_edits(edits)
{
    m_clock.start();
}

SavingPanel::~SavingPanel()
{
    delete m_panel;
}

void SavingPanel::update()
{
    const int left = int(m_edits.numberOfChanges());
    if (!m_panel && m_clock.elapsed() > moment) {
        m_panel = new LastingDialog(QApplication::activeWindow());
        m_panel->setAutoReset(false);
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
