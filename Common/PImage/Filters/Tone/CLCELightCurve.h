// CLCELightCurve: the two curves of the tone equalizer, and all the ways in which pages and developing shape them.
//
// What is asked of one side has a mirror image on the other, so most operations take the side. `fraction` is always the
// part of the pixels that may be clipped. Without statistics, what needs them answers false, 0 or nothing.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/Tone/CLevelClipping.h"

#include <memory>
#include <optional>

namespace orv {

class CLCELightCurve {
public:
    CLCELightCurve();
    virtual ~CLCELightCurve() = default;

    void SetImageStatistics(std::shared_ptr<const LevelStatistics> pStatistics); // the same ones again cost nothing
    void ClearStatistics();                                                      // and the curves
    [[nodiscard]] const LevelStatistics* GetStatistics() const { return m_pStatistics.get(); }
    void SetOutputHistogram(const LevelCounts& counts); // only kept, for the control to show
    [[nodiscard]] const LevelCounts& GetOutputHistogram() const { return m_outputHistogram; }
    void SetPerceptual(bool on); // as the filter's m_perceptualGain

    [[nodiscard]] const LightCurve& GetCurve(LightSide side) const { return Of(side).curve; }
    [[nodiscard]] std::vector<double> GetCurveTable(LightSide side) const
    {
        return {GetCurve(side).begin(), GetCurve(side).end()};
    } // for CLCEParams
    void SetCurve(LightSide side, const LightCurve& curve);
    void ResetCurve(LightSide side);
    [[nodiscard]] static double GetMaxFactor(LightSide side) { return side == LightSide::Brightening ? 6 : 3; }

    // Between the two, each click or drag starts from the saved curves and so replaces the one before.
    void SaveCurves();
    void DiscardSavedCurves();

    // Clipping
    [[nodiscard]] double FindClippingScale(LightSide side, const LightCurve& curve, double fraction) const;
    [[nodiscard]] std::optional<double> GetClippedFraction(LightSide side) const;
    [[nodiscard]] double GetHeadroom(LightSide side, double fraction) const; // 1 when the curve clips just that
    [[nodiscard]] LightCurve GetAutomaticCurve(LightSide side) const;
    void ScaleToClip(LightSide side, double fraction, double amount, bool mayRise = true, bool mayFall = true);

    // Curves from 1 to 256 bands, the darkest first; a weight of 1 is a bump of the side's largest factor.
    [[nodiscard]] static LightCurve SumBands(LightSide side, std::span<const double> weights, double amplitude = 1);
    bool SetBands(LightSide side, std::span<const double> weights);
    // The largest weights that clip no more; `compression`, 0 to 1, cuts off the strongest. Empty when there are none.
    [[nodiscard]] std::vector<double> FitBands(
        LightSide side, double fraction, int count, double compression = 1) const;
    bool BuildCurve(LightSide side, double compression, double fraction, double amplitude, int count);
    [[nodiscard]] double GetBandValue(LightSide side, int count, int level) const;
    [[nodiscard]] double GetAutomaticCompression(LightSide side) const;

    // For developing: bands of up to these factors are added to the curves. `sigma` 0 suits their number.
    void AddBands(LightSide side, std::span<const double> weights, double largestFactor, double sigma = 0);
    [[nodiscard]] std::vector<double> GetAutomaticBands(
        LightSide side, int count, double largestFactor, double sigma = 0) const;

    // Three sliders from -1 to 1, or one from 0 to 1.
    struct LevelAmounts {
        double shadows = 0, midtones = 0, highlights = 0;
    };
    void SetCurvesFromLevels(const LevelAmounts& amounts);
    [[nodiscard]] std::optional<LevelAmounts> GetAutomaticLevelAmounts() const;
    // For a click on the picture, with the maps' values there; what isn't picked is -1.
    [[nodiscard]] LevelAmounts GetLevelAmountsAt(int minimum, int maximum, LevelAmounts current) const;
    void SetAmount(double amount);
    [[nodiscard]] static double GetAutomaticAmount(const CDIBPtr& picture);

    // The best of many curves that reach up to `reach` (0 to 1) into the tones, and the reach that serves a level well.
    bool SetMixture(LightSide side, double reach, double fraction, double amount);
    [[nodiscard]] std::optional<double> FindReach(LightSide side, int level, double fraction, double amount) const;

    // Clicks and drags on the curve.
    void AddAt(LightSide side, int level, double fraction);
    void DragCurves(int brightLevel, double brightDrag, int darkLevel, double darkDrag, double sigma);
    struct Bump {
        int level;
        double height;
    };
    void AddCurveBumps(std::span<const Bump> brightening, std::span<const Bump> darkening, double sigma);

    // For the control to draw: of the surroundings' levels, and of the pixels within one level. Nothing without pixels.
    struct Spread {
        double mean = 0, deviation = 0, skew = 0;
    };
    [[nodiscard]] std::optional<Spread> GetLevelSpread(LightSide side) const;
    [[nodiscard]] std::optional<Spread> GetValueSpread(LightSide side, int level) const;

protected:
    virtual void OnCurvesChanged() { }

private:
    struct Half {
        LightCurve curve;
        std::optional<LightCurve> saved = {};
        std::optional<CLevelClipping> clipping = {};
        // The last fit: sliders ask for it again at every move.
        mutable std::vector<double> bands = {};
        mutable double bandsFraction = 0;
    };

    [[nodiscard]] const Half& Of(LightSide side) const { return m_halves[size_t(side)]; }
    [[nodiscard]] Half& Of(LightSide side) { return m_halves[size_t(side)]; }
    [[nodiscard]] LightCurve StartOfEdit(LightSide side) const { return Of(side).saved.value_or(Of(side).curve); }
    [[nodiscard]] LightCurve FittedToneCurve(LightSide side, double reach, double fraction, double amount) const;

    std::array<Half, 2> m_halves;
    std::shared_ptr<const LevelStatistics> m_pStatistics;
    LevelCounts m_outputHistogram{};
    bool m_isPerceptual = false;
};

// 1 plus a bell of this height over the levels; a flat side keeps the full height.
enum class FlatSide { None, Below, Above };
[[nodiscard]] LightCurve MakeBump(double centre, double sigma, FlatSide flat = FlatSide::None, double height = 1);

// Means of a picture's three by three zones, from 0 to 1.
struct ZoneBrightness {
    double mean = 0, darkest = 1, brightest = 0, centre = 0;
};
[[nodiscard]] ZoneBrightness MeasureZoneBrightness(const CDIBPtr& picture);

} // namespace orv
