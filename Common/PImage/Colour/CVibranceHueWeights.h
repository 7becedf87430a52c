// CVibranceHueWeights: how much of a change in vibrance each hue gets. Skin and lips get little.
#pragma once

#include <array>
#include <span>

namespace orv {

class CVibranceHueWeights {
public:
    static constexpr size_t Steps = 256;

    struct Shape {
        int skinWidth = 50, redWidth = 50;   // five times the deviation, in steps
        int skinAmount = 85, redAmount = 85; // per cent that are held back
    };

    CVibranceHueWeights() { Compute({}); }
    void Compute(const Shape& shape);

    // Skin may grow pale more readily than it may glow: a weakening spares it only a third as much.
    [[nodiscard]] std::span<const float> ForRaising() const { return m_raising; }
    [[nodiscard]] std::span<const float> ForWeakening() const { return m_weakening; }

private:
    std::array<float, Steps> m_raising{}, m_weakening{};
};

} // namespace orv
