#include "Common/ZozuDez/Actions/Filters/RecordedPages.h"

#include "Common/PImage/Filters/Blur/CTiltShift.h"
#include "Common/PImage/Filters/Distortion/CDistortionCorrection.h"
#include "Common/PImage/Filters/Frames/CVignette.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/Filters/CEffectAction.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"

namespace orv {

namespace {

// What each picture gets anew is left out of the values.
void KeepWhatWasSet(CFilterParams& params, const FilterValues& values)
{
    params.m_progress = {};
    if (auto* vignette = dynamic_cast<CVignetteParams*>(&params);
        vignette && vignette->m_operation == VignetteBackground::Blur)
        vignette->m_setting1 = values.Int("Strength");
    if (auto* tiltShift = dynamic_cast<CTiltShiftParams*>(&params))
        tiltShift->m_blur = float(values["BlurStrength"]);
    if (auto* lens = dynamic_cast<CDistortionCorrectionParams*>(&params)) {
        lens->m_autoLensCorrection = values["AutoEnabled"] != 0;
        lens->m_autoTCACorrection = values["TCAEnabled"] != 0;
        lens->m_pLensModifier = {};
        lens->m_lensProfile = {.m_cameraMaker = values.Text("CameraMaker"),
            .m_cameraModel = values.Text("CameraModel"),
            .m_lensModel = values.Text("CameraLens"),
            .m_focalLength = values["FocalLength"]};
    }
}

} // namespace

std::shared_ptr<CFilterAction> ActionOfEffect(const FilterDescription& page, const FilterValues& values, QSize picture)
{
    std::unique_ptr<CFilterParams> params = page.MakeParams(values, picture);
    if (!params)
        return nullptr;
    const CFilterParams& wanted = *params;
    const auto make = [&](const ActionKind& kind) {
        auto action = std::dynamic_pointer_cast<CEffectAction>(kind.Create());
        const CFilterParams* usual = action ? &action->GetParams() : nullptr;
        return usual && typeid(*usual) == typeid(wanted) ? action : nullptr;
    };
    const ActionKind* namesake = FindActionKind(QString::fromLatin1(page.info.name));
    std::shared_ptr<CEffectAction> action = namesake ? make(*namesake) : nullptr;
    for (const ActionKind& kind : GetFilterRows())
        if (!action)
            action = make(kind);
    if (action) {
        KeepWhatWasSet(*params, values);
        action->SetParams(std::move(params));
    }
    return action;
}

void TeachFilterActions(CUndoRedoFactory& table)
{
    table.Register<CUndoRedoParamFilter>([](const CUndoRedoParamFilter& step) -> std::shared_ptr<CEditAction> {
        const FilterDescription* page = FindFilterDescription(step.page.toStdString());
        const std::optional<FilterValues> values = page ? page->Read(step.settingsText) : std::nullopt;
        std::shared_ptr<CFilterAction> action;
        for (const auto make : {ActionOfPageKind, ActionOfColours, ActionOfAddition, ActionOfEffect})
            if (values && !action)
                action = make(*page, *values, step.imageSize);
        if (values && !action)
            action = ActionOfAnyPage(*page, *values);
        if (action)
            action->SetRecord(step);
        return action;
    });
}

} // namespace orv
