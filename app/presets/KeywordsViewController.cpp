#include "KeywordsViewController.h"

#include <QListWidget>
#include <QSignalBlocker>
#include <QToolButton>
#include <QVBoxLayout>

#include "icon.h"
#include "text.h"

namespace {

const QString nameKey = "Name";

// The item's text is the keyword's name.
constexpr int keywordRole = Qt::UserRole;

} // namespace

KeywordsViewController::KeywordsViewController()
    : m_list(new QListWidget)
{
    m_list->setSelectionMode(QListWidget::ExtendedSelection);
    m_list->setDragDropMode(QListWidget::InternalMove);
    connect(m_list, &QListWidget::itemChanged, this, &KeywordsViewController::tellValues);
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
    m_list->setCurrentItem(item);
    m_list->editItem(item);
}

void KeywordsViewController::removeKeywords()
{
    qDeleteAll(m_list->selectedItems());
}

void KeywordsViewController::tellValues()
{
    QVariantList keywords;
    for (int row = 0; row < m_list->count(); ++row) {
        QVariantMap keyword = m_list->item(row)->data(keywordRole).toMap();
        keyword.insert(nameKey, m_list->item(row)->text());
        keywords.append(keyword);
    }
    Q_EMIT valuesChanged(keywords);
}
