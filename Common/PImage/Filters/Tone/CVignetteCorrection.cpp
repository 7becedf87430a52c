#include "Common/PImage/Filters/Tone/CVignetteCorrection.h"

#include "Common/PImage/Colour/CCurveTable.h"
#include "Common/PImage/Private/FilterRows.h"

namespace orv {

CVignetteCorrection::CVignetteCorrection()
    : CImageFilter({FormatBGR24, FormatRGBA64})
{
}

CDIBPtr CVignetteCorrection::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CVignetteCorrectionParams>(params);
    const QRect whole({}, wanted.m_size.isEmpty() ? source->GetSize() : wanted.m_size);
    const QRect piece = wanted.m_size.isEmpty() ? whole : wanted.m_rect;
    if (!whole.contains(piece) || piece.size() != source->GetSize())
        return {};

    // By the distance from the circle through the corners, as a part of its radius: a gain, or an amount of exposure.
    const CCurveTable inwards([&](double distance) {
        const double deviation = std::max(wanted.m_radius, 1) * 0.0025;
        const double part = wanted.m_strength * 0.00996 * std::exp(-distance * distance / (2 * deviation * deviation));
        if (wanted.m_isLinear)
            return part > 0 ? 1 + part * 65536 / 28160 : 1 + part;
        return double(ExposureAmount(float(std::log2(part > 0 ? 1 + 2 * part : 1 + part))));
    });
    const CSurfaceTable& exposed = ExposureToneTable();
    const auto radius = float(std::hypot(whole.width(), whole.height()) / 2);
    const int channels = source->GetChannelCount();
    return WithSamples(*source, [&]<typename Sample>(Sample) {
        constexpr float most = Sample(~0);
        return MakeRows(*source, params, [&](int row, uint8_t* bytes) {
            const Sample* from = RowOf<Sample>(*source, row);
            auto* to = reinterpret_cast<Sample*>(bytes);
            const float y = float(piece.bottom() - row) + 0.5F - float(whole.height()) / 2;
            for (int column = piece.left(); column <= piece.right(); ++column, from += channels, to += channels) {
                const float x = float(column) + 0.5F - float(whole.width()) / 2;
                const float amount = inwards(1 - std::sqrt(x * x + y * y) / radius);
                for (int c = 0; c < channels; ++c)
                    to[c] = wanted.m_isLinear
                        ? Sample(std::min(float(from[c]) * amount, float(wanted.m_whiteLevel)) + 0.5F)
                        : c < 3 ? Sample(exposed(float(from[c]) / most, amount) * most + 0.5F)
                                : from[c];
            }
        });
    });
}

} // namespace orv
