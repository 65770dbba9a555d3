#include "MediaPlayer.h"

#include "fileContents.h"
#include "openFiles.h"

#include <algorithm>
#include <array>
#include <utility>

#include <glib-object.h>
#include <sys/mman.h>

#include <QAudioDevice>
#include <QAudioOutput>
#include <QLibrary>
#include <QMediaDevices>
#include <QUrl>

namespace {

// An output that corrects its drift asks PulseAudio 16 for the time just after a seek, may get one far in the
// future, and is silent from then on. Qt keeps its outputs to itself, so each is caught as it joins a
// pipeline.
bool keepOutputsFromCorrectingDrift()
{
    const auto added = [](GSignalInvocationHint *, guint, const GValue *arguments, gpointer) -> gboolean {
        constexpr int noCorrection = 2;
        auto *element = static_cast<GObject *>(g_value_get_object(&arguments[1]));
        if (g_object_class_find_property(G_OBJECT_GET_CLASS(element), "slave-method"))
            g_object_set(element, "slave-method", noCorrection, nullptr);
        return true;
    };
    const GType pipelines = g_type_from_name("GstBin");
    return pipelines && g_type_class_ref(pipelines)
        && g_signal_add_emission_hook(
            g_signal_lookup("element-added", pipelines), 0, added, nullptr, nullptr);
}

// Whatever the content of a file is, the player reads it. What reads playlists, or from the network, would
// take it to any file or address, and so doesn't exist for this program.
bool forgetNetwork(QLibrary &library)
{
    constexpr uint64_t demuxersAndSources = 0x28;
    const auto registry = reinterpret_cast<void *(*)()>(library.resolve("gst_registry_get"));
    const auto list =
        reinterpret_cast<GList *(*)(uint64_t, int)>(library.resolve("gst_element_factory_list_get_elements"));
    const auto about = reinterpret_cast<const char *(*)(void *, const char *)>(
        library.resolve("gst_element_factory_get_metadata"));
    const auto remove =
        reinterpret_cast<void (*)(void *, void *)>(library.resolve("gst_registry_remove_feature"));
    const auto release = reinterpret_cast<void (*)(GList *)>(library.resolve("gst_plugin_feature_list_free"));
    GList *const elements = list(demuxersAndSources, 0);
    for (const GList *element = elements; element; element = element->next) {
        const QByteArrayView kind = about(element->data, "klass");
        if (kind.contains("Network") || kind.contains("Adaptive"))
            remove(registry(), element->data);
    }
    release(elements);
    return true;
}

// The later parts of a camcorder's recording begin where the last one has ended. FFmpeg's player would wait
// until then; but in a list each movie begins at 0.
FileDescriptor listOfMovie(int movie, int duration)
{
    FileDescriptor list(memfd_create("movie", MFD_CLOEXEC));
    const std::string lines = "ffconcat version 1.0\nfile " + std::to_string(movie) + "\nduration "
        + std::to_string(duration) + "ms\n";
    const bool isWritten = write(list, lines.data(), lines.size()) == ssize_t(lines.size());
    return isWritten ? std::move(list) : FileDescriptor();
}

} // namespace

bool MediaPlayer::isAvailable()
{
    // What Qt builds its pipeline from, whatever the file.
    constexpr std::array elements{"decodebin", "input-selector", "queue", "audioconvert", "audioresample",
        "volume", "autoaudiosink", "videoconvert"};
    return !usesGStreamer || std::ranges::all_of(elements, hasElement);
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
    [[maybe_unused]] static const bool isAlone = forgetNetwork(library);
    void *factory = find(name);
    if (factory)
        release(factory);
    return factory != nullptr;
}

MediaPlayer::MediaPlayer(QObject *parent)
    : QMediaPlayer(parent)
{
    [[maybe_unused]] static const bool isPrepared = usesGStreamer && keepOutputsFromCorrectingDrift();
    setAudioOutput(new QAudioOutput(this));
    // FFmpeg's sound would stay where it began, though its user has put on headphones since.
    if (!usesGStreamer)
        connect(new QMediaDevices(this), &QMediaDevices::audioOutputsChanged, audioOutput(),
            [this] { audioOutput()->setDevice(QMediaDevices::defaultAudioOutput()); });
}

// A URL can't hold every name of a file, but that of its descriptor.
bool MediaPlayer::open(const std::filesystem::path &file, int lateDuration)
{
    // The last ones are closed afterwards: with the same number, the player would see no new source.
    const FileDescriptor last = std::exchange(m_descriptor, openRegularFile(file));
    const FileDescriptor lastList = std::exchange(m_list,
        !usesGStreamer && lateDuration > 0 ? listOfMovie(m_descriptor, lateDuration) : FileDescriptor());
    const int source = m_list.isOpen() ? m_list : m_descriptor;
    setSource(
        m_descriptor.isOpen() ? QUrl::fromLocalFile(QString::fromStdString(pathOfOpenFile(source))) : QUrl());
    return m_descriptor.isOpen();
}

void MediaPlayer::close()
{
    setSource({});
    m_descriptor = FileDescriptor();
    m_list = FileDescriptor();
}
