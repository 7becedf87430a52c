// CColorTransform: turns the colours of a picture into those of a screen.
//
// Making one takes about 2 ms, so keep it. Several threads may use one at a time.
#pragma once

#include <QByteArray>

#include <cstdint>
#include <memory>

namespace orv {

class CColorTransform {
public:
    // Null when there is nothing to do: both have the same colours, or a profile can't be used. An empty profile
    // stands for sRGB.
    [[nodiscard]] static std::shared_ptr<const CColorTransform> Make(
        const QByteArray& picture, const QByteArray& screen = {});
    ~CColorTransform();

    // Pixels of 4 bytes: blue, green, red, and one that stays.
    void Apply(uint8_t* pixels, int count) const;

private:
    explicit CColorTransform(void* transform)
        : m_transform(transform)
    {
    }

    void* m_transform;
};

} // namespace orv
