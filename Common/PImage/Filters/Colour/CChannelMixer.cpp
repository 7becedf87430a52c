#include "Common/PImage/Filters/Colour/CChannelMixer.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Private/SampleRows.h"

namespace orv {

namespace {

// Red and blue change places between formats of 8 and 16 bits.
template<typename Sample, int Channels>
void MixRow(const Sample* from, Sample* to, int pixels, const CChannelMixerParams& params)
{
    constexpr int red = sizeof(Sample) == 1 ? 2 : 0, blue = 2 - red;
    constexpr auto most = float(Sample(~0));
    const float r = float(params.m_red) / 100, g = float(params.m_green) / 100, b = float(params.m_blue) / 100;
    const float constant = float(params.m_constant) * most / 255 + 0.5F;
    for (int x = 0; x < pixels; ++x, from += Channels, to += Channels) {
        const float grey = r * float(from[red]) + g * float(from[1]) + b * float(from[blue]) + constant;
        to[0] = to[1] = to[2] = Sample(int(std::min(std::max(grey, 0.0F), most)));
        if constexpr (Channels == 4)
            to[3] = from[3];
    }
}

} // namespace

CChannelMixer::CChannelMixer()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CChannelMixer::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CChannelMixerParams&>(params);
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*source, source->GetWidth(), source->GetHeight());
    if (result.IsEmpty())
        return {};
    const auto rows = [&](int first, int end) {
        const int width = source->GetWidth();
        for (int y = first; y < end; ++y)
            if (source->Is16BitPerChannel())
                MixRow<uint16_t, 4>(RowOf<uint16_t>(*source, y), RowOf<uint16_t>(*result, y), width, wanted);
            else if (source->GetBitCount() == 32)
                MixRow<uint8_t, 4>(source->GetScanLine(y), result->GetScanLine(y), width, wanted);
            else
                MixRow<uint8_t, 3>(source->GetScanLine(y), result->GetScanLine(y), width, wanted);
    };
    return ParallelRows(source->GetHeight(), 16, rows, params.ProgressFunction()) ? result : CDIBPtr();
}

} // namespace orv
