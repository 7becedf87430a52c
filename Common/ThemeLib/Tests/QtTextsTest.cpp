#include "Common/ThemeLib/QtTexts.h"

#include <QFileSystemModel>
#include <QLineEdit>
#include <QMenu>

#include <gtest/gtest.h>

// Qt may word them anew: then the table no longer finds them.
TEST(QtTexts, AreThoseOfTheProgram)
{
    UseOwnTextsForQt();
    constexpr int Modified = 3;
    EXPECT_EQ(QFileSystemModel().headerData(Modified, Qt::Horizontal).toString(), u"Date modified");

    QLineEdit field;
    const std::unique_ptr<QMenu> menu(field.createStandardContextMenu());
    EXPECT_TRUE(std::ranges::any_of(
        menu->actions(), [](const QAction* action) { return action->text().startsWith(u"Select all"); }));
}
