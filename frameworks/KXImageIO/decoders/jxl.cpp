// Decodes a JPEG XL picture for the image library, within bounds that the codec itself doesn't know. The file
// is the standard input. To the standard output go the pixels of its frames, one after the other, without
// gaps. Usage: vosk-jxl MEGABYTES SECONDS THREADS PLANES TYPE, with the seconds for each frame and a
// JxlDataType

#include <cstdlib>
#include <span>
#include <vector>

#include <jxl/decode.h>
#include <jxl/resizable_parallel_runner.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

std::span<const uint8_t> standardInput()
{
    struct stat status { };
    fstat(STDIN_FILENO, &status);
    const auto size = size_t(status.st_size);
    void *bytes = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, STDIN_FILENO, 0);
    return {static_cast<const uint8_t *>(bytes), bytes == MAP_FAILED ? 0 : size};
}

void limitMemory(rlim_t bytes)
{
    const rlimit limit{bytes, bytes};
    setrlimit(RLIMIT_DATA, &limit);
}

// From now on.
void limitTime(rlim_t seconds)
{
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    const auto before = rlim_t(used.ru_utime.tv_sec + used.ru_stime.tv_sec + 1);
    const rlimit limit{before + seconds, RLIM_INFINITY};
    setrlimit(RLIMIT_CPU, &limit);
}

bool writeAll(std::span<const uint8_t> bytes)
{
    while (!bytes.empty()) {
        const ssize_t count = write(STDOUT_FILENO, bytes.data(), bytes.size());
        if (count <= 0)
            return false;
        bytes = bytes.subspan(size_t(count));
    }
    return true;
}

} // namespace

int main(int argc, char **argv)
{
    if (argc != 6)
        return EXIT_FAILURE;
    const auto number = [argv](int index) { return uint32_t(std::strtoul(argv[index], nullptr, 10)); };
    const rlim_t seconds = number(2);
    const JxlPixelFormat format{number(4), JxlDataType(number(5)), JXL_NATIVE_ENDIAN, 0};

    prctl(PR_SET_DUMPABLE, 0); // to run into a limit is no crash
    const auto file = standardInput();
    limitMemory(rlim_t(number(1)) << 20);
    limitTime(seconds);

    void *runner = JxlResizableParallelRunnerCreate(nullptr);
    JxlResizableParallelRunnerSetThreads(runner, number(3));
    JxlDecoder *decoder = JxlDecoderCreate(nullptr);
    JxlDecoderSetParallelRunner(decoder, JxlResizableParallelRunner, runner);
    JxlDecoderSubscribeEvents(decoder, JXL_DEC_FULL_IMAGE);
    JxlDecoderSetUnpremultiplyAlpha(decoder, JXL_TRUE);
    JxlDecoderSetInput(decoder, file.data(), file.size());
    std::vector<uint8_t> pixels;
    for (;;) {
        switch (JxlDecoderProcessInput(decoder)) {
        case JXL_DEC_NEED_IMAGE_OUT_BUFFER: {
            size_t size = 0;
            JxlDecoderImageOutBufferSize(decoder, &format, &size);
            pixels.assign(size, 0);
            JxlDecoderSetImageOutBuffer(decoder, &format, pixels.data(), size);
            break;
        }
        case JXL_DEC_FULL_IMAGE:
            if (!writeAll(pixels))
                return EXIT_FAILURE;
            pixels.clear();
            limitTime(seconds);
            break;
        case JXL_DEC_SUCCESS:
            return EXIT_SUCCESS;
        default:
            // Of a file that was cut short, the codec draws a coarser picture from what came.
            if (!pixels.empty() && JxlDecoderFlushImage(decoder) == JXL_DEC_SUCCESS)
                writeAll(pixels);
            return EXIT_FAILURE;
        }
    }
}
