#include "NamingOptions.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QSignalBlocker>
#include <QSpinBox>

#include "nameControls.h"
#include "text.h"

NamingOptions::NamingOptions(QFormLayout *form)
    : QObject(form)
    , m_customName(new QLineEdit)
    , m_trimmedWords(new QLineEdit)
    , m_counterStart(new QSpinBox)
{
    connect(m_customName, &QLineEdit::textEdited, this,
        [this](const QString &name) { Q_EMIT changed("customName", name.isEmpty() ? QVariant() : name); });
    form->addRow(text("Custom name:"), m_customName);
    m_customNameTitle = form->labelForField(m_customName);

    m_trimmedWords->setPlaceholderText(text("Words, with commas between them"));
    connect(m_trimmedWords, &QLineEdit::textEdited, this,
        [this] { Q_EMIT changed("nameTrimTokens", trimmedWords()); });
    form->addRow(text("Leave out of names:"), m_trimmedWords);

    m_counterStart->setRange(0, 999'999);
    connect(m_counterStart, &QSpinBox::valueChanged, this,
        [this](int start) { Q_EMIT changed("counterStartingAt", qint64(start)); });
    nameControls(*m_counterStart, text("Counter starts at:"));
    QComboBox *digits = choice("numberOfDigits", {text("As Needed"), "1", "2", "3", "4", "5", "6"});
    nameControls(*digits, text("Digits:"));
    auto *counter = new QHBoxLayout;
    counter->addWidget(m_counterStart);
    counter->addWidget(new QLabel(text("Digits:")));
    counter->addWidget(digits);
    counter->addStretch();
    form->addRow(text("Counter starts at:"), counter);

    form->addRow(text("Date format:"),
        choice("dateFormatType",
            {text("Year Month Day"), text("Short Year Month Day"), text("Month Day Year"),
                text("Month Day Short Year"), text("Month Day"), text("Day Month")}));
    form->addRow(text("Separator:"), choice("separator", {"-", "_", text("Space"), text("None")}));
}

// The stored value is the number of the choice.
QComboBox *NamingOptions::choice(const QString &key, const QStringList &titles)
{
    auto *box = new QComboBox;
    box->addItems(titles);
    connect(box, &QComboBox::activated, this, [this, key](int index) { Q_EMIT changed(key, qint64(index)); });
    m_choices.emplace_back(key, box);
    return box;
}

void NamingOptions::setValues(const QVariantMap &values)
{
    m_customName->setText(values.value("customName").toString());
    m_trimmedWords->setText(values.value("nameTrimTokens").toStringList().join(", "));
    const QSignalBlocker quiet(m_counterStart);
    m_counterStart->setValue(values.value("counterStartingAt").toInt());
    for (const auto &[key, choice] : m_choices) {
        const int index = values.value(key).toInt();
        choice->setCurrentIndex(index >= 0 && index < choice->count() ? index : 0);
    }
}

void NamingOptions::setUsesCustomName(bool uses)
{
    m_customName->setEnabled(uses);
    m_customName->setPlaceholderText(uses ? text("A name for all of them") : QString());
    m_customNameTitle->setEnabled(uses);
}

QVariantMap NamingOptions::values() const
{
    QVariantMap values{{"customName", m_customName->text()}, {"nameTrimTokens", trimmedWords()},
        {"counterStartingAt", qint64(m_counterStart->value())}};
    for (const auto &[key, choice] : m_choices)
        values.insert(key, qint64(choice->currentIndex()));
    return values;
}

QVariantList NamingOptions::trimmedWords() const
{
    QVariantList words;
    for (const QString &word : m_trimmedWords->text().split(',')) {
        if (!word.trimmed().isEmpty())
            words.append(word.trimmed());
    }
    return words;
}
