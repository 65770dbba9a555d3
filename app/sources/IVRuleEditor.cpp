/*
 * Builds a grid of controls from a map of options and writes each change back into that map at
 * once, so options() is current at any time. Pop-ups, fields and stars report through set(), which
 * stores the value and ticks the check box of the criterion that the key belongs to. The controls
 * get their values before their signals are connected, so building the editor doesn't count as use
 * of a control. The scope row comes last and also asks whether the chosen folder exists.
 */
#include "IVRuleEditor.h"

#include "IVDirectoryRoot.h"
#include "KXColorMenuView.h"
#include "RateView.h"
#include "isInside.h"
#include "nameControls.h"
#include "smartFolderOptions.h"
#include "systemFolder.h"
#include "text.h"
#include "theme.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

IVRuleEditor::IVRuleEditor(QVariantMap options, QWidget *parent)
    : QWidget(parent)
    , m_options(std::move(options))
    , m_grid(new QGridLayout(this))
    , m_reason(new QLabel)
{
    m_grid->setContentsMargins({});
    // Column 2 takes the spare width, so the value fields grow while the check boxes and pop-ups
    // keep theirs.
    m_grid->setColumnStretch(2, 1);
    // In a new smart folder each criterion narrows the search.
    if (!m_options.contains("masterOp") && smartFolderOptions::queryOf(m_options).isEmpty())
        m_options["masterOp"] = 1;
    m_grid->addWidget(new QLabel(text("Match")), 0, 0);
    m_grid->addWidget(popUp("masterOp", m_options.value("masterOp"),
                          {{"Any of These", 0}, {"All of These", 1}, {"None of These", 2}}),
        0, 1);

    const QList<Choice> words{{"has any of", 0}, {"has all of", 1}};
    // Without a stored operator the file name is compared by "contains" (3), not by the first
    // choice, which popUp() would otherwise show.
    const int nameOp = m_options.value("filenameOp", 3).toInt();
    addRule("Flagged", "flagged",
        popUp("flaggedValue", smartFolderOptions::wantsFlagged(m_options), {{"Yes", true}, {"No", false}}),
        nullptr);
    addRule("Rating", "rating",
        popUp("ratingOp", m_options.value("ratingOp"),
            {{"is", "="}, {"is not", "!="}, {"is at least", ">="}, {"is at most", "<="},
                {"is more than", ">"}, {"is less than", "<"}}),
        stars());
    // The pop-up knows only 1 and 0, so any other number is shown as 1: a stored 2 reads "is", as
    // does a missing value.
    addRule("Color Label:", "label",
        popUp("labelOp", int(m_options.value("labelOp", 1).toInt() != 0), {{"is", 1}, {"not is", 0}}),
        swatches());
    addRule("Keywords", "keywords", popUp("keywordsOp", m_options.value("keywordsOp"), words),
        field("keywords", text("Separated by commas")));
    addRule("Color Tags", "tags", popUp("tagsOp", m_options.value("tagsOp"), words),
        field("tags", text("Separated by commas")));
    addRule("File Name", "filename",
        popUp("filenameOp", nameOp,
            {{"is", 1}, {"is not", 0}, {"contains", 3}, {"begins with", 4}, {"ends with", 5}}),
        field("filename", {}));
    addScope();
}

// Switches are found by prefix: "filenameOp" begins with "filename" and ticks File Name, while
// "masterOp", "scopeOp" and "folders" match no switch and are just stored. Ticking a box that was
// off stores its "…Enabled" key through the box's own signal. A new criterion's name must not
// begin another's keys, or both would be turned on.
void IVRuleEditor::set(const QString &key, const QVariant &value)
{
    m_options[key] = value;
    for (const auto &[name, box] : m_switches.asKeyValueRange()) {
        if (key.startsWith(name))
            box->setChecked(true);
    }
}

