// What modules offer that run inside the program: commands, filters. Pictures of strangers are read by a helper
// instead.
#pragma once

#include "Common/PlugIns/PlugInManager.h"
#include "Common/PlugIns/PlugInSettings.h"

namespace orv {

// The module's table of this kind. A module is loaded at the first call and never let go: it may keep threads and
// memory of its own. Null for one that is broken, of another version or without the table; the log names it once.
[[nodiscard]] const void* LoadModuleTable(const PlugInModule& module, uint32_t kind);
[[nodiscard]] bool IsModuleLoaded(const QString& path); // then another file in its place waits for the next start

// Of all modules with such a table that the person hasn't switched off. T begins with its size.
template<typename T>
[[nodiscard]] std::vector<std::pair<const PlugInModule*, const T*>> LoadModuleTables(
    uint32_t kind, const PlugInManager& manager = PlugInManager::GetInstance())
{
    std::vector<std::pair<const PlugInModule*, const T*>> found;
    for (const PlugInModule& module : manager.GetModules())
        if (module.description.kinds & kind && PlugInSettings::Load().IsEnabled(module.fileName))
            if (const auto* const table = static_cast<const T*>(LoadModuleTable(module, kind));
                table && table->size >= sizeof(T))
                found.emplace_back(&module, table);
    return found;
}

} // namespace orv
