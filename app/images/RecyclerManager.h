#pragma once

#include "RAOperationQueue.h"

#include <memory>

#include <QTimer>

// Frees pictures. They are large, so a thread of its own does it for the main thread, which must not wait.
class RecyclerManager {
public:
    RecyclerManager();
    ~RecyclerManager();
    RecyclerManager(const RecyclerManager &) = delete;
    RecyclerManager &operator=(const RecyclerManager &) = delete;

    // A new object that is freed that way, whoever holds it last.
    template <typename T> static std::shared_ptr<T> make(auto &&...arguments)
    {
        return {new T(std::forward<decltype(arguments)>(arguments)...),
            [](T *object) { recycle(std::shared_ptr<T>(object)); }};
    }

    // To be told on the main thread by whoever frees many small things elsewhere. What is free goes back to
    // the system when the user rests.
    static void trimSoon();

private:
    static void recycle(std::shared_ptr<void> object);

    RAOperationQueue m_queue{1};
    QTimer m_rest; // since something was freed last
};
