#include "FileActivityWindow.h"

#include <QLabel>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QScrollArea>
#include <QToolButton>
#include <QVBoxLayout>

#include "icon.h"
#include "text.h"
#include "theme.h"

namespace {

constexpr std::chrono::milliseconds updateInterval{100};
constexpr int progressSteps = 1000;
constexpr int listHeight = 120;

QToolButton *closeButton(const QString &meaning)
{
    auto *button = new QToolButton;
    button->setIcon(icon("close"));
    button->setToolTip(meaning);
    button->setAutoRaise(true);
    return button;
}

QWidget *reportRow(KXFileOperation &operations, const KXFileOperation::ReportPtr &report)
{
    auto *title = new QLabel(report->title);
    auto *summary = new QLabel(report->summary);
    for (QLabel *label : {title, summary}) {
        label->setWordWrap(true);
        label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    }
    QFont bold = title->font();
    bold.setBold(true);
    title->setFont(bold);
    QToolButton *remove = closeButton(text("Remove"));
    QObject::connect(remove, &QToolButton::clicked, &operations,
        [&operations, report] { operations.removeReport(report); });

    auto *row = new QWidget;
    auto *grid = new QGridLayout(row);
    grid->setContentsMargins({});
    grid->setColumnStretch(0, 1);
    grid->addWidget(title, 0, 0);
    grid->addWidget(remove, 0, 1);
    grid->addWidget(summary, 1, 0, 1, 2);
    if (!report->list.isEmpty()) {
        auto *list = new QPlainTextEdit(report->list);
        list->setAccessibleName(report->title);
        list->setReadOnly(true);
        list->setFixedHeight(listHeight);
        grid->addWidget(list, 2, 0, 1, 2);
    }
    return row;
}

} // namespace

class FileActivityWindow::Row : public QWidget {
public:
    Row(KXFileOperation &operations, const KXFileOperation::TaskPtr &task)
        : m_task(task)
        , m_status(new QLabel)
        , m_progress(new QProgressBar)
    {
        // A long name is cut rather than widening the window.
        m_status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        m_progress->setRange(0, progressSteps);
        m_progress->setTextVisible(false);
        m_progress->setFixedHeight(look::spacing);
        QToolButton *stop = closeButton(text("Stop"));
        connect(stop, &QToolButton::clicked, this, [this, stop, &operations] {
            stop->setEnabled(false);
            operations.stopTask(m_task);
        });

        auto *grid = new QGridLayout(this);
        grid->setContentsMargins({});
        grid->addWidget(m_status, 0, 0);
        grid->addWidget(m_progress, 1, 0);
        grid->addWidget(stop, 0, 1, 2, 1);
        update();
    }

    void update()
    {
        const FileTask::Progress progress = m_task->progress();
        m_status->setText(progress.status);
        m_progress->setValue(int(progress.done * progressSteps));
    }

private:
    const KXFileOperation::TaskPtr m_task;
    QLabel *const m_status;
    QProgressBar *const m_progress;
};

FileActivityWindow::FileActivityWindow(KXFileOperation &operations)
    : m_operations(operations)
    , m_column(new QVBoxLayout)
    , m_reports(new QVBoxLayout)
    , m_summary(new QLabel)
{
    setWindowTitle(text("File Activity"));
    setAttribute(Qt::WA_DeleteOnClose);
    m_column->setSpacing(look::margin);
    m_reports->setSpacing(look::margin);
    m_column->addLayout(m_reports);
    m_column->addStretch();
    m_summary->setFont(smallFont());

    auto *rows = new QWidget;
    rows->setLayout(m_column);
    auto *area = new QScrollArea;
    area->setAccessibleName(text("File Activity"));
    area->setWidget(rows);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto *content = new QWidget;
    auto *column = new QVBoxLayout(content);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(area);
    m_summary->setContentsMargins(look::margin, look::spacing, look::margin, look::spacing);
    column->addWidget(m_summary);
    setCentralWidget(content);
    resize(420, 280);

    connect(&operations, &KXFileOperation::tasksChanged, this, &FileActivityWindow::showTasks);
    connect(&operations, &KXFileOperation::reportsChanged, this, &FileActivityWindow::showReports);
    connect(&m_update, &QTimer::timeout, this, [this] {
        for (const auto &[task, row] : m_rows)
            row->update();
    });
    m_update.start(updateInterval);
    showTasks();
    showReports();
}

void FileActivityWindow::showReports()
{
    while (QLayoutItem *item = m_reports->takeAt(0)) {
        item->widget()->deleteLater();
        delete item;
    }
    for (const KXFileOperation::ReportPtr &report : m_operations.reports())
        m_reports->addWidget(reportRow(m_operations, report));
}

void FileActivityWindow::showTasks()
{
    const QList<KXFileOperation::TaskPtr> tasks = m_operations.tasks();
    std::erase_if(m_rows, [&](const auto &entry) {
        const bool isGone = !tasks.contains(entry.first);
        if (isGone)
            delete entry.second;
        return isGone;
    });
    for (const KXFileOperation::TaskPtr &task : tasks) {
        Row *&row = m_rows[task];
        if (!row) {
            row = new Row(m_operations, task);
            m_column->insertWidget(m_column->indexOf(m_reports), row);
        }
    }
    const int count = m_operations.numberOfTasks();
    m_summary->setText(
        count ? text("%1 tasks in progress...", {QString::number(count)}) : text("No active tasks."));
}
