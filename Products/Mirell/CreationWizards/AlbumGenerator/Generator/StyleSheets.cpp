#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/IStyleSheets.h"

#include <dlfcn.h>

orv::Result<const IStyleSheets*> GetStyleSheets()
{
    static const orv::Result<const IStyleSheets*> s_sheets = []() -> orv::Result<const IStyleSheets*> {
        const std::string path = orv::ToFileBytes(orv::GetProgramFolder()) + "/PlugIns/Albums.so";
        void* const module = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
        void* const query = module ? dlsym(module, "orv_album_query") : nullptr;
        if (!query)
            return orv::Failure(dlerror());
        return reinterpret_cast<decltype(&orv_album_query)>(query)();
    }();
    return s_sheets;
}
