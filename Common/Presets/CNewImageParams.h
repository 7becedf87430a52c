// CNewImageParams: what a new, blank picture is to be. Presets keep such values under a name (CToolPreset).
#pragma once

#include "Common/Base/Values.h"
#include "Common/Presets/CORVPreset.h"

namespace orv {

struct CNewImageParams {
    enum class DimensionUnits { Pixels, Inches, Centimetres };
    static constexpr int LongestSide = 16'000, MostPixelsPerInch = 29'999;

    CNewImageParams();

    QString fileName, fileExtension;
    uint32_t formatId;
    int width = 800, height = 600; // pixels
    int bitDepth = 32;             // or 64; presets may say 24, and 16 for greys
    ColorRef fillColour{0xFFFFFF};
    bool isTransparent = false;
    int pixelsPerInch = 300;
    DimensionUnits unit = DimensionUnits::Pixels; // in which the size is shown

    [[nodiscard]] double GetPixelsPerUnit() const;
    [[nodiscard]] int ToPixels(double length) const;

    bool operator==(const CNewImageParams&) const = default;

    [[nodiscard]] QJsonObject ToJson() const;
    PresetResult FromJson(const QJsonObject& own); // a failure changes nothing
};

} // namespace orv
