#include "Products/Mirell/DevelopMode/MergeSettings.h"

#include "Common/Catalog/Model/CDevelopedMarks.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/GetShotInfo.h"
#include "Common/PImage/Develop/Lenses/CXMLLensMappingSettings.h"
#include "Common/PImage/Develop/Lenses/LensDatabase.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/DevelopCrop.h"

using namespace orv;

namespace {

void FitLens(const IDirEntry& picture, CDevelopParams& params, bool isNew)
{
    CDevelopLensDistortionParams& lens = params.LensDistortion;
    const bool mayCorrectAlways = isNew && !CXMLLensMappingSettings::GetInstance().GetAllMappings().empty();
    const bool needsProfile = lens.Active && lens.IsAutoCorrectionEnabled && lens.Auto.m_cameraModel.isEmpty();
    if (!needsProfile && !mayCorrectAlways)
        return;
    const ShotInfo shot = GetShotInfo(picture);
    const auto mapping = CXMLLensMappingSettings::GetInstance().GetMapping(LensProfileMapping::Key::Of(shot));
    if (mayCorrectAlways && mapping && mapping->autoApply)
        lens.Active = lens.IsAutoCorrectionEnabled = true;
    if (lens.Active && lens.IsAutoCorrectionEnabled)
        ApplyLensProfileDefaults(shot, lens);
}

} // namespace

Result<MergedSettings> MergeSettings(const DirEntryRefCountPtr& picture, const GivenSettings& given)
{
    const CDevelopParams defaults = GetDevelopDefaults(picture->IsRaw());
    CDevelopParams params = defaults, source = defaults;
    const QString own = given.areOnTop ? QString() : CImageProxyUtil::GetSettings(*picture);
    if (!own.isEmpty() && !DeserializeDevelopParams(own, params))
        return Failure(Str(301020, "The settings that “%1” has can't be read, and stay as they are.")
                           .arg(picture->GetDisplayName())
                           .toStdString());
    DevelopGroupSelection found;
    if (!DeserializeDevelopParams(given.areOwn ? own : given.text, source, &found))
        return Failure(Str(301021, "The settings to be given can't be read.").toStdString());

    const CDevelopParams before = params;
    const DevelopGroupSelection taken = found & given.groups;
    const AutoLensCorrectionParams theirs = std::exchange(source.LensDistortion.Auto, params.LensDistortion.Auto);
    TakeGroups(params, source, taken);
    FitLens(*picture, params, IsOnlyTurned(before, defaults) && !given.areOnTop);
    if (taken.HasAny({DevelopGroup::LensDistortion}) && source.LensDistortion.IsAutoCorrectionEnabled)
        TakeLensChoice(theirs, params.LensDistortion.Auto);
    if (params.ChangesGeometry() && !given.areOnTop)
        FitCropTo(params, GetUndevelopedSize(*picture));
    const CDevelopParams untouched(picture->IsRaw() ? CDevelopParams::Defaults::Raw : CDevelopParams::Defaults::Plain);
    return MergedSettings{AreStoredAlike(params, untouched) ? QString() : SerializeDevelopParams(params),
        !AreStoredAlike(params, before)};
}
