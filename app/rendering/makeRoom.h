#pragma once

#include <vector>

// For memory that is used again, with whatever is in it: when it grows, it neither copies the old contents
// nor has to grow for a little more soon.
template <typename Value> void makeRoom(std::vector<Value> &buffer, size_t count)
{
    if (count > buffer.capacity()) {
        buffer.clear();
        buffer.reserve(count + count / 4);
    }
    buffer.resize(count);
}
