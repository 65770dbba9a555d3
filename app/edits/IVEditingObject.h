#pragma once

#include "KXFSRef.h"
#include "PictureMark.h"
#include "PictureState.h"
#include "StoredEdits.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

#include <QMutex>

struct PictureEdits;

// The edits of one file: those of now and those that the disk holds. All image objects of a file share it;
// IVEditingManager hands it out and saves it. Safe to use from any thread.
class IVEditingObject : public std::enable_shared_from_this<IVEditingObject> {
public:
    using OwnValues = ::OwnValues;
    // What the user has said at one moment; none where nobody has asked yet.
    using Words = std::shared_ptr<const StoredEdits>;
    // One change, for undo and redo.
    struct Change {
        Words before;
        Words after;
        explicit operator bool() const { return before != after; }
    };

    explicit IVEditingObject(const KXFSRef &ref)
        : m_ref(ref)
    {
    }

    // A snapshot, with what the picture says of itself where the user says nothing. The first call reads the
    // file's attributes. The main thread gives up on a disk that doesn't answer: it sees no edits then, and
    // its changes are refused.
    Edits edits() const;
    // Changes the edits and has them saved. The function may be called again when another thread was faster,
    // so it must do nothing but change.
    Change change(const std::function<void(Edits &)> &change);
    // Changes what differs between the two, but for what has changed elsewhere since. What the picture said
    // of itself before a change counts again after its undo.
    void replay(const Words &from, const Words &to);
    void replay(const Change &change) { replay(change.before, change.after); }

    // To be told by whoever has saved the picture over itself: new pixels, same picture. Of its edits those
    // are left that the new file was given, and what was said meanwhile. No older change is undone any more.
    void pixelsReplaced(const Edits &before, const Edits &left, const OwnValues &own);

    bool hasChanges() const; // not all is saved yet
    bool isIncomplete() const; // another program's version of the file lacks edits
    // No more than that: the user has said nothing since, and the ledger has them.
    bool isOnlyIncomplete() const;
    bool isModified() const { return words()->edits.isModified(); }
    const KXFSRef &fsRef() const { return m_ref; }
    // Counts the pictures that have stood in the file's place. What was meant for one is not for the next.
    int generation() const { return m_generation; }
    FileState file() const; // whose edits were read last

    // Whether the file has changed since anybody looked at its attributes, ourselves included: then others
    // may have written into its header, and kept its date.
    bool isNewChange(int64_t changeTime) const;

    static QString reasonOfSilence(); // for the user

    // To be told by whoever reads the picture's metadata. False for those of another version than the one
    // that stands there now, which are passed over. By the time when it was taken (see PictureMark), a
    // picture is found again that others have moved or copied without its edits. One that they have given
    // another time is found by its pixels, which are looked at when the file has just been read.
    enum class Source { Memory, File };
    bool setOwnValues(const OwnValues &values, const PictureState &version, int64_t takenAt = 0,
        Source source = Source::Memory);

private:
    friend class IVEditingManager;
    friend class SaveHold;

    uint64_t disk() const;
    Words words() const;
    Words present() const;

    // Takes in what the disk holds now. Edits that are not saved yet stay.
    void refresh(const KXImageIO::PictureMark &seen = {});
    // Answers what was changed. Throws std::filesystem::filesystem_error; what was not written counts as
    // unsaved then.
    Change save();
    // Gives a copy of the file what is unsaved. Throws the same.
    void completeCopy(const std::filesystem::path &copy) const;

    // The caller holds the file's mutex.
    void readAgain(const KXImageIO::PictureMark &seen = {}) const;
    std::optional<PictureEdits> read(const KXImageIO::PictureMark &seen = {}) const;

    Change changeWords(
        bool isReplay, const std::function<StoredEdits(const StoredEdits &, const OwnValues &)> &change);
    void tellChange(const Edits &before);

    const KXFSRef m_ref;
    mutable std::atomic<int> m_generation = 0;
    std::atomic<bool> m_isAwaited = false; // a worker reads it for the main thread

    mutable QMutex m_fileMutex; // held while the file is read or written; taken before the other
    mutable int m_unmountings = 0;
    mutable int64_t m_readTime = 0; // in nanoseconds since 1970
    mutable int64_t m_picture = 0; // 0 for one without edits, which nothing tells from others

    mutable QMutex m_mutex; // held for moments only
    mutable FileState m_file; // that was read; links are followed
    mutable Words m_words; // none until they are asked for
    mutable Words m_known; // those that held when the disk was read, before the changes of here
    bool m_isReplay = false; // what isn't saved yet, so that others' changes go before it
    mutable bool m_isIncomplete = false; // the file lacks some of them
    mutable OwnValues m_own;
};
