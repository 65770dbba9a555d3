#include "BatchMetadataChangeWindowController.h"

#include "GeneralPrefs.h"
#include "IPTCSavePresetsViewController.h"
#include "IVUndoManager.h"
#include "KXFileOperation.h"
#include "Metadata.h"
#include "TaskStep.h"
#include "dialogButtons.h"
#include "metadataValue.h"
#include "text.h"

#include <map>
#include <utility>

#include <QVBoxLayout>

namespace {

class MetadataChange : public FileTask {
public:
    MetadataChange(IPTCPreset preset, ImageList images)
        : FileTask({.waiting = "Waiting to change metadata…",
                       .status = "Loading image “%1” (%2 of %3)...",
                       .failed = "Changing metadata failed",
                       .work = "Change Metadata",
                       .underWay = "Metadata are still being changed."},
            size_t(images.size()))
        , m_preset(std::move(preset))
        , m_images(std::move(images))
    {
    }

    void change() const
    {
        if (!m_stop.stop_requested())
            IVUndoManager::sharedUndoManager().change("Change Metadata", m_read,
                [preset = m_preset, ownValues = m_ownValues](
                    Edits &edits, const IVImage &image) { preset.mergeInto(edits, ownValues.at(&image)); });
    }

private:
    QString nameOf(size_t item) const override { return m_images[qsizetype(item)]->name(); }

    Outcome process(size_t item, const std::stop_token &) override
    {
        const auto &image = m_images[qsizetype(item)];
        const auto metadata = image->metadata();
        image->facts(); // the file's keywords are among the edits from now on
        QVariantMap &own = m_ownValues[image.get()];
        for (const ConversionTag &field : iptcConversionTags()) {
            const QString key = field.metadataKey();
            if (!m_preset.has(field))
                continue;
            const auto tag = tagOf(*metadata, key);
            own.insert(key, tag ? QString::fromStdString(tag->text()) : cameraText(*metadata, key));
        }
        m_read.append(image);
        return Outcome::Done;
    }

    void finish(const std::stop_token &stop) override { m_stop = stop; }

    const IPTCPreset m_preset;
    const ImageList m_images;
    ImageList m_read;
    std::stop_token m_stop;
    std::map<const IVImage *, QVariantMap> m_ownValues;
};

} // namespace

BatchMetadataChangeWindowController::BatchMetadataChangeWindowController(
    const ImageList &images, QWidget *window)
    : QDialog(window)
{
    setWindowTitle(images.size() == 1
            ? text("Change Metadata of 1 Image")
            : text("Change Metadata of %1 Images", {QString::number(images.size())}));
    auto *presets = new IPTCSavePresetsViewController;
    auto *column = new QVBoxLayout(this);
    column->addWidget(presets, 1);
    QDialogButtonBox *buttons = dialogButtons(this, text("Change"));
    column->addWidget(buttons);
    resize(520, 380);
    connect(presets, &IPTCSavePresetsViewController::changed, this,
        [=] { buttons->button(QDialogButtonBox::Ok)->setEnabled(!presets->properties().isEmpty()); });
    presets->setCurrentState(GeneralPrefs::sharedPrefs().batchMetadataInfo());
    connect(this, &QDialog::finished, presets,
        [=] { GeneralPrefs::sharedPrefs().batchMetadataInfo.set(presets->currentState()); });
    connect(this, &QDialog::accepted, this, [=] {
        apply({presets->properties(), presets->isReplacing()}, images);
    });
}

void BatchMetadataChangeWindowController::apply(const IPTCPreset &preset, const ImageList &images)
{
    if (preset.values.isEmpty())
        return;
    const auto task = std::make_shared<MetadataChange>(preset, images);
    // The change makes a step of its own in its place.
    TaskStep::add(text("Change Metadata"), task, [task = task.get()](bool isUndone) {
        if (!isUndone)
            task->change();
        return nullptr;
    });
    KXFileOperation::sharedFileOperation().addFileOperation(task);
}
