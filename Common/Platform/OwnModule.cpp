#include "Common/Platform/OwnModule.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"

#include <dlfcn.h>

namespace orv {

Result<void*> FindInOwnModule(const char* module, const char* function)
{
    const std::string path = ToFileBytes(GetProgramFolder()) + "/PlugIns/" + module + ".so";
    void* const library = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
    void* const found = library ? dlsym(library, function) : nullptr;
    if (!found)
        return Failure(dlerror());
    return found;
}

} // namespace orv
