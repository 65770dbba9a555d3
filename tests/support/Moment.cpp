#include "Moment.h"

#include "diskCalls.h"

#include <filesystem>
#include <mutex>
#include <utility>

namespace {

// A thread may still be on its way in here when the moment is over.
std::mutex mutex;
std::string wantedPlace, callOfMoment;
int wantedCall, calls;
std::function<void()> due;

void observe(const char *call, const char *file)
{
    std::error_code isNone;
    const std::string opened = std::filesystem::read_symlink(file, isNone); // which has a name in /proc
    std::lock_guard lock(mutex);
    if (!due || (opened + file).find(wantedPlace) == std::string::npos || calls++ != wantedCall)
        return;
    callOfMoment = std::string(call) + ' ' + (opened.empty() ? file : opened);
    std::exchange(due, nullptr)();
}

} // namespace

Moment::Moment(const std::string &place, int number, std::function<void()> act)
{
    std::lock_guard lock(mutex);
    wantedPlace = place;
    wantedCall = number;
    due = std::move(act);
    calls = 0;
    callOfMoment = "the end";
    diskCallObserver = observe;
}

bool Moment::isOver()
{
    std::lock_guard lock(mutex);
    return !due;
}

int Moment::end()
{
    diskCallObserver = nullptr;
    std::lock_guard lock(mutex);
    if (const auto late = std::exchange(due, nullptr))
        late();
    return calls;
}

std::string Moment::name()
{
    std::lock_guard lock(mutex);
    return callOfMoment;
}
