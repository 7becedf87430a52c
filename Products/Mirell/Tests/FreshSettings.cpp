// Windows keep their sorting, groups and layout when they close; no test is to find those of the one before.
#include "Common/Platform/RegistryStore.h"

#include <gmock/gmock.h>

namespace {

class CSettingsEraser : public testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo& /*test*/) override
    {
        (void)orv::CRegistryKey(orv::RegRoot::User, QStringLiteral("Software")).DeleteTree();
    }
};

[[maybe_unused]] const bool s_isInstalled = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new CSettingsEraser);
    return true;
}();

} // namespace
