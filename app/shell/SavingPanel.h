#pragma once

#include <memory>

#include <QElapsedTimer>

class IVEditingManager;
class QProgressDialog;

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
    std::unique_ptr<QProgressDialog> m_panel;
};
