#include "Common/Codecs/Raw/CSensor.h"

#include "Common/Codecs/PixelCodes.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace orv {

namespace {

// Three colours on a square grid, in a pattern of 2 by 2 or 6 by 6. The library interpolates all others.
bool IsPlainMosaic(LibRaw& raw)
{
    const libraw_iparams_t& kind = raw.imgdata.idata;
    const bool repeats
        = kind.filters == LIBRAW_XTRANS || (kind.filters > 1000 && kind.filters == (kind.filters & 0xFF) * 0x01010101);
    return repeats && kind.colors == 3 && !raw.is_fuji_rotated()
        && std::abs(raw.imgdata.sizes.pixel_aspect - 1) < 0.005;
}

// A file that says nothing has zeros.
void FromDng(const libraw_dng_color_t& given, const float* balance, size_t colours, orv_calibration& calibration)
{
    if (given.colormatrix[0][0] == 0)
        return;
    calibration.illuminant = given.illuminant ? given.illuminant : uint32_t(LIBRAW_WBI_D65);
    for (size_t row = 0; row < colours; ++row)
        for (size_t column = 0; column < 3; ++column) {
            float sum = 0;
            for (size_t i = 0; i < colours; ++i)
                sum += (given.calibration[0][0] != 0 ? given.calibration[row][i] : float(row == i))
                    * given.colormatrix[i][column];
            calibration.from_xyz[row][column] = balance[row] > 0 ? sum * balance[row] : sum;
        }
}

} // namespace

CSensor::Area CSensor::PictureArea(LibRaw& raw)
{
    const libraw_image_sizes_t& sizes = raw.imgdata.sizes;
#if LIBRAW_COMPILE_CHECK_VERSION_NOTLESS(0, 21)
    const auto& inset = sizes.raw_inset_crops[0];
#else
    const auto& inset = sizes.raw_inset_crop;
#endif
    const int left = inset.cleft - sizes.left_margin, top = inset.ctop - sizes.top_margin;
    const bool fits = left >= 0 && top >= 0 && left + inset.cwidth <= sizes.width && top + inset.cheight <= sizes.height
        && inset.cwidth > sizes.width / 2 && inset.cheight > sizes.height / 2;
    return fits && IsPlainMosaic(raw) ? Area{uint32_t(left), uint32_t(top), inset.cwidth, inset.cheight}
                                      : Area{0, 0, sizes.width, sizes.height};
}

int CSensor::Prepare(orv_frame& frame)
{
    const libraw_image_sizes_t& sizes = m_raw.imgdata.sizes;
    m_record.size = sizeof m_record;
    m_area = PictureArea(m_raw);
    DescribeColours();
    // Some makers' black lies in tables of their own, which only the library's processing knows.
    m_isMosaic = IsPlainMosaic(m_raw) && m_raw.imgdata.rawdata.raw_image && !m_raw.imgdata.rawdata.ph1_cblack
        && sizes.left_margin + sizes.width <= sizes.raw_width && sizes.top_margin + sizes.height <= sizes.raw_height;
    if (m_isMosaic)
        DescribeMosaic();
    else if (const int error = Interpolate())
        return error;
    frame.width = m_area.width;
    frame.height = m_area.height;
    frame.format = m_isMosaic ? PixelCode::Gray16 : PixelCode::RGBA64;
    return LIBRAW_SUCCESS;
}

void CSensor::DescribeColours()
{
    const libraw_colordata_t& colour = m_raw.imgdata.color;
    const auto colours = size_t(std::clamp(m_raw.imgdata.idata.colors, 1, 4));
    m_record.colours = uint32_t(colours);
    const bool hasBalance = std::all_of(colour.cam_mul, colour.cam_mul + colours, [](float one) { return one > 0; });
    std::copy_n(hasBalance ? colour.cam_mul : colour.pre_mul, colours, m_record.as_shot);
    std::copy_n(colour.pre_mul, colours, m_record.daylight);
    std::memcpy(m_record.to_srgb, colour.rgb_cam, sizeof m_record.to_srgb);

    if (m_raw.imgdata.idata.dng_version) {
        for (size_t i = 0; i < 2; ++i)
            FromDng(colour.dng_color[i], colour.dng_levels.analogbalance, colours, m_record.calibrations[i]);
        if (std::abs(colour.dng_levels.baseline_exposure) <= 8) // -999: not given
            m_record.exposure = colour.dng_levels.baseline_exposure;
    }
    if (!m_record.calibrations[0].illuminant && !m_record.calibrations[1].illuminant && colour.cam_xyz[0][0] != 0) {
        m_record.calibrations[1].illuminant = LIBRAW_WBI_D65;
        std::memcpy(m_record.calibrations[1].from_xyz, colour.cam_xyz, sizeof colour.cam_xyz);
    }
}

