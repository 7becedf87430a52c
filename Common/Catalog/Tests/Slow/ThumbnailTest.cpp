#include "Common/Catalog/Browse/CCatalogWriter.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Tests/CatalogFixture.h"

#include <QBuffer>

#include <thread>

using namespace std::chrono_literals;

namespace {

class ThumbnailTest : public CatalogTest {
protected:
    void Write(const QString& name, int size, QColor colour) const
    {
        QImage picture(size, size, QImage::Format_RGB32);
        picture.fill(colour);
        ASSERT_TRUE(picture.save(home.filePath(name)));
    }
};

TEST_F(ThumbnailTest, TheOldOneOfAPictureThatIsReplacedMeanwhileIsNotKept)
{
    Write(u"pictures/a.png"_s, 9000, Qt::blue); // takes a second to decode
    Write(u"b.png"_s, 400, Qt::red);
    Open();
    Scan();
    const DirEntryRefCountPtr picture = Entry("a.png");
    const orv::FileTime scanned = GetScanned(*picture);
    {
        const std::jthread others([&] {
            std::this_thread::sleep_for(150ms);
            std::filesystem::rename(home.filePath(u"b.png"_s).toStdString(), Pictures("a.png"));
            picture->GetModifiedTime(LoadMode::File);
            EXPECT_TRUE(CBrowseAndScanManager::ScanEntries(*data, CDirRefTable({picture}), {}, {}));
        });
        EXPECT_FALSE(MakeThumbnail(*picture, {600, 600}, {}).isNull());
    }
    QImage blue(240, 240, QImage::Format_RGB32);
    blue.fill(Qt::blue);
    QBuffer encoded;
    ASSERT_TRUE(blue.save(&encoded, "PNG"));
    data->GetCatalogWriter()->StoreThumbnail(picture, {encoded.data(), blue.size()}, scanned); // a scan's better one
    data->GetCatalogWriter()->WaitUntilStored();
    EXPECT_GT(MakeThumbnail(*picture, {200, 200}, {}).pixelColor(5, 5).red(), 240);
}

} // namespace
