#include "Common/PlugIns/ModuleTables.h"

#include "Common/Platform/FileName.h"

#include <dlfcn.h>

#include <map>
#include <mutex>

namespace orv {

const void* LoadModuleTable(const PlugInModule& module, uint32_t kind)
{
    static std::mutex s_lock; // guards the map
    static std::map<std::pair<QString, uint32_t>, const void*> s_tables;
    static const orv_host s_host{sizeof s_host, ORV_API, [](int, const char* text) { qWarning("%s", text); }, 0, 0};

    const std::lock_guard guard(s_lock);
    const auto [entry, isNew] = s_tables.try_emplace({module.path, kind}, nullptr);
    if (!isNew)
        return entry->second;
    void* const library = dlopen(ToFileBytes(module.path).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (const auto query
        = library ? reinterpret_cast<orv_plugin_query_fn>(dlsym(library, "orv_plugin_query")) : nullptr)
        entry->second = query(ORV_API, kind, &s_host);
    if (!entry->second)
        qWarning("%s can't be used: %s", qPrintable(module.fileName), library ? "it lacks its table" : dlerror());
    return entry->second;
}

bool IsModuleLoaded(const QString& path)
{
    void* const library = dlopen(ToFileBytes(path).c_str(), RTLD_NOW | RTLD_NOLOAD);
    return library && dlclose(library) == 0;
}

} // namespace orv
