#include "Common/Vision/VisionModule.h"

#include "Common/PImage/CDIB.h"
#include "Common/Platform/OwnModule.h"

namespace orv {

Result<const IVision*> GetVision()
{
    static const auto s_vision = LoadOwnModule<const IVision>("Vision", "orv_vision_query");
    return s_vision;
}

VisionImage ToVisionImage(const CDIBPtr& pixels)
{
    return {pixels->GetBits(), pixels->GetWidth(), pixels->GetHeight(), pixels->GetChannelCount(), pixels->GetStride(),
        pixels->Is16BitPerChannel()};
}

} // namespace orv
