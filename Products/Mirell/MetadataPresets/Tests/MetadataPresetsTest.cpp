#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Settings/COptions.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/MetadataPresets/CMetadataPresetForm.h"
#include "Products/Mirell/MetadataPresets/CMetadataPresetsMainDlg.h"

#include <QComboBox>
#include <QLineEdit>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

TEST(MetadataPresets, ComeBackFromSettingsAndDocuments)
{
    CMetadataPreset preset;
    for (size_t i = 0; i < preset.values.size(); i += 2)
        preset.values[i].text = i % 4 ? QString() : u"Größe & <%1>"_s.arg(i);
    for (size_t i = 0; i < preset.values.size(); ++i)
        if (CMetadataPreset::GetFields()[i].kind == CMetadataPreset::Field::Kind::Date)
            preset.values[i] = {.isDated = true, .date = ParseMetadataDate(u"2024-02-29T13:05:09")};

    EXPECT_TRUE(CMetadataPresets::Save(u"Press"_s, preset));
    EXPECT_TRUE(CMetadataPresets::Exists(u"press"_s));
    EXPECT_EQ(CMetadataPresets::Load(u"Press"_s), preset);
    EXPECT_EQ(CMetadataPreset::FromDocument(preset.ToDocument()), preset);
    EXPECT_FALSE(CMetadataPresets::Save(uR"(a\b)"_s, preset)) << "that would be two";
    EXPECT_TRUE(CMetadataPresets::Remove(u"Press"_s));
    EXPECT_FALSE(CMetadataPresets::Exists(u"Press"_s));
}

TEST(MetadataPresets, TemplatesOfTheBatchToolBringTheirChoicesAlong)
{
    const auto items = CMetadataFieldDefn::GetBuiltIn(MDSF_IPTC_URGENCY).GetLookupItems();
    const auto fields = CMetadataPreset::GetFields();
    const auto urgency = std::ranges::find(fields, MDSF_IPTC_URGENCY, &CMetadataPreset::Field::tag) - fields.begin();
    const orv::RegKey key(
        orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + uR"(\BatchSetMetadata\Templates\Holidays)"_s);
    for (const auto& [place, text] :
        {std::pair(size_t{1}, items.at(1).VALUE), {items.size(), u"*"_s}, {items.size() + 1, QString()}}) {
        key.SetDWORD(u"BatchSetMetadataIptcUrgency"_s, uint32_t(place));
        EXPECT_EQ(CMetadataPresets::Load(u"Holidays"_s).values[size_t(urgency)].text, text);
    }
    EXPECT_TRUE(CMetadataPresets::Remove(u"Holidays"_s));
}

TEST(MetadataPresets, RefuseOtherFiles)
{
    for (const char* other : {"", "<xml/>",
             "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
             "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'/></x:xmpmeta>"})
        EXPECT_FALSE(CMetadataPreset::FromDocument(other)) << other;
}

TEST(MetadataPresets, TheWindowShowsTheChosenOne)
{
    const QStringList names{u"Anna"_s, u"Bert"_s};
    const auto fields = CMetadataPreset::GetFields();
    const auto author = std::ranges::find(fields, MDSF_DB_AUTHOR, &CMetadataPreset::Field::tag);
    for (const QString& name : names) {
        CMetadataPreset preset;
        preset.values[size_t(author - fields.begin())].text = name;
        ASSERT_TRUE(CMetadataPresets::Save(name, preset));
    }
    const CDataManager data({});
    CMetadataPresetsMainDlg dialog(nullptr, data);
    const QList<QLineEdit*> texts = dialog.findChildren<QLineEdit*>();
    const auto shown = std::ranges::find(
        texts, data.GetFieldDefinition(MDSF_DB_AUTHOR).GetDisplayName(), &QLineEdit::accessibleName);
    ASSERT_NE(shown, texts.end());
    auto* list = dialog.findChild<CPresetControl*>()->findChild<QComboBox*>();
    for (const int row : {0, 1, 0, 1}) {
        Q_EMIT list->activated(row);
        EXPECT_EQ((*shown)->text(), names[row]);
        EXPECT_EQ(dialog.GetChosenPresetName(), names[row]);
    }
}

TEST(MetadataPresets, TakeWholeStories)
{
    const CDataManager data({});
    CMetadataPreset preset;
    const CMetadataPresetForm form(data, preset);
    const QList<QLineEdit*> texts = form.findChildren<QLineEdit*>();
    const auto notes
        = std::ranges::find(texts, data.GetFieldDefinition(MDSF_DB_NOTES).GetDisplayName(), &QLineEdit::accessibleName);
    ASSERT_NE(notes, texts.end());
    const QString story(50'000, u'x');
    (*notes)->insert(story);
    EXPECT_NE(std::ranges::find(preset.values, u"*"_s + story, &CMetadataPreset::Value::text), preset.values.end());
}

} // namespace
