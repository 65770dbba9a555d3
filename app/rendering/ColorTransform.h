#pragma once

#include <memory>

#include <lcms2.h>

struct PixelSpan;

struct ProfileCloser {
    void operator()(void *profile) const { cmsCloseProfile(profile); }
};
using Profile = std::unique_ptr<void, ProfileCloser>;

// A way between two colour spaces as lcms2 finds it. Threads share it.
class ColorTransform {
public:
    // Null when the profiles give no way.
    static std::unique_ptr<const ColorTransform> between(const Profile &from, const Profile &to);
    // From a space to itself, with the colours that a device can show.
    static std::unique_ptr<const ColorTransform> proofing(const Profile &space, const Profile &device);

    ~ColorTransform();
    ColorTransform(const ColorTransform &) = delete;
    ColorTransform &operator=(const ColorTransform &) = delete;

    void apply(PixelSpan &pixels) const;

private:
    ColorTransform(cmsHTRANSFORM transform, int channelsIn, int channelsOut);
    static std::unique_ptr<const ColorTransform> make(
        cmsHTRANSFORM transform, const Profile &from, const Profile &to);

    const cmsHTRANSFORM m_transform;
    const int m_channelsIn;
    const int m_channelsOut;
};
