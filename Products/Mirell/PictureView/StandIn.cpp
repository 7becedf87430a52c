#include "Products/Mirell/PictureView/StandIn.h"

#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"

#include <QBuffer>

using namespace orv;

namespace {

ViewPage ToPage(const CDIBPtr& pixels, QSize nativeSize)
{
    ViewPage page;
    page.isSubstitute = true;
    page.dib = pixels ? IP_ConvertPixelFormat(pixels, FormatBGR24) : CDIBPtr();
    if (!page.dib)
        return page;
    page.decoded = page.dib->GetRect();
    // Its proportions are enough to fit it. The catalog may know the size only as the camera was held.
    const QSize size = page.dib->GetSize();
    const bool isTurned = (size.width() > size.height()) != (nativeSize.width() > nativeSize.height());
    page.nativeSize = nativeSize.isEmpty() ? size * 30 : isTurned ? nativeSize.transposed() : nativeSize;
    return page;
}

} // namespace

ViewPage MakeStandIn(const IDirEntry& entry, const QImage& thumbnail)
{
    return ToPage(FromQImage(thumbnail.convertToFormat(QImage::Format_RGB888)),
        {entry.GetWidth().value_or(0), entry.GetHeight().value_or(0)});
}

std::shared_ptr<Image> MakeSmallPicture(const QImage& thumbnail)
{
    QByteArray file; // a view decodes what it shows
    QBuffer buffer(&file);
    return thumbnail.save(&buffer, "PNG")
        ? std::make_shared<Image>(std::make_shared<MemoryImageSource>(QStringLiteral("small.png"), file))
        : nullptr;
}

ViewPage LoadStandIn(const IDirEntry& entry, QSize box)
{
    Image image(entry.GetPath());
    if (!image.CanOpen())
        return ToPage({}, {});
    const QSize nativeSize(image.GetNativeWidth(), image.GetNativeHeight());
    DecodeParams params;
    params.width = box.width();
    params.height = box.height();
    params.mode = DecodeMode::Embedded;
    // A preview is there with the first step. Otherwise the picture itself would be decoded a second time.
    const bool hasPreview = image.BeginStepDecode(params) && image.IsDecodeComplete();
    image.EndStepDecode(false);
    CDIBPtr pixels = hasPreview ? image.GetDisplayDIB() : CDIBPtr();
    if (!pixels && !entry.GetCatalogThumbnail(pixels))
        pixels = {};
    return ToPage(pixels, nativeSize);
}

std::shared_ptr<Image> LoadSmallPicture(const IDirEntry& entry, QSize box, const std::stop_token& quit)
{
    const QImage picture = MakeThumbnail(entry, box, quit);
    return picture.isNull() ? nullptr : MakeSmallPicture(picture);
}
