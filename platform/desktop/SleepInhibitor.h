#pragma once

#include <memory>

#include <QString>

// While it lives, the desktop neither blanks nor locks the screen. Main thread only.
class SleepInhibitor {
public:
    explicit SleepInhibitor(const QString &reason);

private:
    struct Grant;
    std::shared_ptr<Grant> m_grant; // shared with the question, whose answer may come after the end
};
