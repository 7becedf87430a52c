#include "Products/Mirell/App/CrashMessage.h"

#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>

int ShowCrashMessage(int& argc, char** argv)
{
    const QApplication application(argc, argv);
    StartTheme(orv::COptions().Get<orv::CGenericOptions>()->theme);
    MirellMessageBox(nullptr,
        orv::Str(659, "%1 has met a problem it can't recover from").arg(orv::Str(1034, "MirellDesk")),
        MessageButtons::Ok, MessageIcon::Error);
    return 0;
}
