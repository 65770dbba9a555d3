#pragma once

#include "Setting.h"

// A number between two limits. What lies outside counts as the nearer limit.
template <typename T> class ClampedSetting : public Setting<T> {
public:
    ClampedSetting(const QString &key, T standard, T min, T max)
        : Setting<T>(key, standard)
        , m_min(min)
        , m_max(max)
    {
    }

    T operator()() const { return std::clamp(Setting<T>::operator()(), m_min, m_max); }
    void set(T value) { Setting<T>::set(std::clamp(value, m_min, m_max)); }

private:
    T m_min, m_max;
};

// One of a row of choices, or a share of a whole. What lies outside makes no sense and counts as the default.
template <typename T> class ChoiceSetting : public Setting<T> {
public:
    ChoiceSetting(const QString &key, T standard, T first, T last)
        : Setting<T>(key, standard)
        , m_standard(standard)
        , m_first(first)
        , m_last(last)
    {
    }

    T operator()() const { return checked(Setting<T>::operator()()); }
    void set(T value) { Setting<T>::set(checked(value)); }

private:
    T checked(T value) const { return value >= m_first && value <= m_last ? value : m_standard; }

    T m_standard, m_first, m_last;
};

// A number from 1 on. Setting anything less changes nothing.
class PositiveSetting : public Setting<int> {
public:
    using Setting::Setting;

    int operator()() const { return std::max(1, Setting::operator()()); }
    void set(int value)
    {
        if (value > 0)
            Setting::set(value);
    }
};
