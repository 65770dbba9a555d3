#include "BatchRenameWindowController.h"

#include "BatchProcessorRenameOperation.h"
#include "ElidedLabel.h"
#include "FileNameValidator.h"
#include "FilenamePresetsWindowController.h"
#include "GeneralPrefs.h"
#include "IVDirectoryRoot.h"
#include "NamingOptions.h"
#include "PathSetting.h"
#include "dialogButtons.h"
#include "fileCommands.h"
#include "text.h"

#include <algorithm>
#include <utility>

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

namespace {

constexpr int nameFieldWidth = 320;

void showRenameWindow(const ImageList &images, QWidget *window)
{
    auto *dialog = new BatchRenameWindowController(images.front(), text("Rename"), window);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle(images.size() == 1 ? text("Rename 1 Image")
                                              : text("Rename %1 Images", {QString::number(images.size())}));
    dialog->setCurrentState(GeneralPrefs::sharedPrefs().batchRenameInfo());
    QObject::connect(dialog, &QDialog::finished, dialog, [=](int result) {
        GeneralPrefs::sharedPrefs().batchRenameInfo.set(dialog->currentState());
        if (result == QDialog::Accepted)
            BatchProcessorRenameOperation::renameAll(images, {.name = dialog->pattern()});
    });
    dialog->open();
}

void showRenameSheet(const std::shared_ptr<IVImage> &image, QWidget *window)
{
    auto *sheet = new QDialog(window);
    sheet->setAttribute(Qt::WA_DeleteOnClose);
    sheet->setWindowTitle(text("Rename"));
    auto *field = new QLineEdit(image->name());
    new FileNameValidator(*field);
    field->setMinimumWidth(nameFieldWidth);
    const qsizetype dot = field->text().lastIndexOf('.');
    field->setSelection(0, int(dot > 0 ? dot : field->text().size()));
    QDialogButtonBox *buttons = dialogButtons(sheet, text("Rename"));
    auto *form = new QFormLayout(sheet);
    form->addRow(text("Name:"), field);
    form->addRow(buttons);

    const QPushButton *byPattern = buttons->addButton(text("Batch Rename..."), QDialogButtonBox::ResetRole);
    QObject::connect(byPattern, &QPushButton::clicked, sheet, [=] {
        sheet->reject();
        showRenameWindow({image}, window);
    });
    QObject::connect(sheet, &QDialog::accepted, window,
        [=] { fileCommands::rename(image->path(), field->text(), window); });
    sheet->open();
}

} // namespace

void BatchRenameWindowController::rename(const ImageList &images, QWidget *window)
{
    if (images.size() == 1)
        showRenameSheet(images.front(), window);
    else
        showRenameWindow(images, window);
}

BatchRenameWindowController::BatchRenameWindowController(
    std::shared_ptr<IVImage> sample, const QString &confirmation, QWidget *window)
    : QDialog(window)
    , m_sample(std::move(sample))
    , m_presetsMenu(new QComboBox)
    , m_example(new ElidedLabel(Qt::ElideMiddle))
{
    auto *column = new QVBoxLayout(this);
    auto *form = new QFormLayout;
    column->addLayout(form, 1);
    form->setLabelAlignment(Qt::AlignTrailing);
    m_presetsMenu->setMinimumWidth(nameFieldWidth);
    form->addRow(text("Preset:"), m_presetsMenu);
    m_options = new NamingOptions(form);
    new FileNameValidator(m_options->customName());
    m_example->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    form->addRow(text("Example:"), m_example);
    QDialogButtonBox *buttons = dialogButtons(this, confirmation);
    m_confirm = buttons->button(QDialogButtonBox::Ok);
    column->addWidget(buttons);

    connect(m_presetsMenu, &QComboBox::activated, this, &BatchRenameWindowController::selectFilenamePreset);
    connect(m_options, &NamingOptions::changed, this, &BatchRenameWindowController::updateExample);
    setCurrentState({});
    readDateOfSample();
}

QVariantMap BatchRenameWindowController::currentState() const
{
    QVariantMap state = m_options->values();
    state.insert("presetName", m_presets.nameOf(m_preset));
    state.insert("folder", folderOfSample());
    return state;
}

void BatchRenameWindowController::setCurrentState(QVariantMap state)
{
    if (state.value("folder") != folderOfSample())
        state.remove("customName");
    fillPresetsPopup(state.value("presetName").toString());
    QVariantMap values = m_preset.value(m_presets.valuesKey()).toMap();
    values.insert(state);
    m_options->setValues(values);
    updateExample();
}

QVariant BatchRenameWindowController::folderOfSample() const
{
    return storedPath::from(m_sample->path().parent_path());
}

// Whoever has to type a name can begin at once.
void BatchRenameWindowController::showEvent(QShowEvent *event)
{
    if (pattern().lacksCustomName())
        m_options->customName().setFocus();
    QDialog::showEvent(event);
}

NamePattern BatchRenameWindowController::pattern() const
{
    QVariantMap values = m_preset.value(m_presets.valuesKey()).toMap();
    values.insert(m_options->values());
    return NamePattern(values);
}

// A preset that is gone gives way to the first.
void BatchRenameWindowController::fillPresetsPopup(const QString &chosen)
{
    m_presetsMenu->clear();
    for (const QVariantMap &preset : m_presets.presets())
        m_presetsMenu->addItem(m_presets.nameOf(preset));
    const int index = std::max(0, m_presetsMenu->findText(chosen));
    m_preset = m_presets.presets().value(index);
    m_presetsMenu->insertSeparator(m_presetsMenu->count());
    m_presetsMenu->addItem(text("Edit Presets..."));
    m_presetsMenu->setCurrentIndex(index);
}

void BatchRenameWindowController::selectFilenamePreset(int index)
{
    if (index < m_presets.presets().size())
        return setCurrentState({{"presetName", m_presetsMenu->itemText(index)}});

    const QVariantMap state = currentState();
    const QVariantMap before = m_preset;
    const QString name = FilenamePresetsWindowController(this).runModal(m_presets.nameOf(before));
    m_presets.load();
    setCurrentState(m_presets.presetWithName(name) == before ? state : QVariantMap{{"presetName", name}});
}

void BatchRenameWindowController::readDateOfSample()
{
    const auto read = [image = m_sample] { return image->exifOrFileDate(); };
    IVDirectoryRoot::sharedRoot().ask(m_sample->path(), this, read, [this](const QDateTime &date) {
        m_date = date;
        updateExample();
    });
}

void BatchRenameWindowController::setFileExtension(const QString &extension)
{
    m_extension = extension;
    updateExample();
}

QString BatchRenameWindowController::exampleStringValue() const
{
    return m_example->text();
}

void BatchRenameWindowController::updateExample()
{
    const NamePattern pattern = this->pattern();
    m_options->setUsesCustomName(pattern.usesCustomName());
    m_confirm->setEnabled(!pattern.lacksCustomName());
    BatchProcessor processor{.name = pattern, .extension = m_extension.toStdString()};
    m_example->setText(QString::fromStdString(processor.nextPath(m_sample->path(), m_date).filename()));
    Q_EMIT changed();
}
