#include "textFields.h"

#include <stdexcept>

namespace KXImageIO {

void skipSpace(ByteCursor &text)
{
    while (text.peek() >= 0 && (text.peek() <= ' ' || text.peek() == '#')) {
        if (text.takeByte() == '#') {
            while (text.takeByte() != '\n') { }
        }
    }
}

std::string readWord(ByteCursor &text)
{
    skipSpace(text);
    std::string word;
    while (text.peek() > ' ')
        word += char(text.takeByte());
    return word;
}

int readNumber(ByteCursor &text)
{
    skipSpace(text);
    if (text.left() == 0)
        throw EndOfData();
    int64_t number = 0;
    if (text.peek() < '0' || text.peek() > '9')
        throw std::runtime_error("Parsing error");
    while (text.peek() >= '0' && text.peek() <= '9') {
        number = number * 10 + text.takeByte() - '0';
        if (number > INT32_MAX)
            throw std::runtime_error("Parsing error");
    }
    return int(number);
}

std::string readLine(ByteCursor &text)
{
    std::string line;
    for (char c; (c = char(text.takeByte())) != '\n';)
        line += c;
    return line;
}

} // namespace KXImageIO
