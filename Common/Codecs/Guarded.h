// No exception crosses the border of a module.
#pragma once

#include "Common/Codecs/orv_plugin.h"

#include <new>

namespace orv::Private {

template<int Unexpected, typename Body>
int Guarded(const Body& body)
{
    try {
        return body();
    } catch (const std::bad_alloc&) {
        return ORV_E_MEMORY;
    } catch (...) {
        return Unexpected;
    }
}

} // namespace orv::Private
