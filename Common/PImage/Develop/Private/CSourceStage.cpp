#include "Common/PImage/Develop/Private/CSourceStage.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Develop/Private/DevelopPass.h"
#include "Common/PImage/Develop/Private/MovePixels.h"
#include "Common/PImage/Filters/Distortion/CDistortionCorrection.h"
#include "Common/PImage/Filters/Tone/CVignetteCorrection.h"
#include "Common/PImage/Targeting/CPixelTargetingMask.h"

namespace orv {

CDIBPtr CSourceStage::Prepare(const DevelopJob& job, const CDIBPtr& source)
{
    const CDevelopParams& params = job.params;
    const Raw& raw = job.settings.raw;
    CDIBPtr picture = m_reduced.Get(job, source, job.size, [&] {
        const CDIBPtr deep = Needed(IP_ConvertPixelFormat(source, FormatRGBA64, job.Part(0, 0.05)));
        const bool spreads = job.isSeeThrough && !IP_IsFullyTransparent(deep); // else no colours would be left
        return Reduced(spreads ? WithColoursSpread(deep) : deep, job.size);
    });
    if (params.HasVignetteCorrection()) {
        picture = m_even.Get(job, picture, params.Vignette, raw, [&] {
            auto vignette = job.Step<CVignetteCorrectionParams>(0.05, 0.1);
            vignette.m_strength = params.Vignette.Strength;
            vignette.m_radius = params.Vignette.Radius;
            vignette.m_isLinear = bool(raw);
            vignette.m_whiteLevel = raw ? raw->whiteLevel : 65535;
            return Needed(CVignetteCorrection().Apply(picture, vignette));
        });
    }
    // Those of a RAW file only show once it has colours: the pass takes them.
    if (const auto& fringes = params.ChromaticAberration; !raw && fringes.Active && fringes.DefringeStrength > 0) {
        picture = m_defringed.Get(
            job, picture, fringes.DefringeStrength, fringes.DefringeRadius, fringes.DefringeColor, job.scale, [&] {
                auto defringe = job.Step<CDistortionCorrectionParams>(0.1, 0.15);
                defringe.m_defringeStrength = fringes.DefringeStrength;
                defringe.m_defringeRadius = fringes.DefringeRadius;
                defringe.m_defringeColor = fringes.DefringeColor;
                return Needed(CDistortionCorrection().Apply(picture, defringe));
            });
    }
    return params.HasCloneHealStrokes() ? Repair(job, picture) : picture;
}

CDIBPtr CSourceStage::Repair(const DevelopJob& job, const CDIBPtr& source)
{
    const QStringList& strokes = job.params.CloneHeal.Strokes;
    Repaired done{source, {}, source};
    for (const Repaired& kept : m_repaired)
        if (kept.source == source && kept.strokes.size() > done.strokes.size()
            && kept.strokes == strokes.mid(0, kept.strokes.size()))
            done = kept;

    const Progress progress = job.Part(0.15, 0.2);
    const auto goOnTo = [&](qsizetype count) {
        if (done.strokes.size() < count)
            done.result = Needed(CDIBFactory::GetInstance()->Clone(done.result));
        for (qsizetype i = done.strokes.size(); i < count; ++i) {
            if (progress && !progress(int(i), int(strokes.size())))
                throw DevelopStopped();
            ApplyRepairStroke(*done.result, strokes[i], job.settings.raw.get());
            done.strokes << strokes[i];
        }
        return done;
    };
    if (!job.keeps)
        return goOnTo(strokes.size()).result;
    if (done.strokes.size() < strokes.size()) {
        m_repaired[1] = goOnTo(strokes.size() - 1);
        m_repaired[0] = goOnTo(strokes.size());
    }
    return done.result;
}

// They look at the undeveloped picture, so that an adjustment doesn't move its own target.
TargetingMasks CSourceStage::GetTargetingMasks(const DevelopJob& job, const CDIBPtr& prepared)
{
    TargetingMasks masks;
    CDIBPtr base;
    for (const auto [slot, entry] : CollectWeighted(job.params)) {
        masks[slot] = entry->TargetingMask;
        if (masks[slot] || !entry->Targeting.IsActive())
            continue;
        if (!base) {
            base = m_base.Get(job, prepared, job.settings.raw, [&] {
                const CDevelopParams neutral;
                return Needed(
                    MakePass({neutral, job.settings.raw.get()}).Run({prepared, job.size, prepared->GetRect()}));
            });
        }
        PixelTargetingMaskParams targeting = entry->Targeting;
        targeting.LumaRadius = std::max(int(float(targeting.LumaRadius) * job.scale + 0.5F), 1);
        BuildToneRangeTables(targeting);
        masks[slot] = m_targeting[slot].Get(job, base, targeting, [&] {
            return Needed(CPixelTargetingMask(targeting).Compute(
                base, CPixelTargetingMask::Feathering::On, {}, job.Part(0.2, 0.2)));
        });
    }
    return masks;
}

} // namespace orv
