#include "Products/Mirell/Chrome/Help.h"

#include "Common/Platform/Programs.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/CHelpLauncher.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QUrl>

void ShowHelp(int topic)
{
    OpenPage(orv::CHelpLauncher(QString::fromUtf16(orv::ApplicationKeyPath)).GetAddress(topic));
}

void OpenPage(const QString& address)
{
    if (!orv::OpenWithUserProgram(address))
        MirellMessageBox(
            QApplication::activeWindow(), orv::Str(21077, "The page can't be opened. Check that a web browser"));
}

QString GetWebPage(const QString& address)
{
    return QUrl(address).host().endsWith(QLatin1String(".example")) ? QString() : address;
}
