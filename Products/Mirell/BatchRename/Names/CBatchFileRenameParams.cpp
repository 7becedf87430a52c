// How presets keep the rules: each with the name of its kind.
#include "Products/Mirell/BatchRename/Names/CBatchFileRenameParams.h"

#include "Common/Presets/JsonFields.h"

#include <QJsonArray>

using namespace orv;
using namespace Qt::StringLiterals;
using Params = CBatchFileRenameParams;

namespace {

constexpr std::array s_kinds{"TEMPLATE_RULE", "CASE_CHANGE_RULE", "REMOVE_RULE", "SEARCH_REPLACE_RULE", "ADD_RULE",
    "STRIP_SPACES_RULE"}; // in the order of Params::Settings
constexpr std::array s_resolve{"ASK", "SKIP", "AUTO"};
constexpr std::array s_cases{"NO_CHANGE", "ALL_LOWER", "ALL_UPPER", "TITLE_CASE"};

template<class Self, class Visitor>
void VisitFields(Self& rule, Visitor& visit)
{
    using Rule = std::remove_const_t<Self>;
    if constexpr (std::is_same_v<Rule, Params::TemplateRule>) {
        visit("NumberingStyle", rule.numberingStyle, std::array{"USE_NUMBERS", "USE_LETTERS"});
        visit("NumberingStartAt", rule.numberingStartAt, std::array{"FIXED_VALUE", "AUTO_DETECT"});
        visit("Template", rule.pattern);
        visit("FixedValue", rule.fixedValue);
    } else if constexpr (std::is_same_v<Rule, Params::CaseChangeRule>) {
        visit("NameCaseChangeType", rule.name, s_cases);
        visit("ExtCaseChangeType", rule.extension, s_cases);
    } else if constexpr (std::is_same_v<Rule, Params::RemoveRule>) {
        visit("NumberToRemove", rule.numberToRemove);
        visit("RemoveFromPosition", rule.removeFromPosition);
        visit("StartDelimiter", rule.startDelimiter);
        visit("EndDelimiter", rule.endDelimiter);
        visit("RemoveDelimiters", rule.removeDelimiters);
        visit("RemoveStartType", rule.start, std::array{"POSITION", "START_DELIMITER"});
        visit("RemoveEndType", rule.end, std::array{"COUNT", "END_DELIMITER", "UNTIL_END"});
        visit("Reverse", rule.reverse);
        visit("IncludeExtension", rule.includeExtension);
        visit("CaseSensitive", rule.caseSensitive);
    } else if constexpr (std::is_same_v<Rule, Params::SearchReplaceRule>) {
        visit("SearchFor", rule.searchFor);
        visit("ReplaceWith", rule.replaceWith);
        visit("CaseSensitive", rule.caseSensitive);
        visit("IncludeExtension", rule.includeExtension);
    } else if constexpr (std::is_same_v<Rule, Params::AddRule>) {
        visit("StringToAdd", rule.stringToAdd);
        visit("AddAfterText", rule.addAfterText);
        visit("AddBeforeText", rule.addBeforeText);
        visit("AddPositionType", rule.location, std::array{"PREFIX", "SUFFIX", "INDEX", "BEFORE_TEXT", "AFTER_TEXT"});
        visit("AddIndex", rule.addIndex);
        visit("Reverse", rule.reverse);
        visit("IncludeExtension", rule.includeExtension);
        visit("OverwriteExistingName", rule.overwriteExistingName);
        visit("CaseSensitive", rule.caseSensitive);
    } else {
        visit("StripSpacesType", rule.type,
            std::array{"REMOVE_ALL", "TRIM_TRAILING", "REMOVE_CONSECUTIVE", "REPLACE_WITH"});
        visit("ReplaceWith", rule.replaceWith);
    }
}

template<size_t... Kinds>
Params::Settings MakeRule(size_t kind, std::index_sequence<Kinds...>)
{
    Params::Settings rule;
    static_cast<void>(((kind == Kinds && (rule.emplace<Kinds>(), true)) || ...));
    return rule;
}

std::optional<Params::RenameRule> ReadRule(const QJsonObject& object)
{
    JsonFieldReader reader(object);
    size_t kind = 0;
    Params::RenameRule rule;
    reader("RuleType", kind, s_kinds);
    reader("RuleEnabled", rule.isEnabled);
    rule.settings = MakeRule(kind, std::make_index_sequence<s_kinds.size()>());
    std::visit([&](auto& own) { VisitFields(own, reader); }, rule.settings);
    return reader.isGood ? std::optional(rule) : std::nullopt;
}

} // namespace

QJsonObject CBatchFileRenameParams::ToJson() const
{
    QJsonArray list;
    for (const RenameRule& rule : rules) {
        JsonFieldWriter writer;
        writer("RuleType", rule.settings.index(), s_kinds);
        writer("RuleEnabled", rule.isEnabled);
        std::visit([&](const auto& own) { VisitFields(own, writer); }, rule.settings);
        list << writer.object;
    }
    JsonFieldWriter writer;
    writer("WarnExtentionChanges", warnExtensionChanges, s_resolve);
    writer("AutoResloveNamingConflicts", resolveNamingConflicts, s_resolve);
    writer.object[u"Version"] = CORVPreset::MakeVersion(1, 0);
    writer.object[u"RenameRules"] = list;
    return writer.object;
}

PresetResult CBatchFileRenameParams::FromJson(const QJsonObject& own)
{
    if (const PresetResult version = CORVPreset::ReadVersion(own, 1); !Succeeded(version))
        return version;
    CBatchFileRenameParams read;
    read.rules.clear();
    JsonFieldReader reader(own);
    reader("WarnExtentionChanges", read.warnExtensionChanges, s_resolve);
    reader("AutoResloveNamingConflicts", read.resolveNamingConflicts, s_resolve);
    for (const QJsonValue each : own[u"RenameRules"].toArray())
        if (const auto rule = ReadRule(each.toObject()); rule && read.rules.size() < MostRules)
            read.rules.push_back(*rule);
        else
            return PresetResult::BadKey;
    if (!reader.isGood || read.rules.empty() || !std::holds_alternative<TemplateRule>(read.rules[0].settings))
        return PresetResult::BadKey;
    *this = std::move(read);
    return PresetResult::Done;
}
