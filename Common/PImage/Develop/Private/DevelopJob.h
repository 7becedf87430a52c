// DevelopJob: one rendering, as its stages see it. CMemo: what a stage keeps for the next one.
#pragma once

#include "Common/PImage/Develop/DevelopRenderSettings.h"
#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"

namespace orv {

struct DevelopStopped { };

// Filters answer nothing when they were stopped or found no memory; either ends the rendering.
[[nodiscard]] inline CDIBPtr Needed(CDIBPtr picture)
{
    if (!picture)
        throw DevelopStopped();
    return picture;
}

struct DevelopJob {
    DevelopJob(QSize source, const CDevelopParams& params, const DevelopRenderSettings& settings);

    const CDevelopParams& params;
    const DevelopRenderSettings& settings;
    bool keeps;
    QSize size;  // of the source when it is reduced
    float scale; // of that to the picture for which the settings are meant
    DevelopGeometry geometry;
    bool isSeeThrough = false; // the source is, in places

    [[nodiscard]] Progress Part(double from, double to) const { return PartOf(params.ProgressFunction(), from, to); }
    template<typename Kind>
    [[nodiscard]] Kind Step(double from, double to) const
    {
        auto step = StepOf<Kind>(params, from, to);
        step.m_pixelScale = scale;
        return step;
    }
};

// The keys are all that the value depends on.
template<typename Value, typename... Keys>
class CMemo {
public:
    template<typename Make>
    [[nodiscard]] Value Get(const DevelopJob& job, const Keys&... keys, const Make& make)
    {
        if (m_kept && m_kept->first == std::tie(keys...))
            return m_kept->second;
        Clear();
        Value value = make();
        if (job.keeps)
            m_kept.emplace(std::tuple(keys...), value);
        return value;
    }
    void Clear() { m_kept.reset(); }

private:
    std::optional<std::pair<std::tuple<Keys...>, Value>> m_kept;
};

} // namespace orv
