#include "Common/PImage/Alpha.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Private/SampleRows.h"

namespace orv {

namespace {

CDIBPtr MakeSimilar(const CDIB& source)
{
    return CDIBFactory::GetInstance()->GetSimilarDIB(source, source.GetWidth(), source.GetHeight());
}

// `change(colour, alpha)` gives the new colour.
template<typename Change>
CDIBPtr ChangeColours(const CDIBPtr& source, const Change& change)
{
    const CDIBPtr result = source && source->HasAlpha() ? MakeSimilar(*source) : CDIBPtr();
    if (result.IsEmpty())
        return {};
    WithSamples(*source, [&]<typename Sample>(Sample) {
        ForEachRow(*source, [&](int y) {
            const Sample* from = RowOf<Sample>(*source, y);
            Sample* to = RowOf<Sample>(*result, y);
            for (int x = 0; x < source->GetWidth(); ++x, from += 4, to += 4) {
                for (int channel = 0; channel < 3; ++channel)
                    to[channel] = change(from[channel], from[3]);
                to[3] = from[3];
            }
        });
    });
    return result;
}

bool IsMaskFor(const CDIBPtr& mask, const CDIBPtr& image)
{
    return mask && image && mask->IsSameSize(image) && mask->GetBitCount() == 8;
}

} // namespace

CDIBPtr IP_PremultiplyAlpha(const CDIBPtr& source)
{
    return ChangeColours(source, []<typename Sample>(Sample colour, Sample alpha) { return Fraction(colour, alpha); });
}

CDIBPtr IP_UnpremultiplyAlpha(const CDIBPtr& source)
{
    return ChangeColours(source, []<typename Sample>(Sample colour, Sample alpha) {
        constexpr uint64_t most = Sample(~0);
        return alpha ? Sample(std::min((colour * most + alpha / 2) / alpha, most)) : Sample(0);
    });
}

bool IP_SetConstantAlpha(const CDIBPtr& buffer, float opacity)
{
    if (buffer.IsEmpty() || !buffer->HasAlpha())
        return false;
    WithSamples(*buffer, [&]<typename Sample>(Sample) {
        const auto alpha = Sample(std::clamp(opacity, 0.0F, 1.0F) * float(Sample(~0)));
        ForEachRow(*buffer, [&](int y) {
            Sample* row = RowOf<Sample>(*buffer, y);
            for (int x = 0; x < buffer->GetWidth(); ++x)
                row[4 * x + 3] = alpha;
        });
    });
    return true;
}

CDIBPtr IP_ExtractAlpha(const CDIBPtr& image)
{
    if (image.IsEmpty() || !image->HasAlpha())
        return {};
    const bool deep = image->Is16BitPerChannel();
    const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(
        image->GetWidth(), image->GetHeight(), deep ? 16 : 8, 0, nullptr, nullptr, deep);
    if (result.IsEmpty())
        return {};
    WithSamples(*image, [&]<typename Sample>(Sample) {
        ForEachRow(*image, [&](int y) {
            const Sample* from = RowOf<Sample>(*image, y);
            Sample* to = RowOf<Sample>(*result, y);
            for (int x = 0; x < image->GetWidth(); ++x)
                to[x] = from[4 * x + 3];
        });
    });
    return result;
}

bool IP_SetAlphaFromGray(const CDIBPtr& gray, const CDIBPtr& target)
{
    if (gray.IsEmpty() || target.IsEmpty() || !gray->IsSameSize(target) || !target->HasAlpha()
        || (gray->GetPixelFormat() != FormatGray8 && gray->GetPixelFormat() != FormatGray16))
        return false;
    WithSamples(*gray, [&]<typename From>(From) {
        WithSamples(*target, [&]<typename To>(To) {
            ForEachRow(*target, [&](int y) {
                const From* from = RowOf<From>(*gray, y);
                To* to = RowOf<To>(*target, y);
                for (int x = 0; x < target->GetWidth(); ++x)
                    to[4 * x + 3] = ToSample<To>(from[x]);
            });
        });
    });
    return true;
}

bool IP_CopyAlpha(const CDIBPtr& source, const CDIBPtr& destination)
{
    if (source.IsEmpty() || destination.IsEmpty() || !source->HasAlpha() || !source->IsSameSize(destination)
        || source->GetPixelFormat() != destination->GetPixelFormat())
        return false;
    WithSamples(*source, [&]<typename Sample>(Sample) {
        ForEachRow(*source, [&](int y) {
            const Sample* from = RowOf<Sample>(*source, y);
            Sample* to = RowOf<Sample>(*destination, y);
            for (int x = 0; x < source->GetWidth(); ++x)
                to[4 * x + 3] = from[4 * x + 3];
        });
    });
    return true;
}

CDIBPtr IP_MultiplyAlphaByMask(const CDIBPtr& image, const CDIBPtr& mask)
{
    const bool isGray = image && (image->GetPixelFormat() == FormatGray8 || image->GetPixelFormat() == FormatGray16);
    if (!IsMaskFor(mask, image) || !(image->HasAlpha() || isGray))
        return {};
    const CDIBPtr result = CDIBFactory::GetInstance()->Clone(image);
    if (result.IsEmpty())
        return {};
    WithSamples(*result, [&]<typename Sample>(Sample) {
        ForEachRow(*result, [&](int y) {
            const uint8_t* by = mask->GetScanLine(y);
            Sample* value = RowOf<Sample>(*result, y) + (isGray ? 0 : 3);
            for (int x = 0; x < result->GetWidth(); ++x, value += isGray ? 1 : 4)
                *value = Fraction(*value, ToSample<Sample>(by[x]));
        });
    });
    return result;
}

CDIBPtr IP_ExtractMaskedAlpha(const CDIBPtr& source, const CDIBPtr& mask)
{
    const CDIBPtr result = source && source->HasAlpha() ? IP_MultiplyAlphaByMask(source, mask) : CDIBPtr();
    if (result.IsEmpty())
        return {};
    WithSamples(*source, [&]<typename Sample>(Sample) {
        ForEachRow(*source, [&](int y) {
            const Sample* taken = RowOf<Sample>(*result, y);
            Sample* left = RowOf<Sample>(*source, y);
            for (int x = 0; x < source->GetWidth(); ++x)
                left[4 * x + 3] = Sample(left[4 * x + 3] - taken[4 * x + 3]);
        });
    });
    return result;
}

} // namespace orv
