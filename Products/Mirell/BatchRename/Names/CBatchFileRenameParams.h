// CBatchFileRenameParams: how many files get new names. Its rules are applied one after the other; the first is always
// the template.
#pragma once

#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/Presets/CORVPreset.h"

#include <variant>

// Complete before the class below, whose defaults are made of them.
struct RenameRuleKinds {
    enum class ResolveType { Ask, Skip, Auto };
    enum class NumberingStart { FixedValue, AutoDetect };
    enum class CaseChangeType { NoChange, AllLower, AllUpper, TitleCase };
    enum class RemoveStart { Position, StartDelimiter };
    enum class RemoveEnd { Count, EndDelimiter, UntilEnd };
    enum class AddLocation { Prefix, Suffix, Index, BeforeText, AfterText };
    enum class StripSpacesType { RemoveAll, TrimTrailing, RemoveConsecutive, ReplaceWith };

    struct TemplateRule { // see NameTemplate.h
        Numbering numberingStyle = Numbering::Numbers;
        NumberingStart numberingStartAt = NumberingStart::FixedValue;
        QString pattern = QStringLiteral("*");
        int fixedValue = 1;
        bool operator==(const TemplateRule&) const = default;
    };
    struct CaseChangeRule {
        CaseChangeType name = CaseChangeType::NoChange, extension = CaseChangeType::NoChange;
        bool operator==(const CaseChangeRule&) const = default;
    };
    struct RemoveRule {
        int numberToRemove = 0, removeFromPosition = 1; // the first character is 1
        QString startDelimiter, endDelimiter;
        bool removeDelimiters = true; // with what stands between them
        RemoveStart start = RemoveStart::Position;
        RemoveEnd end = RemoveEnd::Count;
        bool reverse = false; // count and search from the end
        bool includeExtension = false, caseSensitive = false;
        bool operator==(const RemoveRule&) const = default;
    };
    struct SearchReplaceRule {
        QString searchFor, replaceWith; // the second with placeholders
        bool caseSensitive = false, includeExtension = false;
        bool operator==(const SearchReplaceRule&) const = default;
    };
    struct AddRule {
        QString stringToAdd; // with placeholders
        QString addAfterText, addBeforeText;
        AddLocation location = AddLocation::Prefix;
        int addIndex = 1;
        bool reverse = false, includeExtension = false;
        bool overwriteExistingName = false; // in place of as many characters
        bool caseSensitive = false;
        bool operator==(const AddRule&) const = default;
    };
    struct StripSpacesRule {
        StripSpacesType type = StripSpacesType::RemoveAll;
        QString replaceWith = {};
        bool operator==(const StripSpacesRule&) const = default;
    };

    bool operator==(const RenameRuleKinds&) const = default;
};

struct CBatchFileRenameParams : RenameRuleKinds {
    using Settings
        = std::variant<TemplateRule, CaseChangeRule, RemoveRule, SearchReplaceRule, AddRule, StripSpacesRule>;
    struct RenameRule {
        Settings settings;
        bool isEnabled = true;
        bool operator==(const RenameRule&) const = default;
    };

    static constexpr size_t MostRules = 10;
    std::vector<RenameRule> rules{{TemplateRule()}, {SearchReplaceRule(), false}, {CaseChangeRule(), false},
        {AddRule(), false}, {RemoveRule(), false}, {StripSpacesRule(), false}};
    ResolveType warnExtensionChanges = ResolveType::Ask;
    ResolveType resolveNamingConflicts = ResolveType::Ask;

    [[nodiscard]] TemplateRule& GetTemplate() { return std::get<TemplateRule>(rules.front().settings); }

    bool operator==(const CBatchFileRenameParams&) const = default;

    [[nodiscard]] QJsonObject ToJson() const;
    orv::PresetResult FromJson(const QJsonObject& own); // a failure changes nothing
};
