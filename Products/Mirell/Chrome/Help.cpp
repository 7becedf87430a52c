#include "Products/Mirell/Chrome/Help.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/CHelpLauncher.h"

bool HasHelp()
{
    return orv::CHelpLauncher(QString::fromUtf16(orv::ApplicationKeyPath)).HasHelp();
}

void ShowHelp(int topic)
{
    orv::CHelpLauncher(QString::fromUtf16(orv::ApplicationKeyPath)).ShowTopic(topic);
}
