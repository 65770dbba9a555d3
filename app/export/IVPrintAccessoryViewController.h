#pragma once

#include "PrintView.h"

#include <QDialog>

class PrintPreview;
class QCheckBox;
class QComboBox;
class QLabel;
class QSpinBox;
class QToolButton;

// Lays the pictures of a job out on paper, beside a preview. The system's dialog for the printer follows it.
class IVPrintAccessoryViewController : public QDialog {
    Q_OBJECT
public:
    IVPrintAccessoryViewController(PrintView view, const QPageLayout &paper, QWidget *window);

    const PrintView &view() const { return m_view; }
    const QPageLayout &paper() const { return m_paper; }

private:
    QWidget *options();
    QLayout *previewColumn();
    void takeOptions();
    void showPage(int page);

    PrintView m_view;
    QPageLayout m_paper;
    int m_page = 0;

    QComboBox *const m_paperSize;
    QComboBox *const m_orientation;
    QSpinBox *const m_imagesPerPage;
    QCheckBox *const m_sameImagePerPage;
    QCheckBox *const m_autoOrientation;
    PrintPreview *const m_preview;
    QToolButton *const m_previous;
    QLabel *const m_pageNumber;
    QToolButton *const m_next;
};
