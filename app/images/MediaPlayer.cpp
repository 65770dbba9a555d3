#include "MediaPlayer.h"

#include <algorithm>
#include <array>
#include <utility>

#include <fcntl.h>
#include <unistd.h>

#include <QAudioOutput>
#include <QLibrary>
#include <QUrl>

bool MediaPlayer::isAvailable()
{
    // What Qt builds its pipeline from, whatever the file.
    constexpr std::array elements{"decodebin", "input-selector", "queue", "audioconvert", "audioresample",
        "volume", "autoaudiosink", "videoconvert"};
    return std::ranges::all_of(elements, hasElement);
}

// The library isn't linked, since most starts never need it.
bool MediaPlayer::hasElement(const char *name)
{
    QLibrary library("gstreamer-1.0", 0);
    const auto start = reinterpret_cast<int (*)(void *, void *, void *)>(library.resolve("gst_init_check"));
    const auto find = reinterpret_cast<void *(*)(const char *)>(library.resolve("gst_element_factory_find"));
    const auto release = reinterpret_cast<void (*)(void *)>(library.resolve("gst_object_unref"));
    if (!start || !find || !release || !start(nullptr, nullptr, nullptr))
        return false;
    void *factory = find(name);
    if (factory)
        release(factory);
    return factory != nullptr;
}

MediaPlayer::MediaPlayer(QObject *parent)
    : QMediaPlayer(parent)
{
    setAudioOutput(new QAudioOutput(this));
}

MediaPlayer::~MediaPlayer()
{
    if (m_descriptor >= 0)
        ::close(m_descriptor);
}

// A URL can't hold every name of a file, but that of its descriptor.
bool MediaPlayer::open(const std::filesystem::path &file)
{
    // The last one is closed afterwards: with the same number, the player would see no new source.
    const int last = std::exchange(m_descriptor, ::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    const bool isOpen = m_descriptor >= 0;
    setSource(isOpen ? QUrl::fromLocalFile("/proc/self/fd/" + QString::number(m_descriptor)) : QUrl());
    if (last >= 0)
        ::close(last);
    return isOpen;
}

void MediaPlayer::close()
{
    setSource({});
    if (m_descriptor >= 0)
        ::close(std::exchange(m_descriptor, -1));
}
