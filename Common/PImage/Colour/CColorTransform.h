// CColorTransform: turns the colours of a picture into those of a screen or printer.
//
// Making one takes about 2 ms, so keep it; CColorManager does. Several threads may use one at a time.
#pragma once

#include "Common/PImage/CDIB.h"

#include <QByteArray>

#include <memory>

namespace orv {

// Profiles by their content; an empty one stands for sRGB.
struct ColourRoute {
    QByteArray from, to;
    QByteArray proof = {}; // shows how the picture would look there; empty: no proof
    int intent = 1;        // of the proof, else of the way itself: 0 perceptual, 1 relative, 2 saturation, 3 absolute
    bool marksLostColours = false; // in the proof

    bool operator==(const ColourRoute&) const = default;
};

class CColorTransform {
public:
    // Null when there is nothing to do: both have the same colours, or a profile can't be used. For buffers of 24, 32
    // and 64 bits, and those with a palette.
    [[nodiscard]] static std::shared_ptr<const CColorTransform> Make(
        const ColourRoute& route, PixelFormat format = FormatBGRA32);
    ~CColorTransform();

    // Pixels of the format; alpha stays.
    void Apply(uint8_t* pixels, int count) const;

    // A buffer with the new colours.
    [[nodiscard]] CDIBPtr Convert(const CDIBPtr& source) const;

private:
    explicit CColorTransform(void* transform)
        : m_transform(transform)
    {
    }

    void* m_transform;
};

// For pictures that go on without their profile: others take their colours for the usual ones. The source itself when
// they are.
[[nodiscard]] CDIBPtr ConvertToUsualColours(const CDIBPtr& source, const QByteArray& profile);

// Empty when a profile can't be used and for greys; the source itself when the colours are the same.
[[nodiscard]] CDIBPtr ConvertDIBBetweenProfiles(const CDIBPtr& source, const ColourRoute& route);
// The same for two profile files.
[[nodiscard]] CDIBPtr ConvertDIBBetweenProfiles(
    const CDIBPtr& source, const QString& fromPath, const QString& toPath, int intent = 1);

} // namespace orv
