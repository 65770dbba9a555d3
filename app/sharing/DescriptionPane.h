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
// are.
class DescriptionPane : public QWidget {
public:
    using ImagePtr = std::shared_ptr<IVImage>;

    explicit DescriptionPane(const WebService &service);

    void setAccountInfo(const QVariantMap &info); // has the options that nobody chose here
    void setImage(const ImagePtr &image); // or none
    std::vector<UploadTask::Entry> entries(const ImageList &images);

private:
    void show(const PictureDescription &description);
    void keepTexts();

    QVariantMap m_accountInfo;
    ImagePtr m_image;
    ImagePtr m_coverImage;
    std::map<ImagePtr, PictureDescription> m_descriptions; // of those that were shown

    QLineEdit *const m_title;
    QPlainTextEdit *const m_caption;
    KXTokenField *const m_tags;
    QCheckBox *m_cover = nullptr;
    std::optional<ServiceOptionFields> m_options;
    Errand m_reading;
};
