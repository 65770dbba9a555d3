#pragma once

#include "Metadata.h"
#include "PictureState.h"

#include <optional>

#include <QByteArray>

// Described metadata (FileFacts.h) on their way to the FactsDatabase and back, as far as FileFacts are made
// of them. Without a database nothing is found.
namespace rememberedFacts {

std::optional<KXImageIO::Metadata> find(const std::filesystem::path &file, const PictureState &version);
void save(
    const std::filesystem::path &file, const PictureState &version, const KXImageIO::Metadata &described);

// The same text for as long as this version stands there, also after its volume was mounted anew. For
// whatever is stored of a picture.
QByteArray textOf(const PictureState &version, const std::filesystem::path &file);

} // namespace rememberedFacts
