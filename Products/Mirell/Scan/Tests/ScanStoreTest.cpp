#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Scan/Run/CScanStore.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

class ScanStoreTest : public CatalogTest {
protected:
    ScanStoreTest() { Open(); }
    [[nodiscard]] QString Folder() const { return home.path() + u"/scans"_s; }
    [[nodiscard]] QStringList Names() const { return QDir(Folder()).entryList(QDir::Files | QDir::Hidden); }
    CScanStore MakeStore(const QString& name, int number, uint32_t format = orv::FormatId("TIFF"))
    {
        return {*data, ScanTarget{Folder(), name, format, {}, {}}, number, [this](const QString&) { return ifTaken; }};
    }
    static orv::CDIBPtr MakePage(uint8_t grey)
    {
        orv::CDIBPtr page = orv::CDIBFactory::GetInstance()->GetGrayDIB(30, 20);
        std::memset(page->GetBits(), grey, page->GetImageBytes());
        return page;
    }
    static int GreyOf(const QString& path, int page = 0)
    {
        const auto image = orv::OpenImageShared(path);
        image->SetCurrentPage(page);
        return image->Decode({}) ? image->GetPagePreviewDIB()->GetPixel(5, 5).green : -1;
    }

    std::optional<CScanStore::IfTaken> ifTaken = CScanStore::IfTaken::KeepBoth;
};

} // namespace

TEST_F(ScanStoreTest, NoPageTakesTheNameOfAnotherPicture)
{
    using enum CScanStore::IfTaken;
    struct {
        std::optional<CScanStore::IfTaken> answer;
        size_t files;
        int oldGrey; // of what has the name afterwards
    } const cases[] = {{KeepBoth, 2, 10}, {Skip, 1, 10}, {Replace, 1, 90}, {std::nullopt, 2, 10}};
    for (const auto& [answer, files, oldGrey] : cases) {
        ifTaken = answer;
        QDir(Folder()).removeRecursively();
        const auto first = MakeStore(u"a*b ###"_s, 7).StorePage(MakePage(10));
        ASSERT_TRUE(first) << first.error().message;
        EXPECT_EQ(orv::GetFileNamePart(*first), u"a-b 007.tif"_s);
        ASSERT_TRUE(data->GetEntryForPath(*first)->SetRating(4));
        const auto second = MakeStore(u"a*b ###"_s, 7).StorePage(MakePage(90));
        ASSERT_TRUE(second) << second.error().message;
        EXPECT_EQ(second->isEmpty(), answer == Skip);
        EXPECT_EQ(size_t(Names().size()), files);
        EXPECT_EQ(GreyOf(*first), oldGrey);
        if (second->isEmpty())
            continue;
        EXPECT_EQ(GreyOf(*second), 90);
        EXPECT_EQ(data->GetEntryForPath(*second)->GetRating(LoadMode::CatalogAgain), 0); // they're the first one's
    }
}

TEST_F(ScanStoreTest, PagesBecomeOneFileInTheirOrder)
{
    CScanStore store = MakeStore(u"../../Page #"_s, 1);
    const auto one = store.StorePage(MakePage(10)), two = store.StorePage(MakePage(90));
    ASSERT_TRUE(one && two);
    EXPECT_EQ(store.GetNextNumber(), 3);
    EXPECT_EQ(Names().size(), 2); // nothing leads out of the folder
    const auto whole = MakeStore({}, 1).StoreTogether({*two, *one}, {});
    ASSERT_TRUE(whole) << whole.error().message;
    EXPECT_EQ(orv::OpenImageShared(*whole)->GetPageCount(), 2);
    EXPECT_EQ(GreyOf(*whole, 0), 90);
    EXPECT_EQ(GreyOf(*whole, 1), 10);

    ASSERT_TRUE(orv::ReplaceFile(*one, "no picture"));
    EXPECT_FALSE(MakeStore(u"broken"_s, 1).StoreTogether({*two, *one}, {}));
    EXPECT_EQ(Names().size(), 3); // no part of it is left
}
