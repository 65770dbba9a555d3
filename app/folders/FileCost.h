#pragma once

// What must be read of a file to answer a question about it. Attributes take moments, metadata can take
// longer than people want to wait for a whole folder.
enum class FileCost { Nothing, Attributes, Metadata };
