#pragma once

#include "Edits.h"
#include "PictureVersion.h"

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>

#include <QMutex>

namespace KXImageIO {
class Metadata;
} // namespace KXImageIO

// The edits of one file: those of now and those that the file holds. All image objects of a file share it;
// IVEditingManager hands it out and saves it. Safe to use from any thread.
class IVEditingObject : public std::enable_shared_from_this<IVEditingObject> {
public:
    explicit IVEditingObject(const KXFSRef &ref)
        : m_ref(ref)
    {
    }

    // A snapshot. The first call reads the file's attributes. The main thread gives up on a disk that doesn't
    // answer: it sees no edits then, and its changes are refused.
    Edits edits() const { return *snapshot(); }
    // Changes the edits and has them saved. Answers the edits before. The function may be called again when
    // another thread was faster, so it must do nothing but change.
    Edits change(const std::function<void(Edits &)> &change);
    // For undo and redo: changes only what differs between the two. What the picture said of itself before a
    // change counts again after it.
    void replay(const Edits &from, const Edits &to);
    // To be told at once by whoever saves the picture over itself: new pixels, same picture. Of its edits
    // those are left that the new file was given, and what was said meanwhile. They count as unsaved until
    // they are found in the file, since another program may have replaced it by then.
    void pixelsReplaced(const Edits &before, const Edits &left);
    // Takes in what the file holds now. Edits that are not saved yet stay.
    void refresh();

    bool hasChanges() const; // not all is saved yet
    bool isModified() const { return snapshot()->isModified(); }
    const KXFSRef &fsRef() const { return m_ref; }
    // Counts the pictures and their pixels that have stood in the file's place. What was meant for one is not
    // for the next.
    int generation() const { return m_generation; }

    static QString reasonOfSilence(); // for the user

    // What the picture says of itself. It holds until the user says otherwise, and is told by whoever reads
    // the picture's metadata.
    struct OwnValues {
        int rating = 0;
        QStringList keywords;
        std::string captureTime = {}; // only ever compared; empty when unknown
        bool operator==(const OwnValues &) const = default;

        static OwnValues of(const KXImageIO::Metadata &metadata);
    };
    // Those of another version than the one that stands there now are passed over.
    void setOwnValues(const OwnValues &values, const PictureVersion &version);

private:
    friend class IVEditingManager;
    friend class SaveHold;
    using Snapshot = std::shared_ptr<const Edits>;

    // The file, as it was when its attributes were read.
    struct Version {
        FileIdentity identity;
        uint64_t size = 0;
        int64_t contentTime = 0;
        int succession = 0; // of the reference
        KXFSRef target = {}; // of a link: what it leads to
    };
    // An attribute as it was before the first save changed it, and what it meant then.
    struct OldAttribute {
        QVariant meaning;
        QVariant value;
    };
    enum class Kinship { SameFile, NewVersion, Stranger };

    uint64_t disk() const;
    Snapshot snapshot() const;
    Snapshot present() const;
    Edits storedEdits() const;
    Edits change(const std::function<void(Edits &)> &change, bool isDecision);

    // Throws std::filesystem::filesystem_error; what was not written counts as unsaved then.
    void save();
    // Writes what is unsaved to a copy of the file. Throws the same.
    void completeCopy(const std::filesystem::path &copy) const;
    std::map<QByteArray, QVariant> unsavedAttributes() const;
    // Before they are written. True when an attribute gets back what it was.
    bool keepOldAttributes(const std::filesystem::path &file, const std::map<QByteArray, QVariant> &changes);

    std::optional<Version> versionOnDisk(const std::filesystem::path &path) const;
    Kinship kinshipOf(const Version &version) const;
    void read() const;
    void complete(Edits &edits, bool hasRating) const;
    QStringList keywordsElsewhere(const Edits &edits) const; // in texts and in the picture
    void tellChange(const Edits &before, const Edits &after);

    const KXFSRef m_ref;
    mutable std::atomic<int> m_generation = 0;
    mutable std::atomic<uint64_t> m_disk = 0; // once it was read; a link may lead to another than its own
    std::atomic<bool> m_isAwaited = false; // a worker reads it for the main thread

    mutable QMutex m_fileMutex; // held while the file is read or written; taken before the other
    mutable Version m_version;
    mutable bool m_isUnread = false; // the disk gave no attributes

    mutable QMutex m_mutex; // held for moments only
    mutable Snapshot m_edits; // none until they are asked for
    mutable Snapshot m_stored;
    mutable OwnValues m_own;
    mutable std::set<QByteArray> m_said; // attributes that tell what somebody has said of the picture
    // Who takes a change back finds the attribute as it was, or it would hide what others write later.
    mutable std::map<QByteArray, OldAttribute> m_oldAttributes;
};
