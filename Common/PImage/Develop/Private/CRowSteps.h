// CRowSteps: what happens to each pixel of a picture, as a list of steps over short runs of a row.
//
// Only the steps that the settings ask for are in the list, and curves that follow each other are one table. So a
// picture is read and written once, however much is done to it.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/CCurveTable.h"
#include "Common/PImage/Develop/Settings/CDevelopParams.h"

namespace orv {

// A part of the developed picture at some size, with its pixels moved into place but not yet changed.
struct DevelopSurface {
    CDIBPtr pixels; // 64 bits
    QSize whole;
    QRect area;
    // 8 bits for the same area: how much each brush and gradient counts, by its place among the 48.
    std::array<CDIBPtr, 48> weights = {};

    bool operator==(const DevelopSurface&) const = default;
};

// A brush or gradient that is in force.
struct LocalEntry {
    size_t slot;
    const SelectiveAdjustmentEntry* entry; // while the settings live
};
[[nodiscard]] std::vector<LocalEntry> CollectLocal(
    const CDevelopParams& params, AdjustmentFamily family, LocalAdjustment kind);
[[nodiscard]] std::vector<LocalEntry> CollectWeighted(
    const CDevelopParams& params); // all that change or show something

struct PixelRun {
    static constexpr int s_longest = 256;
    using Values = std::array<float, s_longest>;

    const DevelopSurface& surface;
    QPoint at; // in the whole picture
    int count;
    alignas(64) std::array<Values, 4> planes; // red, green, blue from 0 to 1, and a sensor's fourth colour

    [[nodiscard]] const uint8_t* RowOf(const CDIB& ofArea) const;
    [[nodiscard]] const uint8_t* Weights(size_t slot) const { return RowOf(*surface.weights[slot]); }
    // One channel of a picture of any size that shows the whole.
    void Sample(const CDIB& ofWhole, int channel, Values& values) const;
};

using RunColours = std::array<PixelRun::Values, 3>;

// A global value, and what brushes and gradients add to it.
class CLocalAmount {
public:
    explicit CLocalAmount(double global = 0)
        : m_global(float(global))
    {
    }
    template<typename Value>
    CLocalAmount(double global, const std::vector<LocalEntry>& entries, const Value& valueOf)
        : m_global(float(global))
    {
        for (const LocalEntry& local : entries)
            m_terms.emplace_back(local.slot, float(std::invoke(valueOf, *local.entry)));
    }

    [[nodiscard]] bool IsLocal() const { return !m_terms.empty(); }
    [[nodiscard]] bool IsZero() const { return !IsLocal() && m_global == 0; }
    [[nodiscard]] float Global() const { return m_global; }
    [[nodiscard]] const auto& Terms() const { return m_terms; }
    [[nodiscard]] PixelRun::Values Along(const PixelRun& run) const;
    bool operator==(const CLocalAmount&) const = default;

private:
    float m_global;
    std::vector<std::pair<size_t, float>> m_terms;
};

class CRowSteps {
public:
    using Step = std::function<void(PixelRun&)>;
    using Curve = std::function<double(size_t channel, double value)>;

    void Add(Step step);
    void AddCurve(std::function<double(double)> curve); // the same for all three
    void AddCurves(Curve curves);
    [[nodiscard]] bool IsEmpty() const { return m_steps.empty() && m_curves.empty(); }

    // Not from several threads at once; it uses all cores itself. The result is opaque; empty when stopped.
    [[nodiscard]] CDIBPtr Run(const DevelopSurface& surface, const Progress& progress = {});

private:
    void FinishCurves();

    std::vector<Step> m_steps;
    std::vector<Curve> m_curves; // not yet a step
    bool m_curvesDiffer = false;
};

// Calls `body` with each run of the surface, its planes not read, on all cores.
bool ForEachRun(const DevelopSurface& surface, const CRowSteps::Step& body, const Progress& progress = {});

} // namespace orv
