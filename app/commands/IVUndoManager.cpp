#include "IVUndoManager.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "IVEditingManager.h"
#include "onMainThread.h"
#include "text.h"

#include <QCursor>
#include <QGuiApplication>

namespace {

constexpr int levels = 10;

class EditsStep : public QUndoCommand {
public:
    struct Change {
        std::shared_ptr<IVEditingObject> object;
        Edits before;
        Edits after;
        int generation = object->generation();

        void apply(const Edits &from, const Edits &to) const
        {
            if (object->generation() == generation)
                object->change([&](Edits &edits) { edits = edits.withChange(from, to); });
        }
    };

    EditsStep(const QString &name, std::vector<Change> changes, int gesture)
        : QUndoCommand(name)
        , m_changes(std::move(changes))
        , m_gesture(gesture)
    {
    }

    // Only what the step changed comes back; the rest may have been changed outside since.
    void undo() override
    {
        for (const Change &change : m_changes)
            change.apply(change.after, change.before);
        IVEditingManager::defaultEditingManager().saveSoon();
    }

    // A new step is done already. A whole one is written at once, so that it outlives a program that is
    // killed; a gesture goes on, and is left to the save every few seconds.
    void redo() override
    {
        if (!std::exchange(m_isNew, false)) {
            for (const Change &change : m_changes)
                change.apply(change.before, change.after);
        }
        if (m_gesture == IVUndoManager::NoGesture)
            IVEditingManager::defaultEditingManager().saveSoon();
    }

    int id() const override { return m_gesture; }

    bool mergeWith(const QUndoCommand *next) override
    {
        for (const Change &change : static_cast<const EditsStep *>(next)->m_changes) {
            const auto known = std::find_if(m_changes.begin(), m_changes.end(),
                [&](const Change &earlier) { return earlier.object == change.object; });
            if (known != m_changes.end())
                known->after = change.after;
            else
                m_changes.push_back(change);
        }
        return true;
    }

private:
    std::vector<Change> m_changes;
    int m_gesture;
    bool m_isNew = true;
};

} // namespace

IVUndoManager::IVUndoManager()
{
    m_stack.setUndoLimit(levels);
    QObject::connect(&m_commands, &FactsQueue::busyChanged, &m_commands, [](bool busy) {
        if (busy)
            QGuiApplication::setOverrideCursor(Qt::BusyCursor);
        else
            QGuiApplication::restoreOverrideCursor();
    });
}

IVUndoManager::~IVUndoManager()
{
    m_commands.finish();
}

void IVUndoManager::change(
    const QString &name, const ImageList &images, const std::function<void(Edits &)> &change, int gesture)
{
    this->change(
        name, images, [&](Edits &edits, const IVImage &) { change(edits); }, gesture);
}

void IVUndoManager::change(const QString &name, const ImageList &images,
    const std::function<void(Edits &, const IVImage &)> &change, int gesture)
{
    std::vector<EditsStep::Change> changes;
    changes.reserve(images.size());
    for (const std::shared_ptr<IVImage> &image : images) {
        if (!image->isOnDisk())
            continue;
        const auto object = image->editingObject().shared_from_this();
        Edits before = object->change([&](Edits &edits) { change(edits, *image); });
        Edits after = object->edits();
        if (after != before)
            changes.push_back({object, std::move(before), std::move(after)});
    }
    if (!changes.empty())
        push(std::make_unique<EditsStep>(text(name), std::move(changes), gesture));
}

void IVUndoManager::push(std::unique_ptr<QUndoCommand> step)
{
    m_lateSteps.push_back(std::move(step));
    pushLateSteps();
}

void IVUndoManager::pushLateSteps()
{
    if (m_pauses > 0)
        return;
    for (std::unique_ptr<QUndoCommand> &step : std::exchange(m_lateSteps, {}))
        m_stack.push(step.release());
}

IVUndoManager::Pause::Pause(IVUndoManager &manager)
    : m_manager(manager)
{
    ++m_manager.m_pauses;
}

// The undo itself ends only after its step has returned.
IVUndoManager::Pause::~Pause()
{
    --m_manager.m_pauses;
    onMainThread(&m_manager.m_stack, [&manager = m_manager] { manager.pushLateSteps(); });
}
