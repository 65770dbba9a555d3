#include "FileFacts.h"
#include "FileKind.h"
#include "support.h"

#include <algorithm>

#include <QMimeDatabase>
#include <QRegularExpression>

// Three lists name the formats that we read: by endings, by contents, and for the desktop.
TEST(DesktopFile, OffersTheProgramForAllPicturesThatItReads)
{
    const QString file = QString::fromStdString(readFile(VOSK_DESKTOP_FILE));
    const QStringList offered = QRegularExpression("^MimeType=(.*)$", QRegularExpression::MultilineOption)
                                    .match(file)
                                    .captured(1)
                                    .split(';', Qt::SkipEmptyParts);
    const auto isOffered = [&](const QMimeType &type) {
        return std::ranges::any_of(offered, [&](const QString &name) { return type.inherits(name); });
    };
    const QMimeDatabase types;
    for (const std::string_view ending : endingsOfPictures()) {
        // Packages may give an ending a further name, which then counts, or use it for something else.
        for (const QMimeType &type : types.mimeTypesForFileName("a." + QString::fromLatin1(ending)))
            EXPECT_TRUE(isOffered(type) || !type.name().startsWith("image/")) << type.name().toStdString();
    }
    for (const auto &[content, name] : FileFacts::mimeTypesOfContents) {
        const QMimeType type = types.mimeTypeForName(name);
        const std::string ending = type.preferredSuffix().toStdString();
        EXPECT_TRUE(isOffered(type)) << name.toStdString();
        EXPECT_TRUE(std::ranges::binary_search(endingsOfPictures(), ending)) << name.toStdString();
    }
}
