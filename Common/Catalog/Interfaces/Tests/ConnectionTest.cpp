#include "Common/Catalog/Interfaces/CDBFieldSetInterface.h"
#include "Common/Catalog/Interfaces/Tests/TestCatalog.h"

#include <QFile>

using enum CatalogResult;

namespace {

TEST(CDBConnection, MakesACatalogThatOpensAgain)
{
    TestCatalog catalog;
    QFile version(catalog.Folder() + "/ver.bin");
    ASSERT_TRUE(version.open(QIODevice::ReadOnly));
    EXPECT_EQ(version.readAll().toHex(), "010000001400000000000000");

    CollectionClass<CDBFieldSetFieldRec> fields;
    EXPECT_EQ(catalog.Get<CDBFieldSetInterface>().GetFieldSetFieldList(fields), Success);
    ASSERT_EQ(fields.GetCount(), 412U);

    // Catalogs of all programs agree on these ids: some from every group of the list.
    struct {
        int64_t id;
        const char* column;
        int64_t table;
        int32_t clientID;
        FieldKind kind;
    } const cases[] = {
        {1, "FOLDER_ID", 0, 0, FieldKind::ID},
        {28, "KEYWORDS", 0, 22, FieldKind::MultiStringList},
        {41, "COL00041", 1, 56, FieldKind::Memo},
        {47, "COL00047", 1, 63, FieldKind::SingleLookupList},
        {101, "COL00101", 2, 124, FieldKind::SingleLookupList},
        {143, "COL00143", 3, 172, FieldKind::Rational},
        {150, "COL00150", 4, 180, FieldKind::Memo},
        {314, "COL00314", -1, 349, FieldKind::Memo},
        {366, "COL00366", 5, 516, FieldKind::MultiStringList},
        {373, "MDDIRTY", 0, 0, FieldKind::ID},
        {386, "COL00386", -1, 223, FieldKind::Memo},
        {389, "LABEL", 0, 31, FieldKind::Memo},
        {402, "COL00402", 3, 177, FieldKind::Rational},
        {409, "COL00409", 1, 488, FieldKind::Memo},
        {412, "FACEEBDPD", 0, 45, FieldKind::Boolean},
    };
    for (const auto& expected : cases) {
        const CDBFieldSetFieldRec* field = fields.Find(expected.id);
        ASSERT_TRUE(field);
        EXPECT_EQ(field->COL_NAME, expected.column);
        EXPECT_EQ(field->FS_TABL_ID, expected.table) << expected.column;
        EXPECT_EQ(field->CLIENT_ID, expected.clientID) << expected.column;
        EXPECT_EQ(field->DATA_TYPE, expected.kind) << expected.column;
    }
}

TEST(CDBConnection, TellsWhyACatalogDoesntOpen)
{
    TestCatalog catalog;
    CDBConnection other;
    EXPECT_EQ(other.Connect(catalog.folder.path() + "/nowhere", CatalogAccess::Shared), CatalogNotFound);
    EXPECT_EQ(other.Connect(catalog.folder.path(), CatalogAccess::Shared), CatalogNotFound);
    EXPECT_EQ(other.Connect(catalog.Folder() + "/Config.dbf", CatalogAccess::Shared), NotAFolder);
    EXPECT_EQ(other.Connect(catalog.Folder(), CatalogAccess::Exclusive), CatalogBusy);
    EXPECT_EQ(other.CreateCatalog(catalog.Folder(), false, false), CatalogExists);
    EXPECT_EQ(other.Get<CDBAssetInterface>(), nullptr);
}

} // namespace