void CSensor::DescribeMosaic()
{
    const libraw_colordata_t& colour = m_raw.imgdata.color;
    for (int row = 0; row < 6; ++row)
        for (int column = 0; column < 6; ++column) {
            const int kind = m_raw.COLOR(int(m_area.top) + row, int(m_area.left) + column);
            m_record.pattern[row][column] = uint8_t(kind == 3 ? 1 : kind); // the second green
        }

    // All colours burn out together, where the one with the least room does.
    const size_t cells = std::min<size_t>(size_t(colour.cblack[4]) * colour.cblack[5], LIBRAW_CBLACK_SIZE - 6);
    m_record.black = colour.black + *std::max_element(colour.cblack, colour.cblack + 4)
        + (cells ? *std::max_element(colour.cblack + 6, colour.cblack + 6 + cells) : 0);
    int64_t white = colour.maximum;
    for (const int64_t linear : colour.linear_max)
        if (linear > (int64_t(colour.maximum) + m_record.black) / 2)
            white = std::min(white, linear);
    const auto range = uint32_t(std::clamp<int64_t>(white - m_record.black, 1, 65535));
    m_record.scale = 65535 / range; // means of few values keep their fractions
    m_record.white = range * m_record.scale;
}

int CSensor::Interpolate()
{
    libraw_output_params_t& params = m_raw.imgdata.params;
    params.output_color = 0;
    params.adjust_maximum_thr = 0;
    std::fill_n(params.user_mul, 4, 1.0F);
    const libraw_image_sizes_t& sizes = m_raw.imgdata.sizes;
    const bool isCut = m_area.width != sizes.width || m_area.height != sizes.height;
    if (const int error = m_raw.dcraw_process())
        return error;
    if (!isCut || m_area.left + m_area.width > sizes.width || m_area.top + m_area.height > sizes.height)
        m_area = {0, 0, sizes.width, sizes.height};
    m_record.scale = 1;
    m_record.white = 65535;
    return LIBRAW_SUCCESS;
}

void CSensor::CopyRow(uint32_t row, uint16_t* to)
{
    const libraw_data_t& data = m_raw.imgdata;
    const size_t y = m_area.top + row;
    if (!m_isMosaic) {
        std::memcpy(to, data.image + y * data.sizes.width + m_area.left, size_t(m_area.width) * 8);
        return;
    }

    const unsigned* more = data.color.cblack; // for each colour, then rows, columns and cells of a pattern
    const bool hasCells = more[4] && more[5] && size_t(more[4]) * more[5] <= LIBRAW_CBLACK_SIZE - 6;
    const size_t period = 6 * size_t(hasCells ? more[5] : 1);
    const uint16_t* from = data.rawdata.raw_image + (y + data.sizes.top_margin) * (data.sizes.raw_pitch / 2)
        + data.sizes.left_margin + m_area.left;
    const int64_t scale = m_record.scale, white = m_record.white;
    for (size_t first = 0; first < std::min<size_t>(period, m_area.width); ++first) {
        const size_t x = m_area.left + first;
        const int64_t black = int64_t(data.color.black) + more[m_raw.COLOR(int(y), int(x)) & 3]
            + (hasCells ? more[6 + y % more[4] * more[5] + x % more[5]] : 0);
        for (size_t i = first; i < m_area.width; i += period)
            to[i] = uint16_t(std::clamp<int64_t>((from[i] - black) * scale, 0, white));
    }
    ApplyGains(uint32_t(y), to);
}

void CSensor::ApplyGains(uint32_t row, uint16_t* values)
{
    const libraw_image_sizes_t& sizes = m_raw.imgdata.sizes;
    m_rowGains.assign(m_gains.empty() ? 0 : sizes.width, 1);
    bool hasGains = false;
    for (const GainMap& map : m_gains)
        hasGains |= map.MultiplyRow(row, sizes.width, sizes.height, m_rowGains);
    for (uint32_t x = 0; hasGains && x < m_area.width; ++x)
        values[x] = uint16_t(std::min(float(values[x]) * m_rowGains[m_area.left + x] + 0.5F, float(m_record.white)));
}

} // namespace orv
