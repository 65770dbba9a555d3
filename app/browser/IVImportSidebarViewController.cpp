#include "IVImportSidebarViewController.h"

#include "FileNameValidator.h"
#include "FilenamePresetsWindowController.h"
#include "IVBlockView.h"
#include "IVSidebarView.h"
#include "text.h"

#include <QFormLayout>
#include <QVBoxLayout>

namespace {

IVBlockView *presetBlock(const QString &title, const QString &label, PresetPopUp *popUp)
{
    auto *content = new QWidget;
    auto *form = new QFormLayout(content);
    form->setRowWrapPolicy(QFormLayout::WrapAllRows);
    form->addRow(label, popUp);
    form->addRow(&popUp->customName());
    auto *block = new IVBlockView(content);
    block->setTitle(title);
    block->setCanCollapse(false);
    return block;
}

} // namespace

PresetPopUp::PresetPopUp(std::unique_ptr<PresetsController> presets, EditPresets editPresets)
    : m_presets(std::move(presets))
    , m_editPresets(std::move(editPresets))
    , m_customName(new QLineEdit)
{
    m_customName->setPlaceholderText(text("Custom Name"));
    m_customName->hide();
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    connect(this, &QComboBox::activated, this, &PresetPopUp::choose);
}

void PresetPopUp::selectByName(const QString &name)
{
    m_presets->load();
    clear();
    addItem(text("None"), QString());
    for (const QVariantMap &preset : m_presets->presets())
        addItem(text(m_presets->nameOf(preset)), m_presets->nameOf(preset));
    insertSeparator(count());
    addItem(text("Edit Presets..."));
    setCurrentIndex(std::max(0, findData(name)));
    m_selected = currentData().toString();
    m_customName->setText(values().value("customName").toString());
    m_customName->setVisible(!m_selected.isEmpty() && NamePattern(values()).usesCustomName());
}

void PresetPopUp::choose(int index)
{
    selectByName(index == count() - 1 ? m_editPresets(m_selected) : itemData(index).toString());
    Q_EMIT chosen();
}

QVariantMap PresetPopUp::values() const
{
    return m_presets->presetWithName(m_selected).value(m_presets->valuesKey()).toMap();
}

std::optional<NamePattern> PresetPopUp::pattern() const
{
    if (m_selected.isEmpty())
        return std::nullopt;
    QVariantMap values = this->values();
    values["customName"] = m_customName->text();
    return NamePattern(values);
}

IVImportSidebarViewController::IVImportSidebarViewController(QWidget *parent)
    : QWidget(parent)
    , m_renamePresets(new PresetPopUp(std::make_unique<FilenamePresetsController>(),
          [this](
              const QString &chosen) { return FilenamePresetsWindowController(window()).runModal(chosen); }))
    , m_folderPresets(new PresetPopUp(std::make_unique<FolderPresetsController>(),
          [this](const QString &chosen) { return FolderPresetsWindowController(window()).runModal(chosen); }))
{
    new FileNameValidator(m_renamePresets->customName()); // a folder's name may lead to one in another
    auto *blocks = new IVSidebarView;
    blocks->addBlockView(presetBlock(text("Main"), text("Rename files:"), m_renamePresets));
    blocks->addBlockView(presetBlock(text("Subfolder"), text("Sort into:"), m_folderPresets));
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(blocks);
}
