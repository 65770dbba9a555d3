#pragma once

#include <memory>
#include <vector>

#include <QString>
#include <QVariant>

class IVImage;

// One line of the metadata panel.
struct TagItem {
    // How the value is shown and changed.
    enum Kind {
        Fact, // a text that stays
        Text,
        Date, // a QDateTime as the clock on the wall showed it, invalid for none
        DateAndTime,
        Rating,
        FileName,
        Keywords, // a QStringList
        Tags, // a QList<KXColorTag>
    };

    QString title;
    Kind kind = Fact;
    QString key = {}; // of a value in the metadata
    QVariant value = {};
    bool isEditable = false;
    QString zone = {}; // of an IPTC time, "-0800"; empty when it has none
    // The images have different values. Then this one is empty, or the keywords or tags that all of them
    // have.
    bool isVarious = false;
    // Nobody has read the value yet. Texts take what is typed, which adds to theirs.
    bool isLate = false;
};

// "DateCreated" and "TimeCreated", "ReleaseDate" and "ReleaseTime": the time stands under a key of its own.
QString timeKeyOf(const QString &dateKey);

// A titled group of lines.
struct TagBlock {
    QString title;
    std::vector<TagItem> items;
};

// Everything that a picture says of itself. May read the file, so call it on a worker. Without an image, the
// lines that every image has.
std::vector<TagBlock> tagBlocks(const IVImage *image);

// Takes in what another image says.
void join(std::vector<TagBlock> &blocks, std::vector<TagBlock> others);

// Texts that are too long to be laid out while somebody types lose their end, and can't be changed.
void shortenTexts(std::vector<TagBlock> &blocks);

// Drops lines that say nothing and take nothing, which bury the others. Without an image, fields stay. So do
// the main facts, or all that stands below them would move from image to image.
void dropIdleLines(std::vector<TagBlock> &blocks, bool hasImage);
