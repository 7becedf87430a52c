#include "Products/Mirell/Export/ExportPresets.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/CEITCCXMLParser.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

const QString s_name = u"ExportPreset_%1"_s, s_state = u"ExportPresetState_%1"_s, s_lastUsed = u"LastUsed"_s;

RegKey Presets()
{
    return RegKey(RegRoot::User, QString::fromUtf16(ApplicationKeyPath) + u"\\Export"_s);
}

RegKey DialogSettings()
{
    return RegKey(RegRoot::User, QString::fromUtf16(ApplicationKeyPath) + u"\\Export\\ExportDlgSettings"_s);
}

} // namespace

std::vector<ExportPresets::Listed> ExportPresets::List()
{
    const RegKey presets = Presets();
    const QStringList names = presets.EnumValues();
    std::vector<Listed> list;
    const auto isListed = [&](const QString& name) {
        return std::ranges::any_of(
            list, [&](const Listed& listed) { return listed.name.compare(name, Qt::CaseInsensitive) == 0; });
    };
    CEITCCXMLParser last;
    if (last.Parse(DialogSettings().GetString(s_lastUsed, {})))
        for (int i = 0;; ++i) {
            QString name;
            bool isTicked = false;
            if (!last.GetStringParameter(s_name.arg(i), name))
                break;
            last.GetBoolParameter(s_state.arg(i), isTicked);
            if (names.contains(name) && !isListed(name))
                list.push_back({name, isTicked});
        }
    const bool isFirst = list.empty();
    const QString usual = Str(22521, "Default");
    for (const QString& name : names)
        if (!isListed(name))
            list.push_back({name, isFirst && name == usual});
    if (list.empty()) {
        Save(usual, {});
        list.push_back({usual, true});
    }
    std::ranges::sort(
        list, [](const Listed& a, const Listed& b) { return QString::localeAwareCompare(a.name, b.name) < 0; });
    return list;
}

void ExportPresets::RememberTicked(const std::vector<Listed>& list)
{
    CEITCCXMLParser last(u"ExportPresetsCurrentlySelected"_s);
    for (int i = 0; i < int(list.size()); ++i) {
        last.SetStringParameter(s_name.arg(i), list[size_t(i)].name);
        last.SetIntParameter(s_state.arg(i), list[size_t(i)].isTicked);
    }
    DialogSettings().SetString(s_lastUsed, last.ToString());
}

std::optional<CExportSettings> ExportPresets::Load(const QString& name)
{
    const auto text = Presets().GetString(name);
    if (!text)
        return {};
    CExportSettings settings;
    settings.ReadText(*text);
    return settings;
}

bool ExportPresets::Save(const QString& name, const CExportSettings& settings)
{
    CRegistryTransaction told;
    Presets().SetString(name, settings.ToText());
    return told.Commit() == RegResult::Done;
}

bool ExportPresets::Delete(const QString& name)
{
    CRegistryTransaction told;
    Presets().DeleteValue(name);
    return told.Commit() == RegResult::Done;
}

std::vector<ExportPresets::Named> ExportPresets::LoadTicked()
{
    std::vector<Named> ticked;
    for (const Listed& listed : List())
        if (auto settings = listed.isTicked ? Load(listed.name) : std::nullopt)
            ticked.push_back({listed.name, *std::move(settings)});
    if (ticked.empty())
        ticked.push_back({Str(22521, "Default"), {}});
    return ticked;
}
