#include "Products/Mirell/BatchRename/Names/RenameRules.h"

using namespace Qt::StringLiterals;
using Params = CBatchFileRenameParams;

namespace {

QString Apply(const Params::Settings& rule, const QString& name, int number = 0)
{
    Params params;
    params.rules = {{Params::TemplateRule()}, {rule}};
    return ApplyRules(params, {.name = name, .number = number, .detectedStart = 42});
}

} // namespace

TEST(RenameRules, ChangeNamesAsTheySay)
{
    using enum Params::AddLocation;
    using enum Params::StripSpacesType;
    using Case = Params::CaseChangeType;
    using Start = Params::RemoveStart;
    using End = Params::RemoveEnd;
    const struct {
        Params::Settings rule;
        QString name, expected;
    } cases[]{
        {Params::TemplateRule{.pattern = u"IMG_####"_s, .fixedValue = 7}, u"photo.jpg"_s, u"IMG_0007.jpg"_s},
        {Params::TemplateRule{.numberingStartAt = Params::NumberingStart::AutoDetect, .pattern = u"#"_s}, u"a.b.c"_s,
            u"42.c"_s},
        {Params::TemplateRule{.pattern = u"x.*"_s}, u"photo"_s, u"x.photo"_s},
        {Params::TemplateRule{.pattern = {}}, u"photo."_s, u"photo."_s},
        {Params::CaseChangeRule{Case::TitleCase, Case::AllLower}, u"my HOLIDAY photo.JPG"_s, u"My Holiday Photo.jpg"_s},
        {Params::CaseChangeRule{Case::NoChange, Case::AllUpper}, u"archive.tar.gz"_s, u"archive.tar.GZ"_s},
        {Params::RemoveRule{.numberToRemove = 4}, u"IMG_0042.jpg"_s, u"0042.jpg"_s},
        {Params::RemoveRule{.numberToRemove = 2, .reverse = true}, u"abcdef.jpg"_s, u"abcd.jpg"_s},
        {Params::RemoveRule{.numberToRemove = 1}, u"😀a.jpg"_s, u"a.jpg"_s},
        {Params::RemoveRule{.numberToRemove = 1, .removeFromPosition = 0}, u"a.jpg"_s, u"a.jpg"_s},
        {Params::RemoveRule{.startDelimiter = u"("_s,
             .endDelimiter = u")"_s,
             .start = Start::StartDelimiter,
             .end = End::EndDelimiter},
            u"photo (1).jpg"_s, u"photo .jpg"_s},
        {Params::RemoveRule{.startDelimiter = u"("_s,
             .endDelimiter = u")"_s,
             .removeDelimiters = false,
             .start = Start::StartDelimiter,
             .end = End::EndDelimiter},
            u"photo (1).jpg"_s, u"photo ().jpg"_s},
        {Params::RemoveRule{.startDelimiter = u"-"_s,
             .endDelimiter = u"-"_s,
             .start = Start::StartDelimiter,
             .end = End::EndDelimiter},
            u"a-b-c.jpg"_s, u"ac.jpg"_s},
        {Params::SearchReplaceRule{u"img"_s, u"pic"_s}, u"IMG_1.img"_s, u"pic_1.img"_s},
        {Params::SearchReplaceRule{u"jpg"_s, u"png"_s, true, true}, u"a.jpg"_s, u"a.png"_s},
        {Params::AddRule{.stringToAdd = u"_x"_s, .location = Suffix}, u"photo.jpg"_s, u"photo_x.jpg"_s},
        {Params::AddRule{.stringToAdd = u"-"_s, .location = Index, .addIndex = 3}, u"photo.jpg"_s, u"ph-oto.jpg"_s},
        {Params::AddRule{.stringToAdd = u"-"_s, .location = Index, .addIndex = 0}, u"photo.jpg"_s, u"photo.jpg"_s},
        {Params::AddRule{.stringToAdd = u"XY"_s, .overwriteExistingName = true}, u"photo.jpg"_s, u"XYoto.jpg"_s},
        {Params::AddRule{.stringToAdd = u"xy"_s, .addBeforeText = u"a"_s, .location = BeforeText, .reverse = true},
            u"a1a2.jpg"_s, u"a1axy2.jpg"_s},
        {Params::StripSpacesRule{}, u"a  \u3000b.jpg"_s, u"ab.jpg"_s},
        {Params::StripSpacesRule{RemoveConsecutive}, u"a   b.jpg"_s, u"a b.jpg"_s},
        {Params::StripSpacesRule{ReplaceWith, u"a/b"_s}, u"1 2.jpg"_s, u"1a-b2.jpg"_s},
        {Params::StripSpacesRule{TrimTrailing}, u" a b .jpg"_s, u"a b.jpg"_s},
    };
    for (const auto& [rule, name, expected] : cases)
        EXPECT_EQ(Apply(rule, name), expected) << rule.index() << qPrintable(name);
    EXPECT_EQ(
        ApplyRules({{}, {{Params::TemplateRule{.pattern = u"Rome #"_s}}}}, {.name = u"2024.05"_s, .isFolder = true}),
        u"Rome 1");
}

TEST(RenameRules, FindTheTemplateInAName)
{
    const std::tuple<QString, QString, int> cases[]{{u"IMG_0042.jpg"_s, u"IMG_####"_s, 42}, {u"7.jpg"_s, u"#"_s, 7},
        {u"Holiday.png"_s, u"Holiday###"_s, 0}, {u"2023_IMG_12.jpg"_s, uR"(2023_IMG_##)"_s, 12},
        {u"a#1*.jpg"_s, uR"(a\##\*)"_s, 1}, {u"20271231123456.jpg"_s, u"20271#########"_s, 231123456}};
    for (const auto& [name, pattern, start] : cases) {
        const DetectedTemplate found = DetectTemplate(name, false);
        EXPECT_EQ(found.pattern, pattern);
        EXPECT_EQ(found.start, start);
    }
}

TEST(RenamePresets, KeepEveryRuleAndRefuseWhatIsDamaged)
{
    Params params;
    params.GetTemplate() = {Numbering::Letters, Params::NumberingStart::AutoDetect, u"Möwe ##"_s, 9};
    params.rules.push_back({Params::AddRule{.stringToAdd = u"x"_s, .location = Params::AddLocation::AfterText}});
    params.resolveNamingConflicts = Params::ResolveType::Auto;
    const QJsonObject stored = params.ToJson();
    Params read;
    ASSERT_EQ(read.FromJson(stored), orv::PresetResult::Done);
    EXPECT_EQ(read, params);

    const auto damaged = [&](const QString& key, const QJsonValue& value) {
        QJsonObject own = stored;
        QJsonArray rules = own[u"RenameRules"].toArray();
        QJsonObject first = rules[0].toObject();
        first[key] = value;
        rules[0] = first;
        own[u"RenameRules"] = rules;
        return own;
    };
    for (const QJsonObject& own : {damaged(u"RuleEnabled"_s, 1), damaged(u"FixedValue"_s, 3.5),
             damaged(u"NumberingStyle"_s, u"use_letters"_s), damaged(u"RuleType"_s, u"ADD_RULE"_s), QJsonObject()})
        EXPECT_EQ(read.FromJson(own), orv::PresetResult::BadKey);
    EXPECT_EQ(read, params);
    EXPECT_EQ(read.FromJson(damaged(u"FixedValue"_s, 3.0)), orv::PresetResult::Done);
}
