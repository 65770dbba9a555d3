#pragma once

#include <array>
#include <filesystem>
#include <memory>
#include <mutex>
#include <vector>

#include <QByteArray>
#include <QString>

namespace KXImageIO {
struct LayerFormat;
}

class ColorTransform;
struct MatrixProfile;
struct PixelSpan;

// What the numbers of a picture or a device mean: an ICC profile and the way from and to it. Immutable; any
// thread uses it.
class IVColorSpace {
public:
    using Pointer = std::shared_ptr<const IVColorSpace>;
    enum class Model { RGB, Gray, CMYK, Lab, XYZ };

    static const Pointer &sRGB();
    static const Pointer &linearRGB();
    static const Pointer &adobeRGB1998();
    static const Pointer &genericGray();
    static const Pointer &genericCMYK();
    static const Pointer &genericLAB();
    static const Pointer &genericXYZ();

    // Null when the bytes are no usable profile.
    static Pointer profileWithData(const QByteArray &profile);
    static Pointer profileWithPath(const std::filesystem::path &path);
    // That of a layer's profile where it fits the layer's samples. Otherwise "untagged" for RGB and grey, and
    // the generic one for all others.
    static Pointer ofLayer(const KXImageIO::LayerFormat &format, const Pointer &untagged = sRGB());
    // The installed profiles of displays and printers, sorted by description.
    static std::vector<Pointer> arrayOfAllProfiles(Model model);

    ~IVColorSpace();

    Model model() const { return m_model; }
    bool isRGB() const { return m_model == Model::RGB; }
    bool isCMYK() const { return m_model == Model::CMYK; }
    bool isGrayscale() const { return m_model == Model::Gray; }
    bool isLab() const { return m_model == Model::Lab; }
    const QString &description() const { return m_description; }
    // Empty for spaces that were made from data.
    const std::filesystem::path &path() const { return m_path; }
    // The ICC profile, to be written into files.
    const QByteArray &profile() const { return m_profile; }

    // Two spaces whose numbers mean the same colours, whoever wrote their profiles.
    bool operator==(const IVColorSpace &other) const;

    // From samples of this space to linear light with the primaries of sRGB.
    void toLinear(PixelSpan &pixels) const;
    // And to samples of this space, which is RGB or grey: from such light, and from values coded as sRGB.
    void fromLinear(PixelSpan &pixels) const;
    void fromSRGB(PixelSpan &pixels) const;
    // Replaces values coded as sRGB by what this device makes of them.
    void proof(PixelSpan &pixels) const;

private:
    struct Parsed;
    explicit IVColorSpace(Parsed parsed);
    bool isOutput() const; // of displays and printers
    static Pointer make(const QByteArray &profile, const std::filesystem::path &path = {});

    // Costly to make, so they wait until they are needed.
    struct LazyTransform {
        std::once_flag once;
        std::unique_ptr<const ColorTransform> transform;
    };
    enum class Direction { ToWide, FromWide, Proof };
    // Null when there is no way.
    const ColorTransform *transform(Direction direction) const;

    const QByteArray m_profile;
    const QString m_description;
    const std::filesystem::path m_path;
    const Model m_model;
    const std::unique_ptr<const MatrixProfile> m_matrix; // null where only lcms2 knows the way
    mutable std::array<LazyTransform, 3> m_transforms; // by direction
};
