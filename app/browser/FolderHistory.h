#pragma once

#include "IVDirectory.h"

#include <deque>
#include <functional>

// The folders that a browser has shown, to go back and forward through.
class FolderHistory {
public:
    using DirectoryList = QList<std::shared_ptr<IVDirectory>>;

    // The folders shown now, in whatever order, are no step.
    void visit(const DirectoryList &directories);

    // They are gone. What was shown with them is passed over too.
    void forget(const std::function<bool(const std::shared_ptr<IVDirectory> &)> &isGone);

    bool canGo(int steps) const; // back when negative
    const DirectoryList &go(int steps);

private:
    std::deque<DirectoryList> m_visits;
    int m_place = -1;
};
