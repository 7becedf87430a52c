#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"

#include <QListWidget>
#include <QTest>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

TEST(MetadataFieldTree, HoldsWhatIsOfferedAndTheGroupsAboveIt)
{
    const MetadataFieldTree tree([](const FieldInfo& field) { return field.tag == MDSF_EXIF_MODEL; });
    const int camera = GetFieldInfo(MDSF_EXIF_MODEL).group;
    ASSERT_EQ(tree.GetRoot().children.size(), 1u);
    EXPECT_TRUE(tree.FindField(camera, MDSF_EXIF_MODEL));
    EXPECT_FALSE(tree.FindField(tree.GetRoot().children[0].group, MDSF_EXIF_MODEL)) << "it stands one group deeper";
    EXPECT_FALSE(tree.FindField(GetFieldInfo(MDSF_DB_RATING).group, MDSF_DB_RATING));
}

TEST(PropertyPicker, KeepsTheOrderDropsWhatIsNotOfferedAndInsertsBehindTheSelectedOne)
{
    constexpr METADATA_TAG hidden = 16, unknown = 9999;
    CGenericPropertyPickerDialog picker(nullptr, {}, [](const FieldInfo& field) { return field.tag != MDSF_FILE_NAME; },
        {MDSF_EXIF_MODEL, hidden, MDSF_FILE_NAME, unknown, MDSF_DB_RATING});
    EXPECT_THAT(picker.GetOrderedFields(), ElementsAre(MDSF_EXIF_MODEL, MDSF_DB_RATING));

    picker.findChild<QListWidget*>()->setCurrentRow(0, QItemSelectionModel::ClearAndSelect);
    picker.SetFields({MDSF_DB_RATING, MDSF_EXIF_MODEL, MDSF_DB_LABEL});
    EXPECT_THAT(picker.GetOrderedFields(), ElementsAre(MDSF_EXIF_MODEL, MDSF_DB_LABEL, MDSF_DB_RATING));
}

} // namespace
