#include "ThumbnailViewOptionsWindowController.h"

#include "BrowserPrefs.h"
#include "ListColumns.h"
#include "settingControls.h"
#include "text.h"
#include "theme.h"

#include <QGridLayout>
#include <QShortcut>
#include <QTabWidget>

using namespace settingControls;

namespace {

// On while the setting is off.
QCheckBox *showBox(const QString &title, Setting<bool> &hides)
{
    auto *box = new QCheckBox(title);
    follow(box, hides, [box, &hides] { box->setChecked(!hides()); });
    QObject::connect(box, &QCheckBox::clicked, box, [&hides](bool isOn) { hides.set(!isOn); });
    return box;
}

// A new column comes last.
void showColumn(const QString &identifier, bool isShown)
{
    QStringList columns = ListColumn::shown();
    columns.removeAll(identifier);
    if (isShown)
        columns.append(identifier);
    BrowserPrefs::sharedPrefs().listviewColumns.set(columns);
}

QCheckBox *columnBox(const ListColumn &column)
{
    const QString identifier = column.identifier;
    auto *box = new QCheckBox(text(column.title));
    follow(box, BrowserPrefs::sharedPrefs().listviewColumns,
        [=] { box->setChecked(ListColumn::shown().contains(identifier)); });
    QObject::connect(box, &QCheckBox::clicked, box, [=](bool isOn) { showColumn(identifier, isOn); });
    return box;
}

} // namespace

ThumbnailViewOptionsWindowController::ThumbnailViewOptionsWindowController(QWidget *parent)
    : QDialog(parent)
    , m_tabView(new QTabWidget)
{
    setWindowTitle(text("View Options"));
    m_tabView->addTab(iconOptions(), text("Icons"));
    m_tabView->addTab(listOptions(), text("List"));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_tabView);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    new QShortcut(Qt::CTRL | Qt::Key_W, this, [this] { close(); });
}

void ThumbnailViewOptionsWindowController::selectView(View view)
{
    m_tabView->setCurrentIndex(view);
}

QWidget *ThumbnailViewOptionsWindowController::iconOptions()
{
    BrowserPrefs &prefs = BrowserPrefs::sharedPrefs();
    auto *page = new QWidget;
    auto *form = new Form;
    form->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    form->addGroup(text("Below a picture:"),
        {showBox(text("Name"), prefs.hideThumbnailNames), checkBox(text("Date"), prefs.showThumbnailDate),
            showBox(text("Keywords"), prefs.hideThumbnailKeywords),
            showBox(text("Color Tags"), prefs.hideThumbnailTags)});
    form->addGroup(text("On the picture:"), {checkBox(text("Rating and flag"), prefs.showingMetadata)});
    form->addGroup(
        text("Shape:"), {choice({text("Square"), "4:3", "3:4", "3:2", "2:3", "16:10"}, prefs.gridType)});
    page->setLayout(form);
    return page;
}

QWidget *ThumbnailViewOptionsWindowController::listOptions()
{
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    grid->setContentsMargins(look::margin, look::margin, look::margin, look::margin);
    grid->setHorizontalSpacing(2 * look::margin);
    const auto columns = ListColumn::all();
    const int rows = int(columns.size() + 1) / 2;
    for (int i = 0; i < int(columns.size()); ++i)
        grid->addWidget(columnBox(columns[size_t(i)]), i % rows, i / rows);
    return page;
}
