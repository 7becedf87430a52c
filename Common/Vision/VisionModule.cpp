#include "Common/Vision/VisionModule.h"

#include "Common/PImage/CDIB.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"

#include <dlfcn.h>

namespace orv {

Result<const IVision*> GetVision()
{
    static const Result<const IVision*> s_vision = []() -> Result<const IVision*> {
        void* module = dlopen((ToFileBytes(GetProgramFolder()) + "/PlugIns/Vision.so").c_str(), RTLD_LAZY | RTLD_LOCAL);
        void* query = module ? dlsym(module, "orv_vision_query") : nullptr;
        if (!query)
            return Failure(dlerror());
        return reinterpret_cast<decltype(&orv_vision_query)>(query)();
    }();
    return s_vision;
}

VisionImage ToVisionImage(const CDIBPtr& pixels)
{
    return {pixels->GetBits(), pixels->GetWidth(), pixels->GetHeight(), pixels->GetChannelCount(), pixels->GetStride(),
        pixels->Is16BitPerChannel()};
}

} // namespace orv
