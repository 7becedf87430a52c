#include "Common/PlugIns/Worker/CModules.h"

#include <dlfcn.h>
#include <unistd.h>

#include <cstdio>

namespace orv {

CModules::CModules(const CodecLimits& limits)
{
    m_host.size = sizeof m_host;
    m_host.api = ORV_API;
    m_host.log = [](int, const char* text) { std::fprintf(stderr, "%s\n", text); };
    m_host.memory_limit
        = limits.memory ? limits.memory : uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE)) / 4;
    m_host.pixel_limit = limits.pixels;
}

const CodecModule& CModules::Load(const std::string& path)
{
    const std::lock_guard guard(m_lock);
    const auto [entry, isNew] = m_modules.try_emplace(path);
    CodecModule& module = entry->second;
    if (!isNew)
        return module;

    void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    const auto query = library ? reinterpret_cast<orv_plugin_query_fn>(dlsym(library, "orv_plugin_query")) : nullptr;
    if (!query) {
        std::fprintf(stderr, "%s\n", library ? "not a plug-in module" : dlerror());
        return module;
    }
    module.info = static_cast<const orv_module*>(query(ORV_API, 0, &m_host));
    if (!module.info || module.info->api != ORV_API) {
        std::fprintf(stderr, "%s is made for another version of the program\n", path.c_str());
        module.info = nullptr;
        return module;
    }
    const auto table
        = [&](uint32_t kind) { return module.info->kinds & kind ? query(ORV_API, kind, &m_host) : nullptr; };
    module.decoder = static_cast<const orv_decoder*>(table(ORV_DECODER));
    module.encoder = static_cast<const orv_encoder*>(table(ORV_ENCODER));
    module.makerNotes = static_cast<const orv_makernotes*>(table(ORV_MAKERNOTES));
    module.archive = static_cast<const orv_archive*>(table(ORV_ARCHIVE));
    return module;
}

} // namespace orv
