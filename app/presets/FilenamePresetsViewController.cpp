#include "FilenamePresetsViewController.h"

#include <QFormLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "FileNameValidator.h"
#include "NamePatternField.h"
#include "NamingOptions.h"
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
    : m_names(names)
    , m_pattern(new NamePatternField(NamePatternField::Pattern))
    , m_example(new QLabel)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    auto *form = new QFormLayout;
    column->addLayout(form);
    column->addStretch();
    form->setLabelAlignment(Qt::AlignTrailing);
    m_pattern->setMinimumWidth(440);
    m_pattern->setFixedHeight(2 * look::rowHeight + 12);
    form->addRow(text("Name:"), m_pattern);
    addPalettes(form);
    m_options = new NamingOptions(form);
    if (names == OfFiles)
        new FileNameValidator(m_options->customName());
    m_example->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    form->addRow(text("Example:"), m_example);

    connect(m_pattern, &NamePatternField::partsChanged, this, [this] { set("tokens", m_pattern->parts()); });
    connect(m_options, &NamingOptions::changed, this, &FilenamePresetsViewController::set);
}

void FilenamePresetsViewController::setValues(const QVariant &values)
{
    m_values = values.toMap();
    m_pattern->setParts(m_values.value("tokens").toList());
    m_options->setValues(m_values);
    showExample();
}

void FilenamePresetsViewController::addPalettes(QFormLayout *form)
{
    QVariantList parts =
        tokens({Token::Name, Token::CustomName, Token::Separator, Token::Counter, Token::Extension});
    if (m_names == OfFolders)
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
    QString name = handler.stringWithFormat(FilenamePresetsController::formatForPreset(m_values));
    m_example->setText(m_names == OfFiles ? name.replace('/', ':') : name);
}
