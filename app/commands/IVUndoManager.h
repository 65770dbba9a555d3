#pragma once

#include "FactsQueue.h"
#include "IVImage.h"
#include "SharedObject.h"

#include <functional>
#include <memory>
#include <vector>

#include <QUndoStack>

// Changes the edits of images in steps that can be undone. One stack serves all windows. Main thread only.
class IVUndoManager : public SharedObject<IVUndoManager> {
public:
    IVUndoManager();
    ~IVUndoManager();

    static IVUndoManager &sharedUndoManager() { return shared(); }

    // One step, called by its name ("Rating"). Nothing is recorded when nothing changes. What is done in one
    // gesture, such as dragging a slider, becomes one step. Workers change many images, so the function owns
    // what it uses, and the next of commands() waits for them.
    void change(const QString &name, const ImageList &images, const std::function<void(Edits &)> &change,
        int gesture = NoGesture);
    // The same where the change differs from image to image.
    using ImageChange = std::function<void(Edits &, const IVImage &)>;
    void change(
        const QString &name, const ImageList &images, const ImageChange &change, int gesture = NoGesture);

    // Commands on a selection make their step in here: it may hold thousands of images that nobody has read.
    FactsQueue &commands() { return m_commands; }

    static constexpr int NoGesture = -1;
    int newGesture() { return ++m_lastGesture; }

    // For steps of other kinds.
    void push(std::unique_ptr<QUndoCommand> step);
    // For one that comes when its files are done. Until the answer is let go nothing can be undone: that
    // would be the step before, and the new one would then drop it for good.
    std::shared_ptr<void> announceStep() const { return m_announced; }
    bool canUndo() const;
    // While somebody waits for a step to be undone, new steps wait as well: the stack can't take them.
    class Pause {
    public:
        explicit Pause(IVUndoManager &manager);
        ~Pause();
        Pause(const Pause &) = delete;
        Pause &operator=(const Pause &) = delete;

    private:
        IVUndoManager &m_manager;
    };

    QUndoStack &undoManager() { return m_stack; } // for the menus

private:
    void pushLateSteps();

    QUndoStack m_stack;
    std::vector<std::unique_ptr<QUndoCommand>> m_lateSteps;
    int m_pauses = 0;
    const std::shared_ptr<void> m_announced = std::make_shared<char>(); // shared with those that bring one
    FactsQueue m_commands;
    int m_lastGesture = NoGesture;
};
