#pragma once

#include <filesystem>
#include <optional>

#include <QList>
#include <QString>
#include <QVariant>

// A file's tag: a name and the colour that goes with it, 0 for none or 1 to 7.
struct KXColorTag {
    QString name;
    int color = 0;

    // Letter case doesn't count.
    bool operator==(const KXColorTag &other) const;

    // How tags are stored. Throws std::invalid_argument when the value is something else.
    static QVariant toStored(const QList<KXColorTag> &tags);
    static QList<KXColorTag> fromStored(const QVariant &value);

    // The tags of a file, none when nobody has given it any: that differs from an empty list. Both throw
    // std::filesystem::filesystem_error; after a failed read nothing is known of the tags, so none may be
    // written.
    static std::optional<QList<KXColorTag>> read(const std::filesystem::path &file);
    static void write(const std::filesystem::path &file, const std::optional<QList<KXColorTag>> &tags);
};
