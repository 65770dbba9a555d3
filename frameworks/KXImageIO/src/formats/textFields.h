#pragma once

#include "ByteCursor.h"

#include <string>

namespace KXImageIO {

// The fields of headers that are written as text: white space parts them, "#" starts a comment.

void skipSpace(ByteCursor &text);
// Throws when no number follows, or one beyond the range of int.
int readNumber(ByteCursor &text);
std::string readWord(ByteCursor &text);
// Without its line feed.
std::string readLine(ByteCursor &text);

} // namespace KXImageIO
