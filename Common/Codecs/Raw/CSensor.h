// CSensor: the values of a camera's sensor as developing wants them, and what they mean. See orv_sensor.h.
#pragma once

#include "Common/Codecs/orv_plugin.h"
#include "Common/Codecs/orv_sensor.h"
#include "Common/MetadataBlocks/DngOpcodes.h"

#include <libraw/libraw.h>

namespace orv {

class CSensor {
public:
    struct Area {
        uint32_t left, top, width, height;
    };
    // Of what the library shows, the part that the camera means. Known before unpacking.
    [[nodiscard]] static Area PictureArea(LibRaw& raw);

    CSensor(LibRaw& raw, std::vector<GainMap> gains) // unpacked
        : m_raw(raw)
        , m_gains(std::move(gains))
    {
    }

    int Prepare(orv_frame& frame); // answers as the library does
    [[nodiscard]] const orv_sensor& GetRecord() const { return m_record; }
    [[nodiscard]] uint32_t GetHeight() const { return m_area.height; }
    void CopyRow(uint32_t row, uint16_t* to);

private:
    void DescribeColours();
    void DescribeMosaic();
    int Interpolate();

    void ApplyGains(uint32_t row, uint16_t* values);

    LibRaw& m_raw;
    const std::vector<GainMap> m_gains; // of the whole area that the library shows
    std::vector<float> m_rowGains;
    orv_sensor m_record{};
    Area m_area{};
    bool m_isMosaic = false;
};

} // namespace orv
