#include "Common/ZozuDez/Develop/DevelopScope.h"

#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/Develop/Settings/RawDefaults.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/PresetDialogs.h"
#include "Common/ZozuDez/Develop/CDevelopPreview.h"
#include "Common/ZozuDez/Develop/DevelopGroupTable.h"

#include <QCheckBox>
#include <QClipboard>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QMimeData>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

const QString MimeType = u"application/x-mirell-develop-settings"_s;
const QString LastUsedValue = u"Last used"_s;

// What suits other pictures too, until the person chooses otherwise.
DevelopGroupSelection s_chosenGroups = (GetTabGroups(DevelopTab::Tune) | GetTabGroups(DevelopTab::Detail))
    & ~DevelopGroupSelection{DevelopGroup::TuningBrushes, DevelopGroup::TuningGradients,
        DevelopGroup::TuningRadialGradients, DevelopGroup::DetailBrushes, DevelopGroup::DetailGradients,
        DevelopGroup::DetailRadialGradients};

std::optional<DevelopGroupSelection> AskForGroups(QWidget* owner, const QString& title, const QString& action)
{
    CMirellDialog dialog(owner, title, 640);
    auto* columns = new QHBoxLayout;
    dialog.Body()->addLayout(columns);
    std::vector<std::pair<QCheckBox*, DevelopGroupSelection>> checks;
    for (const DevelopTab tab : AllDevelopTabs) {
        auto* column = new QVBoxLayout;
        columns->addLayout(column);
        column->addWidget(Heading(GetTabTitle(tab)));
        for (const DevelopGroupInfo& group : GetDevelopGroups())
            if (group.tab == tab && !group.groups.IsEmpty()) {
                auto* check = new QCheckBox(Str(group.title));
                check->setChecked(s_chosenGroups.HasAny(group.groups));
                column->addWidget(check);
                checks.emplace_back(check, group.groups);
            }
        column->addStretch();
    }
    const auto chosen = [&] {
        DevelopGroupSelection groups;
        for (const auto& [check, selects] : checks)
            groups = check->isChecked() ? groups | selects : groups;
        return groups;
    };
    QPushButton* accept = dialog.SetAction(action);
    for (const auto& [check, selects] : checks)
        QObject::connect(check, &QCheckBox::toggled, accept, [&] { accept->setEnabled(!chosen().IsEmpty()); });
    if (dialog.exec() != QDialog::Accepted)
        return {};
    return s_chosenGroups = chosen();
}

// False when the text holds nothing of these groups.
bool ApplyText(CDevelopPreview& preview, const QString& text, DevelopGroupSelection groups, const QString& name)
{
    CDevelopSession& session = preview.Session();
    CDevelopParams params = session.GetDefaults();
    DevelopGroupSelection found;
    if (!DeserializeDevelopParams(text, params, &found) || !found.HasAny(groups))
        return false;
    // What was measured for another picture's lens doesn't fit this one.
    const AutoLensCorrectionParams& own = session.GetParams().LensDistortion.Auto;
    params.LensDistortion.Auto
        = own.m_lensModel.isEmpty() && params.LensDistortion.IsAutoCorrectionEnabled ? session.GetPicture().lens : own;
    session.Apply(params, found & groups, name);
    preview.ShowMessage(name);
    return true;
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

} // namespace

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
    menu.addAction(Str(27281, "Copy settings"), [&] { CopyScope(preview, scope, below); });
    menu.addAction(Str(27275, "Paste settings"), [&] { PasteScope(preview, scope); });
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
        && !ApplyText(preview, develop->GetSettingsText(), DevelopGroupSelection::All(),
            Str(27272, "Preset “%1”").arg(preset->GetName())))
        preview.ShowMessage(Str(150010, "The preset “%1” holds no settings that can be read").arg(preset->GetName()));
}

void SaveDevelopPreset(CDevelopPreview& preview, const DevelopScope& scope, QWidget* owner)
{
    const CDevelopParams params = preview.Session().GetParams();
    CORVPresetManager& manager = CORVPresetManager::Instance();
    const QString title = Str(150011, "Save as preset");
    const auto groups = scope.title.isEmpty() ? AskForGroups(owner, title, Str(150012, "Next")) : scope.groups;
    if (!groups)
        return;
    const auto name = AskForName(owner,
        {.title = title,
            .label = Str(150013, "Name"),
            .action = Str(150014, "Save"),
            .refused = CORVPreset::s_refusedCharacters.toString(),
            .maxChars = CORVPreset::s_longestName});
    if (!name)
        return;
    const PresetPtr existing = manager.FindPresetByName(*name, scope.presets);
    if (existing
        && MirellMessageBox(owner, Str(150015, "There is a preset “%1” already. Replace it?").arg(*name),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(150016, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    const auto preset
        = std::static_pointer_cast<CDevelopPreset>(existing ? existing : manager.CreatePreset(*name, scope.presets));
    const QString before = preset->GetSettingsText();
    preset->SetParams(params, *groups);
    const PresetResult result = existing ? manager.SavePreset(preset) : manager.AddPreset(preset);
    if (!Succeeded(result))
        preset->SetSettingsText(before);
    if (ReportPresetResult(owner, result, *name))
        preview.ShowMessage(Str(27445, "Preset “%1” saved").arg(*name));
}

void ResetScope(CDevelopSession& session, const DevelopScope& scope)
{
    session.Apply(session.GetDefaults(), scope.groups,
        scope.title.isEmpty() ? Str(27409, "Reset settings") : Str(27983, "Reset %1").arg(scope.title));
}

void CopyScope(CDevelopPreview& preview, const DevelopScope& scope, QWidget* owner)
{
    const CDevelopParams params = preview.Session().GetParams();
    const auto groups
        = scope.title.isEmpty() ? AskForGroups(owner, Str(27281, "Copy settings"), Str(150017, "Copy")) : scope.groups;
    if (!groups)
        return;
    auto* data = new QMimeData;
    data->setData(MimeType, SerializeDevelopParams(params, *groups).toUtf8());
    QGuiApplication::clipboard()->setMimeData(data);
    preview.ShowMessage(Str(150018, "Settings copied"));
}

void PasteScope(CDevelopPreview& preview, const DevelopScope& scope)
{
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    if (!data
        || !ApplyText(preview, QString::fromUtf8(data->data(MimeType)), scope.groups, Str(27275, "Paste settings")))
        preview.ShowMessage(Str(150019, "The clipboard holds no such settings"));
}

void RememberLastUsedSettings(const CDevelopParams& params)
{
    GetDevelopKey().SetString(LastUsedValue, SerializeDevelopParams(params, ~GetTabGroups(DevelopTab::Repair)));
}

QString GetLastUsedSettings()
{
    return GetDevelopKey().GetString(LastUsedValue, {});
}

void ApplyLastUsedSettings(CDevelopPreview& preview, const DevelopScope& scope)
{
    if (!ApplyText(preview, GetLastUsedSettings(), scope.groups, Str(26127, "Earlier settings applied")))
        preview.ShowMessage(Str(150020, "No such settings were used before"));
}

} // namespace orv
