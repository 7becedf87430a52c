#include "Common/ZozuDez/Develop/DevelopScope.h"

#include "Common/PImage/Develop/Lenses/LensDatabase.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/Develop/Settings/RawDefaults.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/UIControls/Presets/PresetDialogs.h"
#include "Common/ZozuDez/Develop/CDevelopPreview.h"
#include "Common/ZozuDez/Develop/CDevelopSettingsDlg.h"
#include "Common/ZozuDez/Develop/DevelopCrop.h"
#include "Common/ZozuDez/Develop/DevelopGroupTable.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>
#include <QMimeData>
#include <QPointer>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

const QString MimeType = u"application/x-mirell-develop-settings"_s;
const QString LastUsedValue = u"Last used"_s;

bool HoldsAny(const QString& text, DevelopGroupSelection groups)
{
    CDevelopParams params;
    DevelopGroupSelection found;
    return DeserializeDevelopParams(text, params, &found) && found.HasAny(groups);
}

// Red eyes are where they are in one picture alone.
DevelopGroupSelection ForOthers(DevelopGroupSelection groups)
{
    return groups & ~DevelopGroupSelection{DevelopGroup::RedEye};
}

void AddRawDefaultItems(QMenu& menu, CDevelopSession& session, const DevelopScope& scope, QWidget* owner)
{
    const auto done = [&session, owner](bool isStored) {
        session.ReloadDefaults();
        if (!isStored)
            MirellMessageBox(owner, Str(150003, "The default couldn't be stored. It holds until the program ends."));
    };
    menu.addSeparator();
    menu.addAction(Str(150004, "Make this the default for RAW files"),
        [=, &session] { done(SaveGenericRawSettings(scope.groups, session.GetParams())); });
    menu.addAction(
        Str(150005, "Forget my default for RAW files"), [=] { done(RemoveGenericRawSettings(scope.groups)); });
}

// The clipboard deletes it once something else is copied. Asking the clipboard itself would wait for the program that
// has filled it.
QPointer<QMimeData> s_copied;

} // namespace

bool ApplyDevelopText(CDevelopPreview& preview, const QString& text, DevelopGroupSelection groups, const QString& name)
{
    CDevelopSession& session = preview.Session();
    CDevelopParams params = session.GetDefaults();
    DevelopGroupSelection found;
    if (!DeserializeDevelopParams(text, params, &found) || !found.HasAny(groups))
        return false;
    CDevelopLensDistortionParams& lens = params.LensDistortion;
    const AutoLensCorrectionParams theirs = std::exchange(lens.Auto, session.GetParams().LensDistortion.Auto);
    if (lens.IsAutoCorrectionEnabled) {
        if (lens.Auto.m_lensModel.isEmpty())
            lens.Auto = session.GetPicture().lens;
        TakeLensChoice(theirs, lens.Auto);
    }
    const DevelopGroupSelection taken = found & groups;
    if (taken.Has(DevelopGroup::Crop) && session.IsOpen()) { // it was drawn on a picture of another shape
        session.Settle();
        CDevelopParams all = session.GetParams();
        TakeGroups(all, params, taken);
        FitCropTo(all, session.GetPicture());
        params = std::move(all);
    }
    session.Apply(params, taken, name);
    preview.ShowMessage(name);
    return true;
}

void ShowScopeMenu(CDevelopPreview& preview, const DevelopScope& scope, QWidget* below)
{
    CDevelopSession& session = preview.Session();
    QMenu menu(below);
    if (scope.presets != CORVPreset::PRESET_DEVELOP_GROUP_NOPRESET) {
        const std::vector<PresetPtr> presets = CORVPresetManager::Instance().GetPresets(scope.presets);
        for (const PresetPtr& preset : presets) {
            QAction* item = menu.addAction(QString(preset->GetName()).replace(u'&', u"&&"_s),
                [&preview, preset] { ApplyDevelopPreset(preview, preset); });
            item->setCheckable(true);
            item->setChecked(static_cast<const CDevelopPreset&>(*preset).MatchesParams(session.GetParams()));
        }
        menu.addSeparator();
        menu.addAction(Str(150006, "Save as preset…"), [&] { SaveDevelopPreset(preview, scope, below); });
        if (!presets.empty())
            menu.addAction(Str(150007, "Manage presets…"), [&] { ManagePresets(below, scope.presets); });
        menu.addSeparator();
    }
    const QString asksWhat = scope.title.isEmpty() ? u"…"_s : QString();
    menu.addAction(Str(27281, "Copy settings") + asksWhat, [&] { CopyScope(preview, scope, below); })
        ->setEnabled(!ForOthers(scope.groups).IsEmpty());
    menu.addAction(Str(27275, "Paste settings"), [&] { PasteScope(preview, scope); })
        ->setEnabled(HoldsAny(GetCopiedDevelopSettings(), scope.groups));
    menu.addAction(Str(150008, "Apply the last used settings"), [&] { ApplyLastUsedSettings(preview, scope); })
        ->setEnabled(!GetLastUsedSettings().isEmpty());
    menu.addSeparator();
    const QString revert = Str(27274, "Go back to the settings at opening");
    menu.addAction(revert, [&] { session.Apply(session.GetLoadedParams(), scope.groups, revert); });
    menu.addAction(Str(150009, "Reset"), [&] { ResetScope(session, scope); });
    if (scope.hasRawDefault && session.IsRaw())
        AddRawDefaultItems(menu, session, scope, below);
    menu.exec(below->mapToGlobal(QPoint(0, below->height())));
}

