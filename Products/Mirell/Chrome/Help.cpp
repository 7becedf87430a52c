#include "Products/Mirell/Chrome/Help.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/Utils/CHelpLauncher.h"

#include <QUrl>

void ShowHelp(int topic)
{
    OpenOrTell(nullptr, orv::CHelpLauncher(QString::fromUtf16(orv::ApplicationKeyPath)).GetAddress(topic));
}

QString GetWebPage(const QString& address)
{
    return QUrl(address).host().endsWith(QLatin1String(".example")) ? QString() : address;
}
