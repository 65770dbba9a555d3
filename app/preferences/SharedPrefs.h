#pragma once

#include <QtGlobal>

// Settings of one area of the program, as an object with one member a setting. The first object made of a
// class answers sharedPrefs() for as long as it lives. The program makes one of each before any thread of its
// own starts, from then on all threads may read.
template <typename Prefs> class SharedPrefs {
public:
    static Prefs &sharedPrefs()
    {
        if (!s_first)
            qFatal("Settings are asked for before their object is made.");
        return static_cast<Prefs &>(*s_first);
    }

protected:
    SharedPrefs()
    {
        if (!s_first)
            s_first = this;
    }
    ~SharedPrefs()
    {
        if (s_first == this)
            s_first = nullptr;
    }

private:
    Q_DISABLE_COPY_MOVE(SharedPrefs)

    static inline SharedPrefs *s_first = nullptr;
};
