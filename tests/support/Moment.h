#pragma once

#include <functional>
#include <string>

// While it lives, something happens right before one of all calls that are about a file or folder, whichever
// thread makes them, counted from 0. So what chance would show once in a week happens each time. One at a
// time.
class Moment {
public:
    // The place may be any part of the path.
    Moment(const std::string &place, int number, std::function<void()> act);
    ~Moment() { end(); }
    Moment(const Moment &) = delete;
    Moment &operator=(const Moment &) = delete;

    static bool isOver(); // it has happened
    // It happens now if its call didn't come. Answers how many calls there were.
    static int end();
    static std::string name(); // for people
};
