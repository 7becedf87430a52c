#include "Common/UIControls/SaveAs/CPlugInSettingsDialog.h"

#include <QTest>
#include <QTreeWidget>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

TEST(PlugInSettingsDialog, SwitchesModulesOffButNotTheStandardOne)
{
    const auto pressSpaceOn = [](const QString& name) {
        CPlugInSettingsDialog dialog(nullptr);
        auto* list = dialog.findChild<QTreeWidget*>();
        list->setCurrentItem(list->findItems(name, Qt::MatchExactly).value(0));
        QTest::keyClick(list, Qt::Key_Space);
        return dialog.Store();
    };
    EXPECT_FALSE(pressSpaceOn(u"Standard formats"_s));
    EXPECT_TRUE(pressSpaceOn(u"Drawings"_s)) << "it needs a restart";
    EXPECT_EQ(PlugInSettings::Load().disabledModules, QStringList(u"ID_SVG.apl"_s));
    EXPECT_TRUE(pressSpaceOn(u"Drawings"_s));
    EXPECT_EQ(PlugInSettings::Load().disabledModules, QStringList());
}

} // namespace
