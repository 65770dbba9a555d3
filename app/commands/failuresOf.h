#pragma once

#include "failureReason.h"
#include "text.h"

#include <filesystem>

#include <QStringList>

// Does something with each item, whatever fails on the way. Answers a line for each failure, or nothing.
template <typename Items, typename Name, typename Action>
QString failuresOf(const Items &items, Name nameOf, Action action)
{
    QStringList failures;
    for (const auto &item : items) {
        try {
            action(item);
        } catch (const std::filesystem::filesystem_error &error) {
            failures.append(text("%1: %2", {nameOf(item), failureReason(error)}));
        }
    }
    return failures.join('\n');
}
