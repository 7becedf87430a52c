#include "Common/ZozuDez/Actions/Filters/CEffectAction.h"

#include "Common/PImage/Develop/Lenses/LensDatabase.h"
#include "Common/PImage/Filters/Distortion/CDistortionCorrection.h"
#include "Common/PImage/Filters/Distortion/CPerspectiveCorrection.h"
#include "Common/PImage/Filters/Looks/CChildhood.h"
#include "Common/PImage/Filters/Noise/CPyramidNLMDenoise.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionKinds.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"

namespace orv {

CEffectAction::CEffectAction(const ActionKind& kind, std::unique_ptr<CFilterParams> params, Render render)
    : CFilterAction(kind)
    , m_pParams(std::move(params))
    , m_render(render)
{
}

QString CEffectAction::GetName() const
{
    constexpr std::array looks{TextId(25742, "Childhood"), TextId(25741, "Faded memory"), TextId(25744, "Old holiday"),
        TextId(25743, "Sunny afternoon"), TextId(25519, "Old slide")};
    if (const auto* childhood = dynamic_cast<const CChildhoodParams*>(m_pParams.get()))
        return Str(looks.at(size_t(std::clamp(childhood->m_filterType, 0, 4))));
    return CFilterAction::GetName();
}

bool CEffectAction::IsLensCorrection() const
{
    return GetKind().element == std::string_view("LensCorrection");
}

std::optional<FilterRun> CEffectAction::MakeRun(CMirellActionStepState& state) const
{
    const std::shared_ptr<CFilterParams> params = m_pParams->Clone();
    const auto camera = state.Document().GetState().cameraSettings;
    if (auto* lens = dynamic_cast<CDistortionCorrectionParams*>(params.get())) {
        if (camera && camera->focalLength > 0)
            lens->m_lensProfile.m_focalLength = camera->focalLength;
        if (AutoLensCorrectionParams profile = lens->m_lensProfile;
            IsLensCorrection() && lens->m_autoLensCorrection && lens->m_strength == 0 && !LookUpLensProfile(profile)) {
            (void)state.Fail(Str(143233, "No profile was found"));
            return {};
        }
    }
    FilterRun run;
    run.render = [render = m_render, params](
                     const CDIBPtr& source, const FilterRenderInfo& info) { return render(source, *params, info); };
    if (const auto perspective = std::dynamic_pointer_cast<const CPerspectiveCorrectionParams>(params))
        run.geometry = [perspective](QSize size) { return CPerspectiveCorrection::GetMove(*perspective, size); };
    return run;
}

CEffectAction::Version CEffectAction::GetVersionToSave() const
{
    const auto* noise = dynamic_cast<const CPyramidNLMDenoiseParams*>(m_pParams.get());
    return {noise && noise->m_preserveDetail != 0 ? 2U : 1U};
}

// Some fields are only stored while others have certain values.
FieldList CEffectAction::Fields(Version version)
{
    FieldList fields = m_pParams->Fields();
    const auto leaveOut = [&](std::initializer_list<std::string_view> keys) {
        std::erase_if(fields, [&](const FilterField& field) {
            return field.Key() && std::ranges::find(keys, std::string_view(field.Key())) != keys.end();
        });
    };
    if (const auto* balance = dynamic_cast<const CWhiteBalanceTintTempParams*>(m_pParams.get());
        balance && balance->m_auto)
        leaveOut({"Temp", "Tint"});
    if (dynamic_cast<const CPyramidNLMDenoiseParams*>(m_pParams.get())) {
        if (version.major < 2)
            leaveOut({"PreserveDetail", "PreserveDetailThreshold"});
        else
            leaveOut({"VisualizeLumaNoise", "VisualizeColorNoise"});
    }
    if (auto* lens = dynamic_cast<CDistortionCorrectionParams*>(m_pParams.get()); lens && IsLensCorrection())
        fields = fields + lens->m_lensProfile.Fields();
    return fields;
}

} // namespace orv
