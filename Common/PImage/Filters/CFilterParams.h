// CFilterParams: what a filter run needs to know. Each filter has a kind of its own, derived from CFilterParamsOf.
//
//     struct CGammaParams : CFilterParamsOf<CGammaParams> {
//         double m_gamma = 1;
//         FieldList Fields() override { return {{"Gamma", m_gamma, 0.1, 10}}; }
//     };
//
// The list of fields is all that equality, settings texts and recorded actions (StoredFields.h) know of a kind.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/FilterField.h"
#include "Common/Threads/Parallel.h"

#include <memory>

namespace orv {

class CFilterParams {
public:
    virtual ~CFilterParams() = default;

    virtual void Reset() = 0; // to the values of a new object
    [[nodiscard]] virtual std::unique_ptr<CFilterParams> Clone() const = 0;

    // Every setting, in the order in which they are stored. They point into this object.
    [[nodiscard]] virtual FieldList Fields() = 0;
    [[nodiscard]] FieldList FieldsToRead() const { return const_cast<CFilterParams*>(this)->Fields(); }

    [[nodiscard]] bool IsEqual(const CFilterParams* other) const; // the same kind with the same settings
    void Clamp();                                                 // all numbers into their ranges

    // By key, for sliders and switches. Nothing, or false, when the kind has no such number.
    [[nodiscard]] std::optional<double> GetNumber(std::string_view key) const;
    bool SetNumber(std::string_view key, double value);

    // Pictures in formats that the filter doesn't know are converted, and the result back.
    bool m_convertFormat = true;

    // Settings in pixels are meant for the whole picture; this is the size of what is filtered, relative to it.
    // A preview sets it and leaves the settings alone: the filters scale their lengths themselves.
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
    [[nodiscard]] std::unique_ptr<CFilterParams> Clone() const override { return std::make_unique<Kind>(Self()); }

private:
    Kind& Self() { return static_cast<Kind&>(*this); }
    const Kind& Self() const { return static_cast<const Kind&>(*this); }
};

// What a filter's Run works with: a copy whose numbers can be trusted.
template<typename Kind>
[[nodiscard]] Kind Clamped(const CFilterParams& params)
{
    Kind copy = static_cast<const Kind&>(params);
    copy.Clamp();
    return copy;
}

// Settings for another filter that a run consists of: it reports within this part of the run, and is stopped with it.
template<typename Kind>
[[nodiscard]] Kind StepOf(const CFilterParams& run, double from = 0, double to = 1)
{
    Kind step;
    step.m_progress = run.m_progress;
    step.m_progressStart = run.m_progressStart + from * (run.m_progressEnd - run.m_progressStart);
    step.m_progressEnd = run.m_progressStart + to * (run.m_progressEnd - run.m_progressStart);
    return step;
}

// The same for plain functions.
[[nodiscard]] Progress PartOf(Progress whole, double from, double to);

} // namespace orv
