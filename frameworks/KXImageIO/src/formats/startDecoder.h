#pragma once

#include <string>
#include <vector>

#include <sys/types.h>

namespace KXImageIO {

// Runs one of the library's own decoders. Throws when it is missing.
pid_t startDecoder(
    const std::string &decoder, const std::vector<std::string> &arguments, int input, int output);

} // namespace KXImageIO
