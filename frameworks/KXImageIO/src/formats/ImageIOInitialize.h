#pragma once

namespace KXImageIO {

// Called once at the start of a program, before any thread loads a picture.
void ImageIOInitialize();

} // namespace KXImageIO
