#include "FileActivityWindow.h"

#include <QLabel>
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

} // namespace

class FileActivityWindow::Row : public QWidget {
public:
    Row(KXFileOperation &operations, const KXFileOperation::TaskPtr &task)
        : m_task(task)
        , m_status(new QLabel)
        , m_progress(new QProgressBar)
    {
        m_status->setTextFormat(Qt::PlainText);
        // A long name is cut rather than widening the window.
        m_status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        m_progress->setRange(0, progressSteps);
        m_progress->setTextVisible(false);
        m_progress->setFixedHeight(look::spacing);
        auto *stop = new QToolButton;
        stop->setIcon(icon("close"));
        stop->setToolTip(text("Stop"));
        stop->setAutoRaise(true);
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
    , m_summary(new QLabel)
{
    setWindowTitle(text("File Activity"));
    setAttribute(Qt::WA_DeleteOnClose);
    m_column->setSpacing(look::margin);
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
    resize(420, 240);

    connect(&operations, &KXFileOperation::tasksChanged, this, &FileActivityWindow::showTasks);
    connect(&m_update, &QTimer::timeout, this, [this] {
        for (const auto &[task, row] : m_rows)
            row->update();
    });
    m_update.start(updateInterval);
    showTasks();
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
            m_column->insertWidget(m_column->count() - 1, row);
        }
    }
    const int count = m_operations.numberOfTasks();
    m_summary->setText(
        count ? text("%1 tasks in progress...", {QString::number(count)}) : text("No active tasks."));
}
