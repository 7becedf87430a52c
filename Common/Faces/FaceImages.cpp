#include "Common/Faces/FaceImages.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

class CCancelDecoding : public RImage::CDecodeImageCancel {
public:
    explicit CCancelDecoding(const Cancelled& cancelled)
        : m_cancelled(cancelled)
    {
    }
    [[nodiscard]] bool IsCancelled() const override { return ::IsCancelled(m_cancelled); }

private:
    const Cancelled& m_cancelled;
};

ORVCore::CRectRelative Clip(ORVCore::CRectRelative box)
{
    const double right = std::min(1.0, box.x + box.width), top = std::min(1.0, box.y + box.height);
    box.x = std::max(0.0, box.x);
    box.y = std::max(0.0, box.y);
    box.width = std::max(0.0, right - box.x);
    box.height = std::max(0.0, top - box.y);
    return box;
}

} // namespace

std::shared_ptr<orv::Image> OpenImageForFaces(const DirEntryRefCountPtr& entry)
{
    auto image = entry->GetImage();
    return image && image->CanOpen() ? image : nullptr;
}

int GetPageCountForFaces(orv::Image& image)
{
    return image.IsLayeredDocument() ? 1 : image.GetPageCount();
}

orv::CDIBPtr DecodeImagePageForFaces(orv::Image& image, int page, const Cancelled& cancelled, bool* isWhole)
{
    constexpr int Largest = 5000; // pixels a side: more than any face needs, and a gigapixel picture fits into memory
    orv::DecodeParams params;
    params.width = params.height = Largest;
    params.mode = image.IsRAW() ? orv::DecodeMode::RawPreview : orv::DecodeMode::Normal;
    const CCancelDecoding cancel(cancelled);
    if (image.SetCurrentPage(page) != orv::PlugInOk)
        return {};
    const bool isDecoded = image.DecodeInSteps(params, nullptr, &cancel);
    if (isWhole)
        *isWhole = isDecoded;
    if (IsCancelled(cancelled) || (!isDecoded && !isWhole))
        return {};
    const orv::CDIBPtr pixels = image.GetPagePreviewDIB();
    return pixels && pixels->GetPixelFormat() != orv::FormatBGR24 ? orv::IP_ConvertPixelFormat(pixels, orv::FormatBGR24)
                                                                  : pixels;
}

orv::CDIBPtr CropFaceImage(const orv::CDIBPtr& page, const ORVCore::CRectRelative& box)
{
    if (!page)
        return {};
    const ORVCore::CRectRelative inside = Clip(box);
    const int width = page->GetWidth(), height = page->GetHeight();
    const QRect rect
        = QRect(static_cast<int>(inside.x * width), static_cast<int>((1 - inside.y - inside.height) * height),
              static_cast<int>(std::ceil(inside.width * width)), static_cast<int>(std::ceil(inside.height * height)))
        & page->GetRect();
    if (rect.isEmpty())
        return {};
    orv::CCropParams params;
    params.m_cropRect = rect;
    return orv::CCrop().Apply(page, params);
}

orv::CDIBPtr CropManualFaceThumbnail(const orv::CDIBPtr& page, const ORVCore::CRectRelative& box)
{
    return CropFaceImage(page, box);
}

ORVCore::CRectRelative AddHairAndNeck(const ORVCore::CRectRelative& box)
{
    constexpr double Beside = 0.1, Below = 0.2, Above = 0.3; // of the box's size
    ORVCore::CRectRelative larger = box;
    larger.x -= box.width * Beside;
    larger.width += 2 * box.width * Beside;
    larger.y -= box.height * Below;
    larger.height += box.height * (Below + Above);
    return larger;
}

orv::CDIBPtr CropDetectedFaceThumbnail(const orv::CDIBPtr& page, const ORVCore::CRectRelative& box)
{
    return CropFaceImage(page, AddHairAndNeck(box));
}

ORVCore::CRectRelative MakeDisplayBox(const ORVCore::CRectRelative& found)
{
    constexpr double Width = 0.85, Height = 1.03;
    ORVCore::CRectRelative box = found;
    box.width *= Width;
    box.x += (found.width - box.width) / 2;
    box.height *= Height;
    box.y -= box.height - found.height;
    return Clip(box);
}

ORVCore::CRectRelative TurnBox(ORVCore::CRectRelative box, int quarters)
{
    for (int i = 0; i < quarters; ++i)
        box = {.x = box.y, .y = 1 - box.x - box.width, .width = box.height, .height = box.width};
    return box;
}

bool LookAlike(const orv::CDIBPtr& before, const orv::CDIBPtr& now, int quarters)
{
    constexpr int Side = 16;
    constexpr double Alike = 0.7; // of 1, which is the same but for brightness and contrast
    const auto reduce = [](const orv::CDIBPtr& picture) {
        return orv::ToQImage(picture)
            .scaled(Side, Side, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
            .convertToFormat(QImage::Format_Grayscale8);
    };
    const QImage a = reduce(before), b = reduce(now).transformed(QTransform().rotate(-90 * quarters));
    const auto mean = [](const QImage& image) {
        double sum = 0;
        for (int y = 0; y < Side; ++y)
            sum += std::accumulate(image.constScanLine(y), image.constScanLine(y) + Side, 0.0);
        return sum / (Side * Side);
    };
    const double meanOfA = mean(a), meanOfB = mean(b);
    double common = 0, spreadOfA = 0, spreadOfB = 0;
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x) {
            const double fromA = a.constScanLine(y)[x] - meanOfA, fromB = b.constScanLine(y)[x] - meanOfB;
            common += fromA * fromB;
            spreadOfA += fromA * fromA;
            spreadOfB += fromB * fromB;
        }
    return common > Alike * std::sqrt(spreadOfA * spreadOfB);
}

bool FaceRectsOverlap(const ORVCore::CRectRelative& one, const ORVCore::CRectRelative& other)
{
    constexpr double Most = 0.6;
    const double width = std::min(one.x + one.width, other.x + other.width) - std::max(one.x, other.x);
    const double height = std::min(one.y + one.height, other.y + other.height) - std::max(one.y, other.y);
    const double smaller = std::min(one.width * one.height, other.width * other.height);
    return width > 0 && height > 0 && smaller > 0 && width * height > Most * smaller;
}

bool FaceRectsNearlyEqual(const ORVCore::CRectRelative& one, const ORVCore::CRectRelative& other, double tolerance)
{
    const auto isNear
        = [=](double a, double b) { return std::abs(a - b) <= std::min(std::abs(a), std::abs(b)) * tolerance; };
    return isNear(one.x, other.x) && isNear(one.y, other.y) && isNear(one.width, other.width)
        && isNear(one.height, other.height);
}
