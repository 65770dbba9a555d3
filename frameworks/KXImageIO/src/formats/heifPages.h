#pragma once

// What the decoder of HEIF draws as pages. A block of bytes is a page of one row, and empty where there is
// none.

namespace KXImageIO::heifPages {

enum OfFile { Exif, XMP, FirstPicture };

// Of each picture, one after the other. Its profile is an ICC profile or, in four bytes, the numbers of its
// primaries and its transfer function.
enum OfPicture { Profile, SmallCopy, Whole, Count };

inline int pageOf(int picture, OfPicture kind)
{
    return FirstPicture + picture * Count + kind;
}

} // namespace KXImageIO::heifPages
