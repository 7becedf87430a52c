// CSensorReader: takes a sensor's values from the decoder of a camera file and makes the source of developing of them.
#pragma once

#include "Common/PImage/Develop/Raw/Demosaic.h"
#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"
#include "Common/PlugIns/CDecoderHandle.h"

namespace orv {

[[nodiscard]] SensorOrientation OrientationOfExif(uint32_t orientation);

class CSensorReader {
public:
    // 0 or a PlugInError. `camerasOwn`: its rendering, small, for the camera curve; may be empty.
    int Read(CDecoderHandle& handle, uint32_t orientation, const CDIBPtr& camerasOwn, const Progress& progress);

    [[nodiscard]] std::shared_ptr<const RAWRenderSettings> GetSettings() const { return m_pRaw; }
    [[nodiscard]] QSize GetSize() const { return m_mosaic.values->GetSize(); }

    [[nodiscard]] CDIBPtr GetValues() const { return m_mosaic.values; } // as the decoder gave them

    // Demosaiced, in at least this part of the full size. Empty when stopped and without memory.
    [[nodiscard]] CDIBPtr GetPixels(double scale, const Progress& progress = {}) const;

private:
    int ReadRecord(CDecoderHandle& handle);
    int ReadValues(CDecoderHandle& handle, const orv_frame& frame);

    Mosaic m_mosaic; // or, in 64 bits, what the decoder has interpolated
    std::shared_ptr<RAWRenderSettings> m_pRaw = std::make_shared<RAWRenderSettings>();
};

} // namespace orv
