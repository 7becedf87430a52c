#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Products/Mirell/OnlineClient/Private/IOnlineModule.h"

#include <dlfcn.h>

IOnlineModule* GetOnlineModule()
{
    static IOnlineModule* const s_module = []() -> IOnlineModule* {
        const std::string path = orv::ToFileBytes(orv::GetProgramFolder()) + "/PlugIns/OnlineClient.so";
        void* const library = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
        const auto make
            = reinterpret_cast<IOnlineModule* (*)()>(library ? dlsym(library, "MakeOnlineModule") : nullptr);
        if (!make)
            qWarning("No online storage: %s", dlerror());
        return make ? make() : nullptr;
    }();
    return s_module;
}
