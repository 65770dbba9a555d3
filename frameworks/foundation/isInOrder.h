#pragma once

#include <cstddef>
#include <functional>

// Whether the rows of a table stand where their enumerators say, from 0 on. A table that is asked by position
// has it checked by the compiler: static_assert(isInOrder(rows, &Row::kind)).
consteval bool isInOrder(const auto &rows, auto enumerator)
{
    size_t place = 0;
    for (const auto &row : rows) {
        if (size_t(std::invoke(enumerator, row)) != place++)
            return false;
    }
    return true;
}
