#include "awaitAllImages.h"

#include "ActionRouter.h"
#include "IVObjectsController.h"
#include "text.h"

#include <utility>

#include <QAction>
#include <QApplication>
#include <QEventLoop>
#include <QPointer>
#include <QProgressDialog>

namespace {

constexpr std::chrono::milliseconds moment{500}; // most folders need no more

class KeptCommands : public QObject {
public:
    explicit KeptCommands(ActionRouter &router)
        : QObject(&router)
        , m_router(router)
    {
        qApp->installEventFilter(this);
    }

    // A window gets the focus back a moment after the panel has gone.
    void runSoon()
    {
        qApp->removeEventFilter(this);
        connect(&m_router, &ActionRouter::changed, this, [this] {
            if (!m_router.window())
                return;
            deleteLater();
            for (const QString &command : std::exchange(m_commands, {}))
                m_router.run(command);
        });
    }

private:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        const bool isCommand = event->type() == QEvent::Shortcut && qobject_cast<QAction *>(watched);
        if (isCommand)
            m_commands.append(watched->objectName());
        return isCommand;
    }

    ActionRouter &m_router;
    QStringList m_commands;
};

} // namespace

bool awaitAllImages(const IVObjectsController &images)
{
    // A filter may have to read images before it shows them.
    const auto isComplete = [list = QPointer(&images)] {
        return list && !list->isFilling() && !(list->isBusy() && list->searchEngine().isFilterEnabled());
    };
    if (isComplete())
        return true;
    ActionRouter &router = *ActionRouter::sharedRouter();
    auto *commands = new KeptCommands(router);
    const QPointer panel(new QProgressDialog(
        text("Looking for all images…"), text("Cancel"), 0, 0, QApplication::activeWindow()));
    panel->setWindowModality(Qt::ApplicationModal);
    router.addWindow(panel); // for its keys
    QTimer::singleShot(moment, panel, &QWidget::show);
    QEventLoop wait;
    QObject::connect(panel, &QProgressDialog::canceled, &wait, &QEventLoop::quit);
    QObject::connect(panel, &QObject::destroyed, &wait, &QEventLoop::quit); // with its window
    QObject::connect(&images, &IVObjectsController::scanStateChanged, &wait, [&] {
        if (isComplete())
            wait.quit();
    });
    wait.exec();
    delete panel;
    if (isComplete())
        commands->runSoon();
    else
        delete commands;
    return isComplete();
}
