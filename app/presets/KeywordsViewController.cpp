#include "KeywordsViewController.h"

#include <QListWidget>
#include <QShortcut>
#include <QSignalBlocker>
#include <QToolButton>
#include <QVBoxLayout>

#include "NamesView.h"
#include "icon.h"
#include "text.h"

namespace {

const QString nameKey = "Name";

constexpr int keywordRole = Qt::UserRole;

} // namespace

KeywordsViewController::KeywordsViewController()
    : m_list(new NamesView<QListWidget>)
{
    m_list->setAccessibleName(text("Keywords"));
    m_list->setSelectionMode(QListWidget::ExtendedSelection);
    m_list->setDragDropMode(QListWidget::InternalMove);
    connect(m_list, &QListWidget::itemChanged, this, &KeywordsViewController::keepName);
    for (const auto signal : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        connect(m_list->model(), signal, this, &KeywordsViewController::tellValues);
    connect(m_list->model(), &QAbstractItemModel::rowsMoved, this, &KeywordsViewController::tellValues);

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_list);
    auto *buttons = new QHBoxLayout;
    buttons->setSpacing(2);
    const auto addButton = [&](const QString &iconName, const QString &toolTip, auto clicked) {
        auto *button = new QToolButton;
        button->setIcon(icon(iconName));
        button->setToolTip(toolTip);
        connect(button, &QToolButton::clicked, this, clicked);
        buttons->addWidget(button);
    };
    addButton("plus", text("New Keyword"), &KeywordsViewController::addKeyword);
    addButton("minus", text("Delete Keywords"), &KeywordsViewController::removeKeywords);
    buttons->addStretch();
    column->addLayout(buttons);
    new QShortcut(
        QKeySequence::Delete, m_list, this, &KeywordsViewController::removeKeywords, Qt::WidgetShortcut);
}

void KeywordsViewController::setValues(const QVariant &values)
{
    const QSignalBlocker quiet(this);
    m_list->clear();
    for (const QVariant &keyword : values.toList()) {
        if (keyword.toMap().value(nameKey).typeId() == QMetaType::QString)
            add(keyword.toMap());
    }
}

QListWidgetItem *KeywordsViewController::add(const QVariantMap &keyword)
{
    auto *item = new QListWidgetItem(keyword.value(nameKey).toString());
    item->setData(keywordRole, keyword);
    // Keywords are dropped between others, never onto one.
    item->setFlags((item->flags() | Qt::ItemIsEditable) & ~Qt::ItemIsDropEnabled);
    m_list->addItem(item);
    return item;
}

void KeywordsViewController::addKeyword()
{
    QStringList names;
    for (int row = 0; row < m_list->count(); ++row)
        names.append(m_list->item(row)->text());
    QListWidgetItem *item = add({{nameKey, PresetsController::newName(names)}});
    m_list->setCurrentItem(item, QItemSelectionModel::ClearAndSelect);
    m_list->editItem(item);
}

void KeywordsViewController::removeKeywords()
{
    qDeleteAll(m_list->selectedItems());
}

// No menu offers a keyword without a name, so an empty one brings the old one back.
void KeywordsViewController::keepName(QListWidgetItem *item)
{
    QVariantMap keyword = item->data(keywordRole).toMap();
    if (item->text().trimmed().isEmpty())
        return item->setText(keyword.value(nameKey).toString());
    keyword.insert(nameKey, item->text());
    item->setData(keywordRole, keyword);
    tellValues();
}

void KeywordsViewController::tellValues()
{
    QVariantList keywords;
    for (int row = 0; row < m_list->count(); ++row)
        keywords.append(m_list->item(row)->data(keywordRole));
    Q_EMIT valuesChanged(keywords);
}
