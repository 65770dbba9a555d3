#pragma once

#include <array>
#include <string>
#include <utility>
#include <vector>

#include <sys/types.h>

namespace KXImageIO {

// Two ends of one connection.
std::array<int, 2> socketPair();

// Where a part of the program stands that it starts or loads: a decoder, or the library for playing movies.
std::string pathOfPart(const std::string &name);

// Runs one of the library's own decoders, and answers its process and a socket to it. It reads from there as
// well, unless it has an input of its own. Throws when it is missing.
std::pair<pid_t, int> startDecoder(
    const std::string &decoder, const std::vector<std::string> &arguments = {}, int input = -1);

} // namespace KXImageIO
