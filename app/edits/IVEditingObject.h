#pragma once

#include "Edits.h"
#include "KXFSRef.h"

#include <functional>
#include <mutex>

// The edits of one file: those of now and those that the file holds. All image objects of a file share it;
// IVEditingManager hands it out and saves it. Safe to use from any thread.
class IVEditingObject : public std::enable_shared_from_this<IVEditingObject> {
public:
    explicit IVEditingObject(const KXFSRef &ref)
        : m_ref(ref)
    {
    }

    // A snapshot. The first call reads the file's attributes.
    Edits edits() const { return *snapshot(); }
    // Changes the edits and has them saved. Answers the edits before. The function may be called again when
    // another thread was faster, so it must do nothing but change.
    Edits change(const std::function<void(Edits &)> &change);

    bool hasChanges() const; // not all is saved yet
    bool isModified() const { return snapshot()->isModified(); }
    const KXFSRef &fsRef() const { return m_ref; }

    // What the picture says of itself. It holds until the user says otherwise, and is told by whoever reads
    // the picture's metadata.
    struct OwnValues {
        int rating = 0;
        QStringList keywords;
        bool operator==(const OwnValues &) const = default;
    };
    void setOwnValues(const OwnValues &values);

private:
    friend class IVEditingManager;
    friend class SaveHold;
    using Snapshot = std::shared_ptr<const Edits>;

    Snapshot snapshot() const;
    Snapshot present() const;

    // Takes in what the file holds now. Edits that are not saved yet stay.
    void refresh();
    // The same for another picture: nothing of the old one stays.
    void readAnew();
    // Throws std::filesystem::filesystem_error; what was not written counts as unsaved then.
    void save();

    void read() const;
    void complete(Edits &edits, bool hasRating) const;
    QStringList keywordsElsewhere(const Edits &edits) const; // in texts and in the picture
    void tellChange(const Edits &before, const Edits &after);

    const KXFSRef m_ref;

    mutable std::mutex m_fileMutex; // held while the file is read or written; taken before the other
    mutable FileIdentity m_identity; // whose attributes were read
    mutable QList<QByteArray> m_unreadable; // attributes

    mutable std::mutex m_mutex; // held for moments only
    mutable Snapshot m_edits; // none until they are asked for
    mutable Snapshot m_stored;
    OwnValues m_own;
};
