#include "Products/Mirell/App/FirstRun.h"

#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Utils/RegKey.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_hasRun = "UserRun"_L1;

orv::RegKey SettingsKey(orv::RegRoot root)
{
    return {root, QString::fromUtf16(orv::ApplicationKeyPath)};
}

} // namespace

bool IsFirstRun()
{
    return SettingsKey(orv::RegRoot::User).GetString(s_hasRun) != u"1"_s;
}

void PrepareFirstRun(orv::CGlobalOptions& globalOptions, orv::COptions& options)
{
    const orv::CRegistryTransaction transaction;
    globalOptions.showStartupWizard = SettingsKey(orv::RegRoot::Machine).GetDWORD(u"ShowStartupWizard"_s, 1) != 0;
    globalOptions.Save();

    // Nobody is asked anything, and most people want to go on where they stopped.
    const auto browser = options.Get<orv::CBrowserOptions>();
    browser->startInLastDir = true;
    browser->Save();
    SettingsKey(orv::RegRoot::User).SetString(s_hasRun, u"1"_s);
}
