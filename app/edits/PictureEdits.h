#pragma once

#include "PictureLedger.h"
#include "StoredEdits.h"

#include <filesystem>
#include <optional>

// The edits of the picture that stands at a path, as the attributes of its file and the ledger tell them
// together. Other programs write pictures anew, or put others in their place, with or without attributes.
struct PictureEdits {
    std::filesystem::path place = {}; // where a link leads, since attributes belong there
    FileState file = {}; // that was read there
    StoredEdits stored = {}; // what the file holds
    // What holds for the picture: others may have left its edits behind, or those of another picture with it.
    StoredEdits edits = {};
    bool isArriving = false; // so it may still turn out to be another picture, and only the user changes it
    bool isBesideOthers = false; // the "._name" there was written for another picture
    std::optional<PictureLedger::Entry> noted = {}; // when the picture was looked at last
    PictureLedger::Entry entry = {}; // of now

    // None when there is no such file. Throws std::filesystem::filesystem_error where attributes can't be
    // read. The ledger has it once the file holds all that holds for the picture. Whoever knows when the
    // picture was taken, and perhaps its pixels, says so: then it is found again wherever others have put it.
    static std::optional<PictureEdits> read(
        const std::filesystem::path &path, PictureLedger &ledger, const KXImageIO::PictureMark &seen = {});
    // Changes attributes of that very file, and notes it; false when another one is there by now. Throws the
    // same.
    bool write(const std::filesystem::path &path, const std::map<QByteArray, QVariant> &changes,
        PictureLedger &ledger) const;
    // False when others have noted something meanwhile.
    bool note(const std::filesystem::path &path, PictureLedger &ledger) const;
    // Our own next version of the picture, which has these attributes, is about to take its place.
    static void expect(const std::filesystem::path &path, const std::filesystem::path &version,
        const StoredEdits::Attributes &attributes, PictureLedger &ledger);
    // Where others have saved the picture anew whose file is gone, once somebody has found it there. Else
    // empty.
    static std::filesystem::path successorOf(
        const std::filesystem::path &path, const FileState &gone, PictureLedger &ledger);
    // Lets the ledger tell the picture from others, for which a part of the file is read.
    static void mark(const std::filesystem::path &path, PictureLedger &ledger);
    static uint64_t pixelsOf(const std::filesystem::path &file); // see PictureMark
};
