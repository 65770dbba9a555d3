#pragma once

#include <span>
#include <string_view>

// What a file is by its name alone. The temporary files of other programs are Other.
enum class FileKind { Picture, Movie, PDF, Other };

FileKind fileKindOf(std::string_view name);

// Of all formats that we read, in small letters and in order.
std::span<const std::string_view> endingsOfPictures();
