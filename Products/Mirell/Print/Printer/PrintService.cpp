#include "Products/Mirell/Print/Printer/PrintService.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"

#include <dlfcn.h>

orv::Result<const IPrintService*> GetPrintService()
{
    static const orv::Result<const IPrintService*> s_service = []() -> orv::Result<const IPrintService*> {
        const std::string path = orv::ToFileBytes(orv::GetProgramFolder()) + "/PlugIns/Print.so";
        void* module = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
        void* query = module ? dlsym(module, "orv_print_query") : nullptr;
        if (!query)
            return orv::Failure(dlerror());
        return reinterpret_cast<decltype(&orv_print_query)>(query)();
    }();
    return s_service;
}