void ApplyDevelopPreset(CDevelopPreview& preview, const PresetPtr& preset)
{
    const auto* develop = dynamic_cast<const CDevelopPreset*>(preset.get());
    if (develop && preview.Session().IsOpen()
        && !ApplyDevelopText(preview, develop->GetSettingsText(), DevelopGroupSelection::All(),
            Str(27272, "Preset “%1”").arg(preset->GetName())))
        preview.ShowMessage(Str(150010, "The preset “%1” holds no settings that can be read").arg(preset->GetName()));
}

PresetPtr SaveDevelopPreset(CDevelopPreview& preview, const DevelopScope& scope, QWidget* owner)
{
    const CDevelopParams params = preview.Session().GetParams();
    CORVPresetManager& manager = CORVPresetManager::Instance();
    CDevelopSettingsDlg dialog(owner, Str(150011, "Save as preset"), Str(150014, "Save"));
    dialog.AskForPresetName(scope.presets);
    if (scope.title.isEmpty())
        dialog.OfferChoice();
    if (dialog.exec() != QDialog::Accepted)
        return nullptr;
    const QString name = dialog.GetPresetName();
    const DevelopGroupSelection groups = scope.title.isEmpty() ? dialog.GetSelection() : ForOthers(scope.groups);
    const PresetPtr existing = manager.FindPresetByName(name, scope.presets);
    const auto preset
        = std::static_pointer_cast<CDevelopPreset>(existing ? existing : manager.CreatePreset(name, scope.presets));
    const QString before = preset->GetSettingsText();
    preset->SetParams(params, groups);
    const PresetResult result = existing ? manager.SavePreset(preset) : manager.AddPreset(preset);
    if (!Succeeded(result))
        preset->SetSettingsText(before);
    if (!ReportPresetResult(owner, result, name))
        return nullptr;
    preview.ShowMessage(Str(27445, "Preset “%1” saved").arg(name));
    return existing ? nullptr : preset;
}

void ResetScope(CDevelopSession& session, const DevelopScope& scope)
{
    session.Apply(session.GetDefaults(), scope.groups,
        scope.title.isEmpty() ? Str(27409, "Reset settings") : Str(27983, "Reset %1").arg(scope.title));
}

std::optional<DevelopGroupSelection> AskWhatToCopy(QWidget* owner, std::optional<DevelopGroupSelection> selected)
{
    CDevelopSettingsDlg dialog(owner, Str(27281, "Copy settings"), Str(150017, "Copy"));
    dialog.OfferChoice(selected);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.GetSelection()) : std::nullopt;
}

void CopyDevelopSettings(const CDevelopParams& params, DevelopGroupSelection groups)
{
    s_copied = new QMimeData;
    s_copied->setData(MimeType, SerializeDevelopParams(params, groups).toUtf8());
    QGuiApplication::clipboard()->setMimeData(s_copied);
}

bool HasCopiedDevelopSettings()
{
    return s_copied;
}

QString GetCopiedDevelopSettings()
{
    return s_copied ? QString::fromUtf8(s_copied->data(MimeType)) : QString();
}

void CopyScope(CDevelopPreview& preview, const DevelopScope& scope, QWidget* owner)
{
    const CDevelopParams params = preview.Session().GetParams();
    const auto groups = scope.title.isEmpty() ? AskWhatToCopy(owner) : ForOthers(scope.groups);
    if (!groups)
        return;
    CopyDevelopSettings(params, *groups);
    preview.ShowMessage(Str(150018, "Settings copied"));
}

void PasteScope(CDevelopPreview& preview, const DevelopScope& scope)
{
    if (!ApplyDevelopText(preview, GetCopiedDevelopSettings(), scope.groups, Str(27275, "Paste settings")))
        preview.ShowMessage(Str(150019, "The clipboard holds no such settings"));
}

void RememberLastUsedSettings(const CDevelopParams& params, DevelopGroupSelection groups)
{
    GetDevelopKey().SetString(LastUsedValue, SerializeDevelopParams(params, groups));
}

QString GetLastUsedSettings()
{
    return GetDevelopKey().GetString(LastUsedValue, {});
}

void ApplyLastUsedSettings(CDevelopPreview& preview, const DevelopScope& scope)
{
    if (!ApplyDevelopText(preview, GetLastUsedSettings(), scope.groups, Str(26127, "Earlier settings applied")))
        preview.ShowMessage(Str(150020, "No such settings were used before"));
}

} // namespace orv
