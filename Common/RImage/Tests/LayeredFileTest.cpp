#include "Common/RImage/LayeredFile.h"

#include "Common/LayerEngine/File/CORVCFileFactory.h"
#include "Common/LayerEngine/Tests/TestLayers.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/RImage/WriteMetadata.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

class LayeredFiles : public testing::Test {
protected:
    [[nodiscard]] QByteArray Bytes() const
    {
        QFile file(m_path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    void Write(const QByteArray& bytes) const
    {
        QFile file(m_path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    }

    [[nodiscard]] int ErrorOfLoading() const
    {
        const Result<LayeredFile> file = LoadLayeredFile(m_path);
        return file ? PlugInOk : file.error().code;
    }

    [[nodiscard]] CDIBPtr Shown() const
    {
        Image image(m_path);
        return image.DecodeForSaving() ? image.GetDisplayDIB() : CDIBPtr();
    }

    QTemporaryDir m_folder;
    QString m_path = m_folder.filePath(u"Layers.orvc"_s);
};

TEST_F(LayeredFiles, EverythingComesBackExactly)
{
    for (PixelFormat format : {FormatBGRA32, FormatRGBA64}) {
        const auto document = RichDocument(format);
        document->SetLayerName(0, u"<Himmel> & 空"_s);
        document->SetLayerCameraSettings(0, CameraSettings{.focalLength = 35.5, .iso = 200, .cameraModel = u"Z <6>"_s});
        document->SetLayerMaskEnabled(4, false);
        document->SetGuidelines({{true, 20}, {false, -3}});
        document->AddEmptyLayer(5);
        document->InsertLayer(Patch({700, 90}, QColor(200, 100, 50, 1), {5, 5, 690, 70}), 7);
        document->SetLayerTransform(7, QTransform(0.5, 0.25, -0.25, 0.5, 40, 10));
        document->InsertLayer(Photo({600, 400}), 8);
        document->SetLayerTransform(8, QTransform::fromTranslate(-900, 0));
        document->SetTextLayerSettings(document->DuplicateLayer(5), TextOf({}, 20, {}));
        ASSERT_TRUE(document->BakeLayerTransforms());
        const DocumentState saved = document->GetState();
        QFile::remove(m_path);
        ASSERT_EQ(SaveLayeredFile(saved, m_path), PlugInOk);

        const Result<LayeredFile> file = LoadLayeredFile(m_path, m_folder.path());
        ASSERT_TRUE(file) << file.error().message;
        ASSERT_EQ(file->document.layers.size(), saved.layers.size());
        EXPECT_EQ(file->document.guidelines, saved.guidelines);
        EXPECT_EQ(GetLayerKindsOfFile(m_path).value(), document->GetLayerKindCodes());
        for (size_t i = 0; i < saved.layers.size(); ++i) {
            const CEMLayer &before = saved.layers[i], &after = file->document.layers[i];
            LayerProperties properties = after.GetProperties();
            if (after.IsTextLayer() && after.GetProperties().text->IsEqual(*before.GetProperties().text))
                properties.text = before.GetProperties().text;
            if (after.IsAdjustmentLayer() && properties.adjustment->IsEqual(*before.GetProperties().adjustment))
                properties.adjustment = before.GetProperties().adjustment;
            EXPECT_TRUE(properties == before.GetProperties()) << i;
            EXPECT_TRUE(IP_PixelsEqual(after.GetImage(), before.GetImage())) << i;
            EXPECT_TRUE(before.HasMask() ? IP_PixelsEqual(after.GetMask(), before.GetMask()) : !after.HasMask()) << i;
            EXPECT_EQ(after.HasArchive(), before.HasArchive()) << i;
            EXPECT_EQ(WhichBlank(after.GetMask()), WhichBlank(before.GetMask())) << i;
        }
        EXPECT_TRUE(IP_PixelsEqual(FlattenDocument(file->document), file->flattened));
        EXPECT_TRUE(IP_PixelsEqual(Shown(), FlattenDocument(saved)));
    }
}

TEST_F(LayeredFiles, PlainPicturesSurviveAsLayers)
{
    for (PixelFormat format : {FormatGray1, FormatPalette8, FormatGray8, FormatGray16, FormatBGR24})
        for (const QSize size : {QSize(1, 1), QSize(37, 257)}) {
            QFile::remove(m_path);
            ASSERT_EQ(SaveLayeredFile(DocumentOf({Photo(size, format)})->GetState(), m_path), PlugInOk);
            const CDIBPtr layer = LoadLayeredFile(m_path).value().document.layers.at(0).GetImage();
            EXPECT_TRUE(IP_PixelsEqual(
                IP_ConvertPixelFormat(layer, FormatRGBA64), IP_ConvertPixelFormat(Photo(size, format), FormatRGBA64)))
                << format;
        }
}

TEST_F(LayeredFiles, ToEverybodyElseItIsOnePictureWhoseLayersStay)
{
    SaveAsParams params;
    params.document = std::make_shared<DocumentState>(RichDocument(FormatRGBA64)->GetState());
    params.targetPath = m_path;
    params.mode = SaveAsMode::Silent;
    params.keepDeepLayers = false;
    ASSERT_TRUE(SaveImageAs(params));
    ASSERT_EQ(WriteTextMetadataItem(m_path, u"Rated"_s), MetadataWriteResult::Written);
    EXPECT_NE(RotateImageFile(m_path, 90), PlugInOk);

    Image image(m_path);
    EXPECT_EQ(image.GetPageCount(), 1);
    EXPECT_EQ(image.GetBitsPerPixel(), 32);
    EXPECT_EQ(image.GetMetadataText(), u"Rated"_s);
    ASSERT_TRUE(image.Decode({.width = 120, .height = 120, .mode = DecodeMode::Thumbnail}));
    EXPECT_TRUE(image.GetPageValue()) << "from the small picture in front";
    EXPECT_LT(MeanDifference(ToQImage(image.GetDisplayDIB()),
                  ToQImage(FlattenDocument(*params.document, {.outputSize = {120, 80}}))),
        4);
    EXPECT_EQ(LoadLayeredFile(m_path).value().document.GetLayerCount(), 6);
}

TEST_F(LayeredFiles, ADamagedOneIsShownButNotEdited)
{
    ASSERT_EQ(SaveLayeredFile(RichDocument()->GetState(), m_path), PlugInOk);
    const QByteArray whole = Bytes();
    const qsizetype lastPage = whole.lastIndexOf("PAGE", whole.lastIndexOf("INDX"));
    const auto flipped
        = [&](qsizetype at) { return QByteArray(whole).replace(at, 1, QByteArray(1, char(~whole[at]))); };
    const struct {
        QByteArray bytes;
        int error;
    } cases[] = {{whole.chopped(5), PlugInOk}, {whole.left(lastPage), PlugInDamaged},
        {whole.left(lastPage + 60), PlugInDamaged}, {flipped(lastPage - 1), PlugInDamaged},
        {flipped(lastPage + 100), PlugInDamaged}};
    for (const auto& [bytes, error] : cases) {
        Write(bytes);
        EXPECT_EQ(ErrorOfLoading(), error) << bytes.size();
        EXPECT_TRUE(Shown());
    }
    Write(whole.left(lastPage + 60));
    EXPECT_NE(WriteTextMetadataItem(m_path, u"Rated"_s), MetadataWriteResult::Written);
    Write(flipped(4));
    EXPECT_EQ(ErrorOfLoading(), PlugInUnsupported);
}

TEST(LayeredPages, WhatIsNewerOrNonsenseIsRefused)
{
    const DocumentState document = RichDocument()->GetState();
    const struct {
        QString good, bad;
        ORVCResult result;
    } cases[] = {{uR"("MaskPage" MajorVersion="1")"_s, uR"("MaskPage" MajorVersion="2")"_s, ORVCResult::TooNew},
        {u"TextPage"_s, u"ShapePage"_s, ORVCResult::UnknownPage},
        {u"LayerInvert"_s, u"LayerMagic"_s, ORVCResult::UnknownPage},
        {u"<Position>5"_s, u"<Position>9"_s, ORVCResult::CantBuild},
        {u"<Matrix11>1"_s, u"<Matrix11>99999999999"_s, ORVCResult::Damaged},
        {u"LayerStyleProperties"_s, u"Other"_s, ORVCResult::MissingProperties}};
    for (const auto& [good, bad, result] : cases) {
        std::vector<PageAndImage> pages;
        for (PageToWrite& page : CORVCFileFactory::CreatePages(document, Photo({600, 400}), true))
            pages.push_back({page.image(), page.description.replace(good, bad)});
        const auto loaded = CORVCFileFactory::LoadDocument(pages);
        EXPECT_EQ(loaded ? ORVCResult::Ok : loaded.error(), result) << bad.toStdString();
    }
}

TEST(LayeredPages, OlderDescriptionsAreRead)
{
    const auto older = [](const QString& values) {
        return uR"(<?xml version="1.0" encoding="utf-8"?><ORVLayerProperties>%1</ORVLayerProperties>)"_s.arg(values);
    };
    const QSize size(20, 10);
    const std::vector<PageAndImage> pages{{Photo(size), older({})},
        {Photo(size, FormatBGR24), older(u"<Name>UwBrAHkA</Name>"_s)},
        {Photo(size), older(u"<Position>1</Position><BlendMode>2</BlendMode><Opacity>40</Opacity>"_s)},
        {MaskOf(size, {}),
            older(u"<Position>1</Position><ImageType>2</ImageType><MaskFeathering>3</MaskFeathering>"_s)}};
    const DocumentState document = CORVCFileFactory::LoadDocument(pages).value();
    ASSERT_EQ(document.GetLayerCount(), 2);
    const LayerProperties& top = document.layers[1].GetProperties();
    EXPECT_EQ(document.layers[0].GetName(), u"Sky"_s);
    EXPECT_TRUE(document.layers[0].GetImage()->HasAlpha()) << "else nothing can be cut out of it";
    EXPECT_EQ(std::tuple(top.blendMode, top.opacity, top.maskFeathering), std::tuple(BlendMode::Multiply, 40, 3));
    EXPECT_TRUE(document.layers[1].HasMask());
}

} // namespace
