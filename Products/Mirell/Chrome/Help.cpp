#include "Products/Mirell/Chrome/Help.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/CHelpLauncher.h"

void ShowHelp(int topic)
{
    orv::CHelpLauncher(QString::fromUtf16(orv::ApplicationKeyPath)).ShowTopic(topic);
}
