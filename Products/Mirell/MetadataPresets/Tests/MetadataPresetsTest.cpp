#include "Common/Metadata/MetadataValue.h"
#include "Products/Mirell/MetadataPresets/CMetadataPreset.h"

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

TEST(MetadataPresets, RefuseOtherFiles)
{
    for (const char* other : {"", "<xml/>",
             "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
             "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'/></x:xmpmeta>"})
        EXPECT_FALSE(CMetadataPreset::FromDocument(other)) << other;
}

} // namespace
