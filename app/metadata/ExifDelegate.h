#pragma once

#include "DiskQueues.h"
#include "IVImage.h"
#include "IVUndoManager.h"
#include "TagBlock.h"

#include <QSet>
#include <QTimer>

// What the metadata panel shows and changes: what all selected images say, where an edit holds for all of
// them, and the values of one of them where the user wants that.
class ExifDelegate : public QObject {
    Q_OBJECT
public:
    explicit ExifDelegate(QObject *parent = nullptr);

    // The master image is one of the others, or none.
    void selectionDidChange(const ImageList &images, const std::shared_ptr<IVImage> &masterImage);

    const std::vector<TagBlock> &blocks() const { return m_blocks; }
    // Returns when the blocks are those of the selection. Windows go on drawing, while keys and clicks wait.
    // Its owner may be gone then.
    void waitForValues();
    void edit(const TagItem &item, const QVariant &value);
    // A part of a text, which the next edit finishes. Both are one step of undo.
    void keepTyped(const TagItem &item, const QVariant &text);
    void takeBackTyped(); // each image has its own text again
    ImageList wantedImages() const { return imagesOf(m_wanted); } // those that the panel is about
    ImageList editedImages() const; // the same, once their values are shown: an edit goes to them
    // Why the last edits of the image shown can't be written to its file. Empty when they can.
    QString reasonForUnsaved() const;
    // Why there are still none, and texts can only be added to. Empty while there is hope.
    QString reasonForNoValues() const;

Q_SIGNALS:
    // Other images were selected: this is the time for edits that are meant for those of before.
    void imagesWillChange();
    void blocksChanged();

private:
    struct Selection {
        ImageList images;
        std::shared_ptr<IVImage> masterImage;
        bool operator==(const Selection &) const = default;
    };

    static ImageList imagesOf(const Selection &selection);

    void observe();
    void reload();
    void reloadIfShown(const QSet<KXFSRef> &files);
    void show(const Selection &selection, std::vector<TagBlock> blocks);

    void change(const QString &name, const IVUndoManager::ImageChange &change);
    void addText(const TagItem &item, const QString &words);
    void changeText(const TagItem &item, const QVariant &value);
    void rename(const QString &name);

    Selection m_wanted;
    Selection m_shown;
    Selection m_late; // whose values weren't there in time
    std::vector<TagBlock> m_blocks;
    QTimer m_patience;
    QTimer m_wait; // for the values
    int m_request = 0;
    int m_typing = IVUndoManager::NoGesture;
    DiskQueues m_queue{std::chrono::seconds(2)};
};
