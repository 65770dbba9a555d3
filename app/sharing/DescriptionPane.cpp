#include "DescriptionPane.h"

#include "KXTokenField.h"
#include "settingControls.h"
#include "shownText.h"
#include "text.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPlainTextEdit>

DescriptionPane::DescriptionPane(const WebService &service, qsizetype numberOfImages)
    : m_title(new QLineEdit)
    , m_caption(new QPlainTextEdit)
    , m_tags(new KXTokenField)
    , m_isForAll(new QCheckBox(text("The following is the same for all photos")))
{
    auto *form = new settingControls::Form;
    setLayout(form);
    form->setContentsMargins({});
    m_title->setObjectName("title");
    m_caption->setTabChangesFocus(true);
    m_caption->setFixedHeight(4 * fontMetrics().lineSpacing());
    m_caption->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_tags->tokenForWord = [](const QString &word) { return KXToken{word}; };
    form->addRow(text("Title:"), m_title);
    form->addRow(text("Caption:"), m_caption);
    form->addRow(text("Tags:"), m_tags);
    if (service.has(WebService::ArrangesAlbums)) {
        m_cover = new QCheckBox(text("Cover of the album"));
        connect(m_cover, &QCheckBox::clicked, this,
            [this](bool isOn) { m_coverImage = isOn ? m_image : nullptr; });
        form->addRow(QString(), m_cover);
    }
    m_isForAll->setChecked(true);
    connect(m_isForAll, &QCheckBox::clicked, this, &DescriptionPane::shareOptions);
    form->addRow(QString(), m_isForAll);
    form->setRowVisible(m_isForAll, numberOfImages > 1 && !service.options.empty());
    m_options.emplace(service, *form, [this](const QString &key, const QString &value) {
        (m_isForAll->isChecked() ? m_optionsOfAll : m_optionsOfOne[m_image])[key] = value;
    });
    setEnabled(false);
}

void DescriptionPane::setAccountInfo(const QVariantMap &info)
{
    m_accountInfo = info;
    setImage(m_image);
}

void DescriptionPane::setImage(const ImagePtr &image)
{
    keepTexts();
    m_reading.cancel();
    m_image = image;
    const auto known = m_descriptions.find(image);
    setEnabled(known != m_descriptions.end());
    show(isEnabled() ? known->second : PictureDescription());
    if (!image || isEnabled())
        return;
    m_reading.run([this, image](const std::stop_token &) -> Errand::Sequel {
        return [this, image, description = PictureDescription::of(*image)] {
            m_descriptions[image] = description;
            setImage(image);
        };
    });
}

void DescriptionPane::show(const PictureDescription &description)
{
    m_title->setText(description.title);
    m_caption->setReadOnly(description.caption.size() > longestEditedText); // and stays as it is
    m_caption->setPlainText(m_caption->isReadOnly() ? shownText(description.caption) : description.caption);
    QList<KXToken> tokens;
    for (const QString &tag : description.tags)
        tokens.append({tag});
    m_tags->setTokens(tokens);
    m_options->show(description.completedBy(m_accountInfo, chosenOptions(m_image)).options);
    if (m_cover)
        m_cover->setChecked(m_image && m_image == m_coverImage);
}

void DescriptionPane::keepTexts()
{
    if (!isEnabled())
        return;
    PictureDescription &description = m_descriptions[m_image];
    description.title = m_title->text();
    if (!m_caption->isReadOnly())
        description.caption = m_caption->toPlainText();
    description.tags.clear();
    for (const KXToken &token : m_tags->tokens())
        description.tags.append(token.title);
}

// All get what is shown.
void DescriptionPane::shareOptions()
{
    m_optionsOfAll = chosenOptions(m_image);
    m_optionsOfOne.clear();
}

QVariantMap DescriptionPane::chosenOptions(const ImagePtr &image) const
{
    QVariantMap options = m_optionsOfAll;
    if (const auto own = m_optionsOfOne.find(image); own != m_optionsOfOne.end())
        options.insert(own->second);
    return options;
}

std::vector<UploadTask::Entry> DescriptionPane::entries(const ImageList &images)
{
    keepTexts();
    std::vector<UploadTask::Entry> entries;
    for (const ImagePtr &image : images) {
        entries.push_back(
            {.image = image, .options = chosenOptions(image), .isCover = image == m_coverImage});
        if (const auto known = m_descriptions.find(image); known != m_descriptions.end())
            entries.back().description = known->second;
    }
    return entries;
}
