#include "FilenamePresetsViewController.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>

#include "NamePatternField.h"
#include "text.h"
#include "theme.h"

namespace {

using Token = FilenamePresetsController::Token;

QVariantList tokens(const std::vector<Token> &kinds)
{
    QVariantList tokens;
    for (const Token kind : kinds)
        tokens.append(FilenamePresetsController::token(kind));
    return tokens;
}

NamePatternField *newPalette(const QVariantList &parts)
{
    auto *palette = new NamePatternField(NamePatternField::Palette);
    palette->setParts(parts);
    palette->setToolTip(text("Click a part to add it, or drag it to its place"));
    return palette;
}

} // namespace

FilenamePresetsViewController::FilenamePresetsViewController(Names names)
    : m_pattern(new NamePatternField(NamePatternField::Pattern))
    , m_customName(new QLineEdit)
    , m_trimmedWords(new QLineEdit)
    , m_counterStart(new QSpinBox)
    , m_example(new QLabel)
{
    auto *form = new QFormLayout(this);
    form->setContentsMargins({});
    form->setLabelAlignment(Qt::AlignTrailing);
    m_pattern->setMinimumWidth(440);
    m_pattern->setFixedHeight(2 * look::rowHeight + 12);
    form->addRow(text("Name:"), m_pattern);
    addPalettes(form, names);
    addOptions(form);
    m_example->setTextFormat(Qt::PlainText);
    m_example->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    form->addRow(text("Example:"), m_example);

    connect(m_pattern, &NamePatternField::partsChanged, this, [this] { set("tokens", m_pattern->parts()); });
}

void FilenamePresetsViewController::setValues(const QVariant &values)
{
    m_values = values.toMap();
    m_pattern->setParts(m_values.value("tokens").toList());
    m_customName->setText(m_values.value("customName").toString());
    m_trimmedWords->setText(m_values.value("nameTrimTokens").toStringList().join(", "));
    const QSignalBlocker quiet(m_counterStart);
    m_counterStart->setValue(m_values.value("counterStartingAt").toInt());
    for (const auto &[key, choice] : m_choices) {
        const int index = m_values.value(key).toInt();
        choice->setCurrentIndex(index < choice->count() ? index : 0);
    }
    showExample();
}

void FilenamePresetsViewController::addPalettes(QFormLayout *form, Names names)
{
    QVariantList parts =
        tokens({Token::Name, Token::CustomName, Token::Separator, Token::Counter, Token::Extension});
    if (names == OfFolders)
        parts += tokens({Token::Slash});
    parts.append(text("Text"));
    const std::pair<QString, QVariantList> groups[] = {
        {text("Parts:"), parts},
        {text("Image taken:"),
            tokens({Token::ImageDate, Token::ImageTime, Token::ImageYear, Token::ImageMonth, Token::ImageDay,
                Token::ImageHour, Token::ImageMinute, Token::ImageSecond})},
        {text("Now:"),
            tokens({Token::CurrentDate, Token::CurrentYear, Token::CurrentMonth, Token::CurrentDay,
                Token::CurrentHour, Token::CurrentMinute, Token::CurrentSecond})},
    };
    for (const auto &[title, choices] : groups) {
        NamePatternField *tokenPalette = newPalette(choices);
        connect(tokenPalette, &QListWidget::itemClicked, this, [this, tokenPalette](QListWidgetItem *item) {
            m_pattern->insertPart(tokenPalette->parts().at(tokenPalette->row(item)));
        });
        form->addRow(title, tokenPalette);
    }
}

void FilenamePresetsViewController::addOptions(QFormLayout *form)
{
    connect(m_customName, &QLineEdit::textEdited, this,
        [this](const QString &name) { set("customName", name.isEmpty() ? QVariant() : name); });
    form->addRow(text("Custom name:"), m_customName);

    m_trimmedWords->setPlaceholderText(text("Words, with commas between them"));
    connect(m_trimmedWords, &QLineEdit::textEdited, this, [this](const QString &words) {
        QVariantList tokens;
        for (const QString &word : words.split(',')) {
            if (!word.trimmed().isEmpty())
                tokens.append(word.trimmed());
        }
        set("nameTrimTokens", tokens);
    });
    form->addRow(text("Leave out of names:"), m_trimmedWords);

    m_counterStart->setRange(0, 999'999);
    connect(m_counterStart, &QSpinBox::valueChanged, this,
        [this](int start) { set("counterStartingAt", qint64(start)); });
    auto *counter = new QHBoxLayout;
    counter->addWidget(m_counterStart);
    counter->addWidget(new QLabel(text("Digits:")));
    counter->addWidget(choice("numberOfDigits", {text("As Needed"), "1", "2", "3", "4", "5", "6"}));
    counter->addStretch();
    form->addRow(text("Counter starts at:"), counter);

    form->addRow(text("Date format:"),
        choice("dateFormatType",
            {text("Year Month Day"), text("Short Year Month Day"), text("Month Day Year"),
                text("Month Day Short Year"), text("Month Day")}));
    form->addRow(text("Separator:"), choice("separator", {"-", "_", text("Space"), text("None")}));
}

// The stored value is the number of the choice.
QComboBox *FilenamePresetsViewController::choice(const QString &key, const QStringList &titles)
{
    auto *box = new QComboBox;
    box->addItems(titles);
    connect(box, &QComboBox::activated, this, [this, key](int index) { set(key, qint64(index)); });
    m_choices.emplace_back(key, box);
    return box;
}

void FilenamePresetsViewController::set(const QString &key, const QVariant &value)
{
    if (value.isValid())
        m_values.insert(key, value);
    else
        m_values.remove(key);
    showExample();
    Q_EMIT valuesChanged(m_values);
}

void FilenamePresetsViewController::showExample()
{
    RenameScannerHandler handler = FilenamePresetsController::handlerForPreset(m_values);
    handler.name = "FileName";
    handler.extension = "EXT";
    handler.date = handler.currentDate = QDateTime::currentDateTime();
    m_example->setText(handler.stringWithFormat(FilenamePresetsController::formatForPreset(m_values)));
}
