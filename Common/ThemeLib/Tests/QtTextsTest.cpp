#include "Common/ThemeLib/QtTexts.h"

#include <QFileDialog>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QMenu>
#include <QToolButton>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// Qt may word them anew: then the table no longer finds them.
TEST(QtTexts, AreThoseOfTheProgram)
{
    UseOwnTextsForQt();
    constexpr int Modified = 3;
    EXPECT_EQ(QFileSystemModel().headerData(Modified, Qt::Horizontal).toString(), u"Date modified");
    EXPECT_EQ(QFileDialog().findChild<QToolButton*>(u"newFolderButton"_s)->toolTip(), u"New folder");

    QLineEdit field;
    const std::unique_ptr<QMenu> menu(field.createStandardContextMenu());
    EXPECT_TRUE(std::ranges::any_of(
        menu->actions(), [](const QAction* action) { return action->text().startsWith(u"Select all"); }));
}
