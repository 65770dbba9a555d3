#include "failureReason.h"

#include <filesystem>
#include <system_error>

#include "text.h"

namespace {

// Memory cards and the disks of other systems don't take them, and answer only "Invalid argument".
bool hasRefusedCharacter(const std::exception &error)
{
    const auto *fileError = dynamic_cast<const std::filesystem::filesystem_error *>(&error);
    if (!fileError || fileError->code() != std::errc::invalid_argument)
        return false;
    const auto &file = fileError->path2().empty() ? fileError->path1() : fileError->path2();
    return file.filename().native().find_first_of("\\:*?\"<>|") != std::string::npos;
}

} // namespace

QString failureReason(const std::exception &error)
{
    if (hasRefusedCharacter(error))
        return text("The disk there takes no names with any of these: \\ : * ? \" < > |");
    const auto *systemError = dynamic_cast<const std::system_error *>(&error);
    if (systemError && systemError->code() == std::errc::too_many_symbolic_link_levels)
        return text("Somebody else's link leads there. It isn't followed, since the file may be private.");
    return QString::fromLocal8Bit(systemError ? systemError->code().message() : error.what());
}
