#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <stop_token>

#include <QByteArray>
#include <QDateTime>

// A file on a camera, which no disk knows. Safe to use from any thread.
// Its image takes no edits and stays out of the databases. It is decoded from a copy that lives as long as
// the load; a movie is copied when the user plays it.
class CameraItem {
public:
    using Progress = std::function<void(double)>; // from 0 to 1

    virtual ~CameraItem() = default;

    virtual qint64 size() const = 0;
    virtual QDateTime date() const = 0;

    // The small picture that the device has of a file, as the sensor saw it. Empty when there is none.
    struct Preview {
        QByteArray picture;
        QByteArray exif = {}; // the file's, as far as the device sends it alone
    };

    // These wait for the device.
    virtual Preview preview(const std::stop_token &stop) const = 0;
    // Makes a file and returns when all is in it. Throws what failed, also after a stop.
    virtual void download(
        const std::filesystem::path &file, const std::stop_token &stop, const Progress &progress) const = 0;
    // Whether the device still had it at that moment, or later: it may have another card by now. Who asks
    // for many names one moment, since the device lists all its files for that. Throws when it can't be
    // asked.
    virtual bool wasThere(
        std::chrono::steady_clock::time_point moment, const std::stop_token &stop) const = 0;
};