// A value that is none of the choices acts like the first.
QComboBox *IVRuleEditor::popUp(const QString &key, const QVariant &present, const QList<Choice> &choices)
{
    // Values are compared as text, so a stored "1" finds the choice 1. Without a match the box
    // stays at its first item, and the stored value remains in the map until the user picks
    // another.
    auto *box = new QComboBox;
    box->setObjectName(key);
    for (const Choice &choice : choices) {
        box->addItem(text(choice.title), choice.value);
        if (choice.value.toString() == present.toString())
            box->setCurrentIndex(box->count() - 1);
    }
    connect(box, &QComboBox::currentIndexChanged, this, [=, this] { set(key, box->currentData()); });
    return box;
}

QWidget *IVRuleEditor::field(const QString &key, const QString &hint)
{
    auto *field = new QLineEdit(m_options.value(key).toString());
    field->setObjectName(key);
    field->setPlaceholderText(hint);
    // Stores every keystroke. Emptying the field stores an empty text and leaves the criterion on.
    connect(field, &QLineEdit::textChanged, this, [=, this](const QString &typed) { set(key, typed); });
    return field;
}

QWidget *IVRuleEditor::stars()
{
    auto *stars = new RateView;
    stars->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    stars->setRating(m_options.value("rating").toInt());
    connect(stars, &RateView::rated, this, [=, this](int rating) {
        stars->setRating(rating);
        set("rating", rating);
    });
    return stars;
}

// Goes past set(), because a click here can also turn the criterion off. With labels {2}, choosing
// 4 gives {2, 4}; choosing 2 again leaves {4}; choosing 4 then leaves none and unticks the box. A
// label of 0 or less clears them all. m_switches["label"] is filled by addRule() only after this
// method has returned, so it may be used in the handler but not while building.
QWidget *IVRuleEditor::swatches()
{
    auto *swatches = new KXColorMenuView;
    swatches->setContentsMargins(0, 2, 0, 0);
    const auto show = [=, this] {
        QList<KXColorTag> tags;
        for (const int label : smartFolderOptions::labels(m_options))
            tags << KXColorTag{KXFinderLabel::localizedNameForLabel(label), label};
        swatches->setColorTags(tags);
    };
    connect(swatches, &KXColorMenuView::chosen, this, [=, this](int label) {
        QList<int> labels = label > 0 ? smartFolderOptions::labels(m_options) : QList<int>();
        if (label > 0 && !labels.removeAll(label))
            labels << label;
        smartFolderOptions::setLabels(m_options, labels);
        m_switches["label"]->setChecked(!labels.isEmpty());
        // Reads the labels back from the options, so it has to follow setLabels().
        show();
    });
    show();
    return swatches;
}

// The name must be what the keys of both controls begin with, since set() finds the switch by it.
// The value may be null, as for Flagged, which needs only its pop-up.
void IVRuleEditor::addRule(const char *title, const QString &name, QWidget *comparison, QWidget *value)
{
    const QString key = name + "Enabled";
    auto *box = m_switches[name] = new QCheckBox(text(title));
    box->setObjectName(key);
    box->setChecked(smartFolderOptions::isOn(m_options.value(key)));
    // Writes the map directly. Through set(), the key "ratingEnabled" would match the prefix
    // "rating" and tick the box again, so it could never be turned off.
    connect(box, &QCheckBox::toggled, this, [=, this](bool isOn) { m_options[key] = isOn; });

    for (QWidget *control : {comparison, value}) {
        if (control)
            nameControls(*control, text(title));
    }
    const int row = m_grid->rowCount();
    // The swatches have a line for a colour's name below them.
    const int height = comparison->sizeHint().height();
    // A value taller than one line puts the box and the pop-up at the top of the row, beside its
    // first line. The box gets the pop-up's height so that their texts stay level there.
    const bool isHigh = value && value->sizeHint().height() > height + look::spacing;
    const Qt::Alignment alignment = isHigh ? Qt::AlignTop : Qt::Alignment();
    box->setMinimumHeight(height);
    m_grid->addWidget(box, row, 0, alignment);
    m_grid->addWidget(comparison, row, 1, alignment);
    // Spans columns 2 and 3, as only the scope row needs the last one, for its button.
    if (value)
        m_grid->addWidget(value, row, 2, 1, 2);
}

