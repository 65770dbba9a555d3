#pragma once

#include <QtGlobal>

// Base of a class that has one object for the whole program. The first object made answers shared() for as
// long as it lives. The program makes it before any thread of its own starts; from then on all threads may
// ask.
template <typename Object> class SharedObject {
public:
    static Object &shared()
    {
        if (!s_first)
            qFatal("%s: nobody has made the object yet", Q_FUNC_INFO);
        return static_cast<Object &>(*s_first);
    }

protected:
    SharedObject()
    {
        if (!s_first)
            s_first = this;
    }
    ~SharedObject()
    {
        if (s_first == this)
            s_first = nullptr;
    }

private:
    Q_DISABLE_COPY_MOVE(SharedObject)

    static inline SharedObject *s_first = nullptr;
};
