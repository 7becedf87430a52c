#include "Common/Settings/CBrowserOptions.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"
#include "Products/Mirell/ViewFilter/CPathBox.h"
#include "Products/Mirell/ViewFilter/CQuickSearch.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QCompleter>
#include <QMenu>
#include <QToolBar>

namespace {

class AddressBox : public testing::Test {
protected:
    AddressBox()
        : m_bar(new CViewFilterCtrl(m_window, &m_window))
    {
        auto* toolBar = m_window.addToolBar(QString());
        toolBar->addWidget(m_bar);
        m_window.show();
    }

    TestPictures m_pictures;
    TestWindow m_window;
    CViewFilterCtrl* m_bar;
};

TEST_F(AddressBox, TypedPathIsBrowsedAndRemembered)
{
    ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    m_bar->GetPathBox()->EditPath();
    auto* field = m_bar->findChild<QComboBox*>();
    EXPECT_EQ(field->currentText(), m_pictures.Path());

    QTest::keyClicks(field, m_pictures.Path(QStringLiteral("Holidays")) + u' ');
    QTest::keyClick(field, Qt::Key_Return);
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_window.List().RowCount() == 0; }));
    EXPECT_EQ(m_window.GetSingleFolder()->GetName(), u"Holidays");
    EXPECT_EQ(field->itemText(0), m_pictures.Path(QStringLiteral("Holidays")));
    EXPECT_EQ(field->itemText(1), m_pictures.Path());
    EXPECT_FALSE(field->isVisible()) << "the way to the folder takes its place again";
    m_bar->GetPathBox()->Forget(CDirRefTable({m_window.GetSingleFolder()}));
    EXPECT_EQ(field->itemText(0), m_pictures.Path());

    ASSERT_TRUE(QDir().mkdir(m_pictures.Path(QStringLiteral("Holidays "))));
    m_bar->GetPathBox()->EditPath(m_pictures.Path(QStringLiteral("Holidays ")));
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([this] { return m_window.GetSingleFolder()->GetName() == u"Holidays "; }));
}

TEST_F(AddressBox, TabCompletesAFolderAndTheHistoryForgetsOneThatIsGone)
{
    ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&m_window));
    m_bar->GetPathBox()->EditPath();
    auto* field = m_bar->findChild<QComboBox*>();
    QTest::keyClicks(field, m_pictures.Path(QStringLiteral("hol")));
    ASSERT_TRUE(QTest::qWaitFor([=] { return field->completer()->popup()->isVisible(); }));
    QTest::keyClick(field->completer()->popup(), Qt::Key_Tab);
    EXPECT_EQ(field->currentText(), m_pictures.Path(QStringLiteral("Holidays/")));
    QTest::keyClick(field, Qt::Key_Return);
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_window.GetSingleFolder()->GetName() == u"Holidays"; }));

    m_bar->GetPathBox()->EditPath(QStringLiteral(".."));
    QTest::keyClick(field, Qt::Key_Return);
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_window.GetSingleFolder()->GetPath() == m_pictures.Path(); }));
    const QString gone = field->itemText(1);
    ASSERT_TRUE(QDir().rmdir(gone));
    m_bar->GetPathBox()->ShowDropDown();
    EXPECT_TRUE(QTest::qWaitFor([&] { return field->findText(gone) < 0; }));
    EXPECT_EQ(field->currentText(), m_pictures.Path());
}

TEST_F(AddressBox, ArrowOfALevelListsItsFolders)
{
    ASSERT_TRUE(QDir().mkdir(m_pictures.Path(QStringLiteral(".hidden"))));
    ASSERT_TRUE(QDir().mkdir(m_pictures.Path(QStringLiteral("Cats & dogs"))));
    ASSERT_TRUE(m_window.Browse(m_pictures.Path(QStringLiteral("Holidays"))));
    auto* way = m_bar->findChild<CFolderBreadcrumb*>();
    QFocusEvent focus(QEvent::FocusIn);
    QApplication::sendEvent(way, &focus);
    QTest::keyClick(way, Qt::Key_Left);
    QTest::keyClick(way, Qt::Key_Down);

    ASSERT_TRUE(QTest::qWaitFor([this] { return m_bar->findChild<QMenu*>() != nullptr; }));
    const QList<QAction*> folders = m_bar->findChild<QMenu*>()->actions();
    ASSERT_EQ(folders.size(), 2);
    EXPECT_TRUE(folders[1]->isChecked()) << "the one that is shown";
    folders[0]->trigger();
    EXPECT_EQ(m_window.GetSingleFolder()->GetName(), u"Cats & dogs");
}

TEST_F(AddressBox, LongPathNeedsNoMoreRoomThanOthers)
{
    const QString folder = m_pictures.Path(QString(200, u'w'));
    ASSERT_TRUE(QDir().mkdir(folder));
    ASSERT_TRUE(m_window.Browse(folder));
    EXPECT_LT(m_bar->minimumSizeHint().width(), 500) << "or the tool bar hides it";
}

TEST_F(AddressBox, EscapeLeavesEverythingAsItWas)
{
    ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    m_bar->GetPathBox()->EditPath(QStringLiteral("/nowhere"));
    QTest::keyClick(m_bar->findChild<QComboBox*>(), Qt::Key_Escape);
    EXPECT_EQ(m_bar->findChild<QComboBox*>()->currentText(), m_pictures.Path());
    EXPECT_EQ(m_window.List().RowCount(), 4);
}

TEST_F(AddressBox, RemembersTheSearchesOfAllWindows)
{
    TestWindow other;
    const auto search = [](CViewFilterCtrl& bar, const QString& text) {
        auto* field = bar.findChild<CQuickSearch*>();
        field->setText(text);
        QTest::keyClick(field, Qt::Key_Return);
    };
    search(*new CViewFilterCtrl(other, &other), QStringLiteral("sea"));
    search(*m_bar, QStringLiteral("gull"));
    EXPECT_EQ(other.GetOptions()->Get<orv::CBrowserOptions>()->simpleSearchHistory.Get(),
        QStringList({QStringLiteral("gull"), QStringLiteral("sea")}));
}

} // namespace
