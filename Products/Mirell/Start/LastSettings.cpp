#include "Products/Mirell/Start/LastSettings.h"

#include "Common/Platform/DesktopNotice.h"
#include "Common/Platform/HeldUpSettings.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QGuiApplication>

using namespace std::chrono_literals;
using orv::Str;

void WriteLastSettings()
{
    if (!orv::WriteHeldUpSettings(5s))
        orv::ShowDesktopNotice(QGuiApplication::applicationDisplayName(),
            Str(59017, "Changed settings couldn't be saved"),
            Str(59018, "Another program may keep their file locked, or the disk may be full."));
}
