#pragma once

#include <exception>

#include <QString>

// Why something failed, as the system says it and without the parts that only programmers read.
QString failureReason(const std::exception &error);
