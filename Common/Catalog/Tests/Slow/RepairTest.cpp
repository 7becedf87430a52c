// A catalog whose files were cut or lost while the program didn't run.
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tests/CatalogFixture.h"

using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

TEST_F(CatalogTest, GoesOnWithWhatIsWholeAndSaysWhatIsLost)
{
    WritePicture("below/a.jpg");
    WritePicture("below/last.jpg", 70);
    Open();
    ASSERT_TRUE(Entry("below/a.jpg")->SetRating(4) && Entry("below/last.jpg")->SetRating(5));
    Scan();
    Close();
    const fs::path root = home.path().toStdString(), catalog = root / "catalog";
    fs::copy(catalog, root / "whole");

    constexpr int64_t Half = 0, All = 1 << 30, Gone = -1;
    const struct {
        const char* file;
        int64_t cut;
        bool keepsLast = true;
    } cases[] = {{"Config.dbf", 30}, {"Config.dbf", Gone}, {"Asset.dbf", 100, false}, {"Folder.dbf", Half},
        {"Folder.dbf", Gone}, {"Face.dbf", All}, {"AssetExif.dbf", Gone}, {"../catalog.dbin", Half}};
    for (const auto& [file, cut, keepsLast] : cases) {
        SCOPED_TRACE(testing::Message() << file << " " << cut);
        fs::remove_all(catalog);
        fs::copy(root / "whole", catalog);
        const auto size = int64_t(fs::file_size(catalog / file));
        fs::resize_file(catalog / file, cut == Half ? size / 2 : size - std::clamp<int64_t>(cut, 0, size));
        if (cut == Gone)
            fs::remove(catalog / file);

        Open();
        EXPECT_THAT(data->GetConnectError().toStdString(), HasSubstr(fs::path(file).filename().string()));
        Scan();
        EXPECT_EQ(Entry("below/a.jpg")->GetRating(LoadMode::CatalogAgain), 4);
        EXPECT_EQ(Find({.ratings = {5}}).size(), keepsLast ? 1 : 0);
        Close();
        Open();
        EXPECT_EQ(data->GetConnectError().toStdString(), "") << "once is enough";
        Close();
        CDBConnectionCore core;
        CatalogFindings found;
        ASSERT_TRUE(Succeeded(core.Connect(orv::FromFileBytes(catalog.native()), CatalogAccess::ReadOnly)));
        EXPECT_TRUE(Succeeded(CheckCatalog(core.Tables(), found)));
        EXPECT_THAT(found.faults + found.leftovers, ElementsAre());
    }

    fs::resize_file(catalog / "Asset.dbf", 0);
    CDataManager refused({orv::FromFileBytes(catalog.native())});
    EXPECT_FALSE(refused.ConnectCatalog());
    EXPECT_THAT(refused.GetConnectError().toStdString(), HasSubstr("Asset.dbf"));
}

} // namespace
