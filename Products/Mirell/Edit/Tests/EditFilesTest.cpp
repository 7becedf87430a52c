#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/ImageHistogram.h"
#include "Common/PImage/Measure.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/LayeredFile.h"
#include "Common/RImage/SaveImageAs.h"
#include "Products/Mirell/Edit/CAutoLevelsCommand.h"
#include "Products/Mirell/Edit/EditSource.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

CDIBPtr MakePage(QSize size, PixelFormat format)
{
    return IP_ConvertPixelFormat(
        FromQImage(MakeTestPicture(size.width(), size.height()).convertToFormat(QImage::Format_RGB32)), format);
}

struct EditFiles : testing::Test {
    QString WriteTiff(const std::vector<CDIBPtr>& pages)
    {
        const QString path = folder.filePath(u"<scan> 写真.tif"_s);
        ImageSaver saver;
        EXPECT_EQ(saver.Open(FormatId("TIFF"), path), PlugInOk);
        for (const CDIBPtr& page : pages)
            EXPECT_EQ(saver.WritePage({.pixels = page}), PlugInOk);
        EXPECT_EQ(saver.Close(), PlugInOk);
        return path;
    }
    Result<LoadedPicture> Load(const QString& path, int page)
    {
        return LoadDocument(*data.GetEntryForPath(path), page, {}, {});
    }

    QTemporaryDir folder, catalog;
    CDataManager data{{catalog.filePath(u"Catalog"_s)}};
};

TEST_F(EditFiles, APageOfAnyDepthComesInWholeAndGoesBackBetweenTheOthers)
{
    const CDIBPtr cover = MakePage({20, 10}, FormatBGR24);
    for (const PixelFormat format : {FormatGray1, FormatGray8, FormatGray16, FormatPalette8, FormatRGBA64})
        for (const QSize size : {QSize(1, 1), QSize(33, 17)}) {
            SCOPED_TRACE(format);
            const CDIBPtr page = MakePage(size, format);
            const QString path = WriteTiff({cover, page, cover});
            const auto loaded = Load(path, 1);
            ASSERT_TRUE(loaded);
            EXPECT_TRUE(IP_PixelsEqual(FlattenDocument(loaded->document), IP_ConvertToAlphaFormat(page)));

            SaveAsParams params;
            params.sourcePath = path;
            params.page = loaded->source.page;
            params.document = std::make_shared<DocumentState>(loaded->document);
            ASSERT_TRUE(SaveImageAs(params));
            EXPECT_TRUE(IP_PixelsEqual(Load(path, 1)->pixels, loaded->pixels));
            EXPECT_TRUE(IP_PixelsEqual(Load(path, 2)->pixels, IP_ConvertToAlphaFormat(cover)));
        }
}

TEST_F(EditFiles, TheLensIsTheOneThatTheCatalogKnows)
{
    const QString path = folder.filePath(u"a.jpg"_s);
    ASSERT_TRUE(MakeTestPicture(20, 10).save(path));
    ASSERT_EQ(QProcess::execute(u"exiv2"_s, {u"-Mset Exif.Image.Make Camera"_s, path}), 0);
    ASSERT_TRUE(data.ConnectCatalog());
    const DirEntryRefCountPtr entry = data.GetEntryForPath(path);
    MetadataValue lens; // as it comes from a maker's note
    lens.SetFromText(&data.GetFieldDefinition(MDSF_EXIF_LENSMODEL), u"35mm"_s);
    ASSERT_TRUE(entry->SetMetadata(MDSF_EXIF_LENSMODEL, lens, StoreMode::Record));
    const auto loaded = Load(path, 0);
    ASSERT_TRUE(loaded && loaded->source.camera);
    EXPECT_EQ(loaded->source.camera->lensModel, u"35mm"_s);
}

TEST_F(EditFiles, AGreyPictureIsSavedInColourOnlyWhenItHasGotSome)
{
    for (const auto& [grey, colour] : {std::pair{FormatGray8, FormatBGRA32}, {FormatGray16, FormatRGBA64}})
        for (const PixelFormat shown : {grey, colour}) {
            SaveAsParams params;
            params.sourcePath = WriteTiff({MakePage({33, 17}, grey)});
            DocumentState document = Load(params.sourcePath, 0)->document;
            document.layers = Load(WriteTiff({MakePage({33, 17}, shown)}), 0)->document.layers;
            params.document = std::make_shared<DocumentState>(document);
            for (const uint32_t format : {FormatId("TIFF"), FormatId("ORVC")}) {
                params.targetPath = format == FormatId("ORVC") ? folder.filePath(u"layers.orvc"_s) : params.sourcePath;
                params.targetFormat = format;
                ASSERT_TRUE(SaveImageAs(params));
                const auto saved = Load(params.targetPath, 0);
                EXPECT_TRUE(IP_PixelsEqual(saved->pixels, FlattenDocument(document)));
                EXPECT_EQ(saved->document.pixelFormat == grey, shown == grey);
            }
            const CDIBPtr erased = CDIBFactory::GetInstance()->Clone(document.layers.front().GetImage());
            std::memset(erased->GetScanLine(3), 0, size_t(erased->GetBytesPerPixel()));
            document.layers.front().SetImage(erased);
            const QString rescued = folder.filePath(u"rescued.orvc"_s);
            ASSERT_EQ(SaveLayeredFile(document, rescued), PlugInOk);
            EXPECT_EQ(Load(rescued, 0)->document.pixelFormat == grey, shown == grey);
            QFile::remove(rescued);
        }
}

TEST_F(EditFiles, AutomaticLevelsKeepEveryPageAndItsDepthOrTheOldFile)
{
    QImage dull(64, 4, QImage::Format_RGBX64);
    for (int y = 0; y < dull.height(); ++y)
        for (int x = 0; x < dull.width(); ++x)
            dull.setPixelColor(x, y, QColor(100 + x, 90 + x, 80 + x));
    const QString path = WriteTiff(
        {IP_ConvertPixelFormat(FromQImage(dull), FormatRGBA64), IP_ConvertPixelFormat(FromQImage(dull), FormatBGR24)});
    const QByteArray before = *ReadWholeFile(path);
    EXPECT_EQ(RewriteWithAutoLevels(path, nullptr, [](int page, int) { return page == 0; }), PlugInCancelled);
    EXPECT_EQ(*ReadWholeFile(path), before);

    ASSERT_EQ(RewriteWithAutoLevels(path, nullptr), PlugInOk);
    for (const int page : {0, 1}) {
        const CDIBPtr pixels = Load(path, page)->pixels;
        EXPECT_EQ(pixels->Is16BitPerChannel(), page == 0);
        EXPECT_LT(ToQImage(pixels).pixelColor(0, 0).green(), 8);
        EXPECT_GT(ToQImage(pixels).pixelColor(63, 0).green(), 247);
    }
}

} // namespace
