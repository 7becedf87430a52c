// CAdvancedColorProcessor: changes colours by hue, by tone and as a whole, as the eye judges them.
//
// It works the model out for a lattice of colours, once; pixels are then looked up. Only those that brushes and
// gradients reach take the long way. Any number of threads may use it; CColorCube runs it over a picture.
#pragma once

#include "Common/PImage/Colour/CAM02Model.h"
#include "Common/PImage/Colour/CVibranceHueWeights.h"
#include "Common/PImage/Colour/HueTables.h"
#include "Common/PImage/Effects/Colour/CColourCube.h"
#include "Common/PImage/Filters/Colour/CColorCube.h"

#include <optional>

namespace orv {

class CAdvancedColorProcessor : public IColorTransform {
public:
    struct BandTables {
        HueTable saturation, hue, brightness, contrast;
    };
    // What brushes and gradients add at one pixel.
    struct Local {
        struct Bands {
            float weight;
            const BandTables* tables;
        };
        float saturation = 0, vibrance = 0;
        std::span<const Bands> bands;
    };

    explicit CAdvancedColorProcessor(const CAdvancedColorProcessorParams& params);

    // Colours of sRGB's curve, 0 to 1.
    [[nodiscard]] TileColour ApplyPixel(TileColour colour) const
    {
        return m_cube ? m_cube->At(colour) : ApplyCurves(colour, {});
    }
    void ApplyRow(float* reds, float* greens, float* blues, int count) const;
    [[nodiscard]] TileColour ApplyPixelLocal(TileColour colour, const Local& local) const;
    void Transform(const uint16_t* from, uint16_t* to) const override;

private:
    struct Change;

    [[nodiscard]] TileColour ApplyModel(TileColour colour, const Local& local) const;
    [[nodiscard]] Change ChangeAt(int hueStep, float saturation, const Local& local) const;
    [[nodiscard]] float MixRatio(TileColour colour) const;
    [[nodiscard]] float WheelsLight(float tone) const;
    [[nodiscard]] TileColour Tinted(TileColour colour, float tone) const;
    [[nodiscard]] TileColour ApplyCurves(TileColour colour, const Local& local) const; // LegacyColorMode.cpp

    CAdvancedColorProcessorParams m_params;
    CAM02Model m_model;
    CVibranceHueWeights m_vibranceWeights;
    BandTables m_bands;
    HueTable m_balance;
    std::vector<CColorMembership> m_memberships; // of each selection, while they count
    bool m_hasWheels;
    std::optional<CColourCube> m_cube;
};

} // namespace orv
