// CLocalContrastEnhancement: the tone equalizer. It brightens and darkens by what is around a pixel, not by the pixel,
// so that detail keeps its contrast.
//
// The maps of the surroundings are the costly part and stay for the next run on the same source. A page calls
// ProcessImage, gives the statistics to a CLCELightCurve, and applies the filter with the curves that come from it.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Tone/CLCEParams.h"
#include "Common/PImage/Filters/Tone/LevelStatistics.h"
#include "Common/PImage/Filters/Tone/LocalLevels.h"

#include <optional>

namespace orv {

class CLocalContrastEnhancement : public CImageFilter {
public:
    CLocalContrastEnhancement();
    [[nodiscard]] int GetNameID() const override { return 8235; }
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;

    // Makes the maps and the statistics; the curves aren't read. With a key, the maps serve every source of their size
    // until another key is given. False when stopped and without memory.
    bool ProcessImage(const CDIBPtr& source, const CLCEParams& params, std::optional<uint64_t> key = {});
    void ReleaseMaps();

    [[nodiscard]] const LocalLevels& GetMaps() const { return m_maps; }
    [[nodiscard]] std::shared_ptr<const LevelStatistics> GetStatistics() const { return m_pStatistics; } // may be null

    struct MapValues {
        int minimum, maximum;
    };
    [[nodiscard]] std::optional<MapValues> GetMapValuesAt(QPoint fromTopLeft) const;

    // Of the brightness of the last result.
    void SetCollectOutputHistogram(bool on) { m_collectsHistogram = on; }
    [[nodiscard]] const LevelCounts& GetOutputHistogram() const { return m_outputHistogram; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;

private:
    bool ComputeLocalLevels(const CDIBPtr& source, const CLCEParams& wanted, const Progress& progress);

    LocalLevels m_maps;
    std::array<int, 5> m_mapSettings{};
    CDIBPtr m_pMapSource; // empty with a key
    std::optional<uint64_t> m_key;
    std::shared_ptr<const LevelStatistics> m_pStatistics;
    bool m_collectsHistogram = false;
    LevelCounts m_outputHistogram{};
};

} // namespace orv
