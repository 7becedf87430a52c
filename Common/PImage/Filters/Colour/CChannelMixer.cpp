#include "Common/PImage/Filters/Colour/CChannelMixer.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Pixels/RowsMatrix.h"
#include "Common/PImage/Private/SampleRows.h"

namespace orv {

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
    const bool isDeep = source->Is16BitPerChannel();
    const std::array<float, 4> shares{float(wanted.m_blue) / 100, float(wanted.m_green) / 100,
        float(wanted.m_red) / 100, float(wanted.m_constant * (isDeep ? 257 : 1))};
    ColourMatrix matrix{shares, shares, shares};
    if (isDeep) // begins with red
        for (auto& row : matrix)
            std::swap(row[0], row[2]);
    const auto rows = [&](int first, int end) {
        WithSamples(*source, [&]<typename Sample>(Sample) {
            for (int y = first; y < end; ++y)
                MultiplyPixels(RowOf<Sample>(std::as_const(*source), y), RowOf<Sample>(*result, y),
                    source->GetChannelCount(), matrix, size_t(source->GetWidth()));
        });
    };
    return ParallelRows(source->GetHeight(), 16, rows, params.ProgressFunction()) ? result : CDIBPtr();
}

} // namespace orv
