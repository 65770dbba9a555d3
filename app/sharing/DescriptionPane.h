#pragma once

#include "Errand.h"
#include "ServiceOptionFields.h"
#include "UploadTask.h"

#include <map>
#include <optional>

#include <QWidget>

class KXTokenField;
class QCheckBox;
class QLineEdit;
class QPlainTextEdit;

// Lets the user change what a service is told about each picture, one at a time. The pictures stay as they
// are. Options hold for all of them until the user says otherwise: they decide who sees the pictures.
class DescriptionPane : public QWidget {
public:
    using ImagePtr = std::shared_ptr<IVImage>;

    DescriptionPane(const WebService &service, qsizetype numberOfImages);

    void setAccountInfo(const QVariantMap &info); // has the options that nobody chose here
    void setImage(const ImagePtr &image); // or none
    std::vector<UploadTask::Entry> entries(const ImageList &images);

private:
    void show(const PictureDescription &description);
    void keepTexts();
    void shareOptions();
    QVariantMap chosenOptions(const ImagePtr &image) const;

    QVariantMap m_accountInfo;
    ImagePtr m_image;
    ImagePtr m_coverImage;
    std::map<ImagePtr, PictureDescription> m_descriptions; // of those that were shown
    QVariantMap m_optionsOfAll; // what the user has chosen here
    std::map<ImagePtr, QVariantMap> m_optionsOfOne;

    QLineEdit *const m_title;
    QPlainTextEdit *const m_caption;
    KXTokenField *const m_tags;
    QCheckBox *const m_isForAll;
    QCheckBox *m_cover = nullptr;
    std::optional<ServiceOptionFields> m_options;
    Errand m_reading;
};
