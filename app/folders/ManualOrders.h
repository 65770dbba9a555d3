#pragma once

#include "Settings.h"

#include <optional>
#include <vector>

// The orders into which people have put images by hand: one for each folder or source, and one for several
// that are shown together. They follow renames, also those of folders while the program was closed. Their
// file is read when the first one is asked for.
class ManualOrders {
public:
    using Paths = std::vector<std::filesystem::path>;

    // By the paths of the images. Empty when nobody has moved any there.
    QHash<QByteArray, double> places(const Paths &folders);
    // Images that aren't among these may come back, from the trash or with the subfolders. They stay behind
    // the one that they stood behind.
    void set(const Paths &folders, const Paths &images);
    // One as it is stored, for whoever brings it back later. Empty when there is none.
    QByteArray stored(const Paths &folders) { return file().value(keyOf(folders)).toByteArray(); }
    void restore(const Paths &folders, const QByteArray &stored);
    void moved(const std::filesystem::path &from, const std::filesystem::path &to);

    // Writes what is not written yet, when the program ends.
    void finish();

private:
    static QString keyOf(const Paths &folders);
    Settings &file();
    QByteArrayList names(const Paths &folders);
    void follow(const std::filesystem::path &folder);
    void remember(const Paths &folders);

    std::optional<Settings> m_file;
};
