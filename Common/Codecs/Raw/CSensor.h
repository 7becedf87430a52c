// CSensor: the values of a camera's sensor as developing wants them, and what they mean. See orv_sensor.h.
#pragma once

#include "Common/Codecs/orv_plugin.h"
#include "Common/Codecs/orv_sensor.h"

#include <libraw/libraw.h>

namespace orv {

class CSensor {
public:
    struct Area {
        uint32_t left, top, width, height;
    };
    // Of what the library shows, the part that the camera means. Known before unpacking.
    [[nodiscard]] static Area PictureArea(LibRaw& raw);

    explicit CSensor(LibRaw& raw) // unpacked
        : m_raw(raw)
    {
    }

    int Prepare(orv_frame& frame); // answers as the library does
    [[nodiscard]] const orv_sensor& GetRecord() const { return m_record; }
    [[nodiscard]] uint32_t GetHeight() const { return m_area.height; }
    void CopyRow(uint32_t row, uint16_t* to) const;

private:
    void DescribeColours();
    void DescribeMosaic();
    int Interpolate();

    LibRaw& m_raw;
    orv_sensor m_record{};
    Area m_area{};
    bool m_isMosaic = false;
};

} // namespace orv