void IVRuleEditor::addScope()
{
    QComboBox *scope = popUp("scopeOp", m_options.value("scopeOp"),
        {{"This Computer", 0}, {"Network", 1}, {"All Indexed", 2},
            {"Folder", smartFolderOptions::folderScope}});
    // Shows the first stored folder only. The list stays as it was until the text changes, and
    // then becomes that one path.
    auto *folder = new QLineEdit(m_options.value("folders").toStringList().value(0));
    folder->setAccessibleName(text("Folder"));
    auto *choose = new QPushButton(text("Choose…"));
    connect(folder, &QLineEdit::textChanged, this,
        [this](const QString &path) { set("folders", QVariantList{path}); });
    connect(choose, &QPushButton::clicked, this, [this, folder] {
        const QString shown = smartFolderOptions::expandedPath(folder->text());
        auto *panel = new QFileDialog(window(), {},
            shown.isEmpty() ? QString::fromStdString(systemFolder(QStandardPaths::PicturesLocation)) : shown);
        panel->setAttribute(Qt::WA_DeleteOnClose);
        panel->setFileMode(QFileDialog::Directory);
        panel->setOption(QFileDialog::ShowDirsOnly);
        connect(panel, &QFileDialog::fileSelected, folder, [folder](const QString &path) {
            const QString home = QDir::homePath();
            // A folder below home is written with a tilde: with the home "/home/me",
            // "/home/me/Pictures" becomes "~/Pictures". expandedPath() is applied before the text
            // is used as a path. Setting the text also stores it and starts the check, as typing
            // does.
            folder->setText(
                isInside(path.toStdString(), home.toStdString()) ? '~' + path.mid(home.size()) : path);
        });
        panel->open();
    });
    // Runs at each change of scope or path. The previous question is stopped and the message
    // hidden first, so that a late answer about the old path isn't shown for the new one.
    const auto update = [=, this] {
        const bool isAsked = scope->currentData() == smartFolderOptions::folderScope;
        folder->setEnabled(isAsked);
        choose->setEnabled(isAsked);
        m_question.request_stop();
        m_reason->hide();
        if (isAsked)
            checkFolder(smartFolderOptions::expandedPath(folder->text()).toStdString());
    };
    connect(scope, &QComboBox::currentIndexChanged, this, update);
    connect(folder, &QLineEdit::textChanged, this, update);

    const int row = m_grid->rowCount();
    m_grid->addWidget(new QLabel(text("Search In")), row, 0);
    m_grid->addWidget(scope, row, 1);
    m_grid->addWidget(folder, row, 2);
    m_grid->addWidget(choose, row, 3);
    m_reason->setFont(smallFont());
    QSizePolicy policy = m_reason->sizePolicy();
    policy.setRetainSizeWhenHidden(true); // or the panel would jump while a path is typed
    m_reason->setSizePolicy(policy);
    m_grid->addWidget(m_reason, row + 1, 2, 1, 2);
    // Calls the lambda above, not QWidget::update(). The controls were filled before it was
    // connected, so the first state has to be set here.
    update();
}

// Says why nothing is found.
void IVRuleEditor::checkFolder(const std::filesystem::path &folder)
{
    // The text is chosen before the answer is known, which then only shows or hides it. An empty
    // or relative path is refused at once without asking the disk.
    m_reason->setText(folder.empty() ? text("Nothing is found until you choose a folder.")
                                     : text("There is no such folder, so nothing is found."));
    if (!folder.is_absolute())
        return m_reason->show();
    // Holds its own copy of the path, as it can outlast this call. With the error code, a folder
    // that can't be examined counts as absent instead of throwing.
    const auto isThere = [folder] {
        std::error_code error;
        return std::filesystem::is_directory(folder, error);
    };
    m_question = IVDirectoryRoot::sharedRoot().ask(
        folder, this, isThere, [this](bool isThere) { m_reason->setVisible(!isThere); });
}
