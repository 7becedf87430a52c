// CFilterParams: what a filter run needs to know. Each filter has a kind of its own, derived from CFilterParamsOf.
//
//     struct CGammaParams : CFilterParamsOf<CGammaParams> {
//         double m_gamma = 1;
//         auto Settings() const { return std::tie(m_gamma); }
//     };
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <memory>
#include <tuple>

namespace orv {

class CFilterParams {
public:
    virtual ~CFilterParams() = default;

    virtual void Reset() = 0;                                                 // to the values of a new object
    [[nodiscard]] virtual bool IsEqual(const CFilterParams* other) const = 0; // the same kind with the same settings
    [[nodiscard]] virtual std::unique_ptr<CFilterParams> Clone() const = 0;

    // Pictures in formats that the filter doesn't know are converted, and the result back.
    bool m_convertFormat = true;

    // Settings in pixels are meant for the whole picture; this is the size of what is filtered, relative to it.
    float m_pixelScale = 1;

    // Answers false to stop the run. Several runs of one task share its range of 0 to 1.
    Progress m_progress;
    double m_progressStart = 0, m_progressEnd = 1;

    // For ParallelRows: what a run reports is mapped into the range, in percent.
    [[nodiscard]] Progress ProgressFunction() const
    {
        if (!m_progress)
            return {};
        return [this](int done, int total) {
            const double part = double(done) / total;
            return m_progress(int((m_progressStart + part * (m_progressEnd - m_progressStart)) * 100), 100);
        };
    }
};

template<typename Kind>
class CFilterParamsOf : public CFilterParams {
public:
    void Reset() override { Self() = Kind(); }
    [[nodiscard]] bool IsEqual(const CFilterParams* other) const override
    {
        const auto* same = dynamic_cast<const Kind*>(other);
        return same && same->Settings() == Self().Settings();
    }
    [[nodiscard]] std::unique_ptr<CFilterParams> Clone() const override { return std::make_unique<Kind>(Self()); }

private:
    Kind& Self() { return static_cast<Kind&>(*this); }
    const Kind& Self() const { return static_cast<const Kind&>(*this); }
};

// Settings for another filter that a run consists of: it reports, and is stopped, as the run is.
template<typename Kind>
[[nodiscard]] Kind StepOf(const CFilterParams& run)
{
    Kind step;
    step.m_progress = run.m_progress;
    step.m_progressStart = run.m_progressStart;
    step.m_progressEnd = run.m_progressEnd;
    return step;
}

} // namespace orv
