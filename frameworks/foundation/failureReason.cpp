#include "failureReason.h"

#include <system_error>

QString failureReason(const std::exception &error)
{
    const auto *systemError = dynamic_cast<const std::system_error *>(&error);
    return QString::fromLocal8Bit(systemError ? systemError->code().message() : error.what());
}
