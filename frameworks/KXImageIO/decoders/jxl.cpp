// Decodes a JPEG XL picture for the image library, within bounds that the codec itself doesn't know. The
// standard input is memory that both map: the file, and behind it the pixels of one frame, without gaps. When
// they are there, a byte goes to the standard output, and once they are no longer needed one comes back.
// Usage: vosk-jxl MEGABYTES SECONDS FILE-BYTES START-OF-PIXELS THREADS PLANES TYPE COARSE, with the seconds
// for each frame and a JxlDataType. COARSE is 1 when an eighth of the first frame's detail suffices.

#include "bounds.h"

#include <cstdlib>
#include <span>

#include <jxl/decode.h>
#include <jxl/resizable_parallel_runner.h>
#include <pthread.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

std::span<uint8_t> sharedMemory()
{
    struct stat status { };
    fstat(STDIN_FILENO, &status);
    const auto size = size_t(status.st_size);
    void *bytes = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_POPULATE, STDIN_FILENO, 0);
    return {static_cast<uint8_t *>(bytes), bytes == MAP_FAILED ? 0 : size};
}

// The whole stack of a thread counts, however little of it is used.
void limitMemory(rlim_t bytes, rlim_t threads)
{
    constexpr rlim_t stackBytes = 1 << 20;
    constexpr rlim_t workingBytes = 2 << 20;
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, stackBytes);
    pthread_setattr_default_np(&attributes);
    pthread_attr_destroy(&attributes);
    ::limitMemory(bytes + threads * (stackBytes + workingBytes));
}

bool handOverPixels()
{
    char byte = 0;
    return write(STDOUT_FILENO, &byte, 1) == 1 && read(STDOUT_FILENO, &byte, 1) == 1;
}

} // namespace

int main(int argc, char **argv)
{
    if (argc != 9)
        return EXIT_FAILURE;
    const auto number = [argv](int index) { return std::strtoull(argv[index], nullptr, 10); };
    const rlim_t seconds = number(2);
    const JxlPixelFormat format{uint32_t(number(6)), JxlDataType(number(7)), JXL_NATIVE_ENDIAN, 0};
    const bool isCoarse = number(8) == 1;

    const auto memory = sharedMemory();
    if (memory.size() < number(4))
        return EXIT_FAILURE;
    const auto pixels = memory.subspan(number(4));
    giveUpRights();
    limitMemory(rlim_t(number(1)) << 20, number(5));
    limitTime(seconds);

    void *runner = JxlResizableParallelRunnerCreate(nullptr);
    JxlResizableParallelRunnerSetThreads(runner, number(5));
    JxlDecoder *decoder = JxlDecoderCreate(nullptr);
    JxlDecoderSetParallelRunner(decoder, JxlResizableParallelRunner, runner);
    JxlDecoderSubscribeEvents(decoder, JXL_DEC_FULL_IMAGE | (isCoarse ? JXL_DEC_FRAME_PROGRESSION : 0));
    JxlDecoderSetUnpremultiplyAlpha(decoder, JXL_TRUE);
    JxlDecoderSetInput(decoder, memory.data(), number(3));
    bool hasBegun = false;
    for (;;) {
        switch (JxlDecoderProcessInput(decoder)) {
        case JXL_DEC_NEED_IMAGE_OUT_BUFFER:
            hasBegun = JxlDecoderSetImageOutBuffer(decoder, &format, pixels.data(), pixels.size())
                == JXL_DEC_SUCCESS;
            if (!hasBegun)
                return EXIT_FAILURE;
            break;
        case JXL_DEC_FRAME_PROGRESSION:
            if (JxlDecoderFlushImage(decoder) == JXL_DEC_SUCCESS)
                return handOverPixels() ? EXIT_SUCCESS : EXIT_FAILURE;
            break;
        case JXL_DEC_FULL_IMAGE:
            if (!handOverPixels())
                return EXIT_FAILURE;
            hasBegun = false;
            limitTime(seconds);
            break;
        case JXL_DEC_SUCCESS:
            return EXIT_SUCCESS;
        default:
            // Of a file that was cut short, the codec draws a coarser picture from what came.
            if (hasBegun && JxlDecoderFlushImage(decoder) == JXL_DEC_SUCCESS)
                handOverPixels();
            return EXIT_FAILURE;
        }
    }
}
