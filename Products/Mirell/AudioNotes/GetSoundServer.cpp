#include "Common/Platform/OwnModule.h"
#include "Products/Mirell/AudioNotes/ISoundServer.h"

ISoundServer* GetSoundServer()
{
    static const auto s_server = orv::LoadOwnModule<ISoundServer>("AudioNotes", "MakeSoundServer");
    if (!s_server)
        qWarning("No sound server: %s", s_server.error().message.c_str());
    return s_server.value_or(nullptr);
}
