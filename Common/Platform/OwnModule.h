// A module of ours that holds a heavy library: loaded when it is first asked for, and kept until the program ends.
//
//     static const Result<const IVision*> s_vision = LoadOwnModule<const IVision>("Vision", "orv_vision_query");
#pragma once

#include "Common/Base/Result.h"

namespace orv {

// The function of that name in the module of that name, which lies in the program's folder "PlugIns".
[[nodiscard]] Result<void*> FindInOwnModule(const char* module, const char* function);

template<typename Service>
[[nodiscard]] Result<Service*> LoadOwnModule(const char* module, const char* function)
{
    const Result<void*> query = FindInOwnModule(module, function);
    if (!query)
        return tl::make_unexpected(query.error());
    return reinterpret_cast<Service* (*)()>(*query)();
}

} // namespace orv
