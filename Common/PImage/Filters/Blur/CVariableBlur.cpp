#include "Common/PImage/Filters/Blur/CVariableBlur.h"

#include "Common/PImage/Geometry.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Private/Premultiplied.h"

namespace orv {

namespace {

// Between the means of the two whole boxes that are nearest to the radius.
template<typename Sample, int Channels>
void BlurRow(Sample* row, const uint8_t* map, int width, float radiusPerLevel, int passes)
{
    using Sum = uint32_t __attribute__((ext_vector_type(4))); // may wrap round: only differences count
    using Mean = float __attribute__((ext_vector_type(4)));
    std::vector<Sum> buffer(size_t(width) + 1);
    Sum* sums = buffer.data();
    for (int pass = 0; pass < passes; ++pass) {
        for (int x = 0; x < width; ++x) {
            Sum pixel = 0;
            for (int channel = 0; channel < Channels; ++channel)
                pixel[channel] = row[x * Channels + channel];
            sums[x + 1] = sums[x] + pixel;
        }
        for (int x = 0; x < width; ++x) {
            if (map[x] == 0)
                continue;
            const auto box = [&](int reach) {
                const int first = std::max(x - reach, 0), end = std::min(x + reach + 1, width);
                return __builtin_convertvector(sums[end] - sums[first], Mean) / float(end - first);
            };
            const float radius = std::min(map[x] * radiusPerLevel, 30000.0F);
            const Mean inner = box(int(radius)),
                       mean = inner + (box(int(radius) + 1) - inner) * (radius - float(int(radius))) + 0.5F;
            for (int channel = 0; channel < Channels; ++channel)
                row[x * Channels + channel] = Sample(mean[channel]);
        }
    }
}

bool BlurRows(const CDIBPtr& picture, const CDIBPtr& map, const CVariableBlurParams& wanted, const Progress& progress)
{
    if (!picture || !map)
        return false;
    const float radiusPerLevel = wanted.m_radius * wanted.m_pixelScale * 0.7F / float(wanted.m_passes) / 255;
    const int width = picture->GetWidth(), channels = picture->GetChannelCount();
    return WithSamples(*picture, [&]<typename Sample>(Sample) {
        const auto blur = channels == 1 ? BlurRow<Sample, 1> : channels == 3 ? BlurRow<Sample, 3> : BlurRow<Sample, 4>;
        return EachRow(picture->GetHeight(), progress, [&](int y) {
            const uint8_t* levels = map->GetScanLine(y);
            if (std::any_of(levels, levels + width, std::identity()))
                blur(RowOf<Sample>(*picture, y), levels, width, radiusPerLevel, wanted.m_passes);
        });
    });
}

} // namespace

CVariableBlur::CVariableBlur()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CVariableBlur::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CVariableBlurParams>(params);
    const CDIBPtr& map = wanted.m_pBlurMap;
    if (!CSampler::Takes(*source) || !source->IsSameSize(map) || map->GetBitCount() != 8)
        return {};
    const CDIBPtr result = RunPremultiplied(source, [&](const CDIBPtr& pixels) -> CDIBPtr {
        CDIBPtr picture = CDIBFactory::GetInstance()->Clone(pixels);
        if (!BlurRows(picture, map, wanted, PartOf(params, 0, 0.5)))
            return {};
        picture = IP_Rotate90(picture, 90);
        return BlurRows(picture, IP_Rotate90(map, 90), wanted, PartOf(params, 0.5, 1)) ? IP_Rotate90(picture, 270)
                                                                                       : CDIBPtr();
    });
    IP_CopyAlpha(source, result); // a cut-out keeps its shape
    return result;
}

} // namespace orv
