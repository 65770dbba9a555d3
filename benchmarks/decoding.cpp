#include "Image.h"
#include "ImageIOInitialize.h"

#include <chrono>
#include <iostream>

using namespace KXImageIO;

// Loads a picture at full size and prints the seconds that takes.
int main(int, char **argv)
{
    ImageIOInitialize();
    const auto image = std::make_shared<Image>(argv[1]);
    const auto start = std::chrono::steady_clock::now();
    if (!image->reload())
        return 1;
    std::cout << std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() << '\n';
}
