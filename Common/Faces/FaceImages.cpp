#include "Common/Faces/FaceImages.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/GreyPattern.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"

#include <algorithm>
#include <cmath>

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

namespace {

constexpr double Beside = 0.1, Below = 0.2, Above = 0.3; // hair and neck, in parts of the box's size

} // namespace

ORVCore::CRectRelative AddHairAndNeck(const ORVCore::CRectRelative& box)
{
    ORVCore::CRectRelative larger = box;
    larger.x -= box.width * Beside;
    larger.width += 2 * box.width * Beside;
    larger.y -= box.height * Below;
    larger.height += box.height * (Below + Above);
    return larger;
}

ORVCore::CRectRelative RemoveHairAndNeck(const ORVCore::CRectRelative& larger)
{
    ORVCore::CRectRelative box = larger;
    box.width /= 1 + 2 * Beside;
    box.x += box.width * Beside;
    box.height /= 1 + Below + Above;
    box.y += box.height * Below;
    return box;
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

bool LookAlike(const orv::CDIBPtr& before, const orv::CDIBPtr& now, int quarters)
{
    constexpr double Alike = 0.7;
    const QImage turned = orv::ToGrey(orv::ToQImage(now)).transformed(QTransform().rotate(-90 * quarters));
    return Compare(orv::GreyPattern(orv::ToQImage(before)), orv::GreyPattern(turned, {})) > Alike;
}

std::optional<ORVCore::CRectRelative> FindPart(const orv::CDIBPtr& page, const orv::CDIBPtr& part)
{
    constexpr double Smallest = 0.04, Step = 0.93; // of the page's width; from size to size
    constexpr double Same = 0.92;
    constexpr int Side = orv::GreyPattern::Side;
    if (!page || !part)
        return {};
    const QSize enough = page->GetSize().scaled(1000, 1000, Qt::KeepAspectRatio).boundedTo(page->GetSize());
    const QImage whole = orv::ToQImage(orv::IP_Resize(page, enough.expandedTo({1, 1}), orv::ResizeKind::Average));
    const QImage wanted = orv::ToQImage(part);
    const orv::GreyPattern patterns[]{orv::GreyPattern(wanted), orv::GreyPattern(wanted.mirrored(true, false))};
    if (patterns[0].spread < orv::GreyPattern::LeastSpread)
        return {};
    double best = Same;
    std::optional<ORVCore::CRectRelative> found;
    for (double width = 1; width > Smallest; width *= Step) {
        const double height = width * whole.width() * wanted.height() / wanted.width() / whole.height();
        if (height > 1 || width * whole.width() < Side || height * whole.height() < Side)
            continue;
        const QImage grey = orv::ToGrey(whole, {qRound(Side / width), qRound(Side / height)});
        for (int y = 0; y + Side <= grey.height(); ++y)
            for (int x = 0; x + Side <= grey.width(); ++x) {
                const orv::GreyPattern here(grey, {x, y});
                for (const orv::GreyPattern& pattern : patterns)
                    if (const double likeness = Compare(pattern, here); likeness > best) {
                        best = likeness;
                        found = {.x = double(x) / grey.width(),
                            .y = 1 - double(y + Side) / grey.height(),
                            .width = width,
                            .height = height};
                    }
            }
    }
    return found;
}

bool FaceRectsOverlap(const ORVCore::CRectRelative& one, const ORVCore::CRectRelative& other)
{
    constexpr double Most = 0.6;
    const double width = std::min(one.x + one.width, other.x + other.width) - std::max(one.x, other.x);
    const double height = std::min(one.y + one.height, other.y + other.height) - std::max(one.y, other.y);
    const double smaller = std::min(one.width * one.height, other.width * other.height);
    return width > 0 && height > 0 && smaller > 0 && width * height > Most * smaller;
}

bool IsFrameOfFace(const ORVCore::CRectRelative& frame, const ORVCore::CRectRelative& face)
{
    constexpr double Generous = 5; // a little more than twice as wide and as high
    const double size = frame.width * frame.height, ofFace = face.width * face.height;
    return FaceRectsOverlap(frame, face) && size < ofFace * Generous && ofFace < size * Generous;
}

bool FaceRectsNearlyEqual(const ORVCore::CRectRelative& one, const ORVCore::CRectRelative& other, double tolerance)
{
    const auto isNear
        = [=](double a, double b) { return std::abs(a - b) <= std::min(std::abs(a), std::abs(b)) * tolerance; };
    return isNear(one.x, other.x) && isNear(one.y, other.y) && isNear(one.width, other.width)
        && isNear(one.height, other.height);
}
