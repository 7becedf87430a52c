#include "Common/Platform/OwnModule.h"
#include "Products/Mirell/OnlineClient/Private/IOnlineModule.h"

IOnlineModule* GetOnlineModule()
{
    static IOnlineModule* const s_module = []() -> IOnlineModule* {
        const auto module = orv::LoadOwnModule<IOnlineModule>("OnlineClient", "MakeOnlineModule");
        if (!module)
            qWarning("No online storage: %s", module.error().message.c_str());
        return module.value_or(nullptr);
    }();
    return s_module;
}
