#pragma once

#include <QElapsedTimer>
#include <QPointer>
#include <QProgressDialog>

class IVEditingManager;

// Tells what the program still does before it ends, when that takes longer than a moment.
class SavingPanel {
public:
    explicit SavingPanel(const IVEditingManager &edits);
    ~SavingPanel();
    SavingPanel(const SavingPanel &) = delete;
    SavingPanel &operator=(const SavingPanel &) = delete;

    // To be called every now and then by whoever waits.
    void update();

private:
    const IVEditingManager &m_edits;
    QElapsedTimer m_clock;
    QPointer<QProgressDialog> m_panel; // goes with the window that it stands before
};
