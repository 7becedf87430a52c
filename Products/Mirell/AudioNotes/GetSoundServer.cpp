#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Products/Mirell/AudioNotes/ISoundServer.h"

#include <dlfcn.h>

ISoundServer* GetSoundServer()
{
    static ISoundServer* const s_server = []() -> ISoundServer* {
        const std::string path = orv::ToFileBytes(orv::GetProgramFolder()) + "/PlugIns/AudioNotes.so";
        void* const module = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
        const auto make = reinterpret_cast<ISoundServer* (*)()>(module ? dlsym(module, "MakeSoundServer") : nullptr);
        if (!make)
            qWarning("No sound server: %s", dlerror());
        return make ? make() : nullptr;
    }();
    return s_server;
}
