#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/Places/CFolderTree.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

namespace {

// A tree with one folder at the top.
class SampleTree : public CFolderTree {
public:
    SampleTree(CDataManager& dataManager, orv::COptions& options, QString top)
        : CFolderTree(dataManager, options, nullptr)
        , m_data(dataManager)
        , m_path(std::move(top))
    {
    }

private:
    std::vector<FolderItem> ListRoots() const override
    {
        return {{m_data.GetEntryForPath(m_path), QStringLiteral("Top")}};
    }

    CDataManager& m_data;
    QString m_path;
};

class FolderTreeTest : public testing::Test {
protected:
    FolderTreeTest()
    {
        for (const char* path :
            {"Berlin/Night", "Rome 2", "Rome 10/[Originals]", ".hidden", "[Developed]", "Berlin/Day"})
            Make(path);
        m_options.Get<orv::CFileListOptions>()->showHiddenFiles = false; // options outlive a test
        m_view.setModel(&m_tree);
        m_view.show();
    }
    void Make(const char* path) { ASSERT_TRUE(QDir(m_folder.path()).mkpath(path)); }
    DirEntryRefCountPtr Entry(const QString& below) { return m_data.GetEntryForPath(m_folder.filePath(below)); }

    // "Top(Berlin(Day Night) Rome)": what the model has, in its order.
    QString Rows(const QModelIndex& parent = {}) const
    {
        QStringList rows;
        for (int row = 0; row < m_tree.rowCount(parent); ++row) {
            const QModelIndex item = m_tree.index(row, 0, parent);
            const QString below = Rows(item);
            rows.append(item.data().toString() + (below.isEmpty() ? QString() : u'(' + below + u')'));
        }
        return rows.join(u' ');
    }
    testing::AssertionResult Becomes(const QString& rows)
    {
        return QTest::qWaitFor([&] { return Rows() == rows; }) ? testing::AssertionSuccess()
                                                               : testing::AssertionFailure() << Rows().toStdString();
    }

    QTemporaryDir m_folder;
    CDataManager m_data{{}};
    orv::COptions m_options;
    SampleTree m_tree{m_data, m_options, m_folder.path()};
    CBaseTreeCtrl m_view{nullptr};
};

TEST_F(FolderTreeTest, ListsAFolderWhenItIsOpened)
{
    ASSERT_TRUE(Becomes(QStringLiteral("Top")));
    const QPersistentModelIndex top = m_tree.index(0, 0);
    m_view.expand(top);
    ASSERT_TRUE(Becomes(QStringLiteral("Top(Berlin Rome 2 Rome 10)")));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !m_tree.hasChildren(m_tree.index(1, 0, top)); })); // Rome 2 is empty
    EXPECT_TRUE(QTest::qWaitFor([&] { return !m_tree.hasChildren(m_tree.index(2, 0, top)); })); // holds only originals
    EXPECT_TRUE(m_tree.hasChildren(m_tree.index(0, 0, top)));
    for (const bool has : {true, false}) { // nobody watches closed folders
        has ? Make("Rome 2/Forum") : void(QDir(m_folder.path()).rmdir(QStringLiteral("Rome 2/Forum")));
        m_tree.Refresh(Entry(QStringLiteral("Rome 2")));
        EXPECT_TRUE(QTest::qWaitFor([&] { return m_tree.hasChildren(m_tree.index(1, 0, top)) == has; }));
    }
    Make("Rome 2/Baths");
    m_tree.LookForArrow(Entry(QStringLiteral("Rome 2")));
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_tree.hasChildren(m_tree.index(1, 0, top)); }));

    m_options.Get<orv::CFileListOptions>()->showHiddenFiles = true;
    Make("[Developed]/Day");
    m_tree.RefreshAll();
    EXPECT_TRUE(Becomes(QStringLiteral("Top(.hidden [Developed] Berlin Rome 2 Rome 10)")));
    const QPersistentModelIndex developed = m_tree.index(1, 0, top);
    const auto isMarked
        = [&] { return developed.data(Qt::ToolTipRole).toString().contains(QStringLiteral("Kept out")); };
    EXPECT_TRUE(QTest::qWaitFor(isMarked));
    m_view.expand(developed);
    EXPECT_TRUE(Becomes(QStringLiteral("Top(.hidden [Developed](Day) Berlin Rome 2 Rome 10)")));
    EXPECT_TRUE(isMarked());
}

TEST_F(FolderTreeTest, FindsTheWayToAFolderThatIsStillClosed)
{
    QString found;
    m_tree.NavigateTo(
        Entry(QStringLiteral("Berlin/Night")), [&](const QModelIndex& item) { found = item.data().toString(); });
    EXPECT_TRUE(QTest::qWaitFor([&] { return !found.isEmpty(); }));
    EXPECT_EQ(found, QStringLiteral("Night"));
}

TEST_F(FolderTreeTest, WhatIsChosenStaysInSightWhileRememberedFoldersOpen)
{
    for (int i = 0; i < 60; ++i)
        Make(("Berlin/Street " + std::to_string(i)).c_str());
    m_view.resize(200, 200);
    const QStringList open{m_folder.path(), m_folder.filePath(QStringLiteral("Berlin"))};
    m_view.RestoreState({open.first(1), {}});
    ASSERT_TRUE(Becomes(QStringLiteral("Top(Berlin Rome 2 Rome 10)")));
    const QPersistentModelIndex chosen = m_tree.index(2, 0, m_tree.index(0, 0));
    m_view.setCurrentIndex(chosen);
    m_view.RestoreState({open, m_folder.filePath(QStringLiteral("Berlin/Street 9"))});
    ASSERT_TRUE(QTest::qWaitFor([&] { return m_tree.rowCount(m_tree.index(0, 0, m_tree.index(0, 0))) > 60; }));
    QCoreApplication::processEvents();
    EXPECT_TRUE(m_view.viewport()->rect().contains(m_view.visualRect(chosen).center()));
}

TEST_F(FolderTreeTest, FollowsTheDiskAndKeepsWhatIsOpen)
{
    const QString onDriveThatIsAway = QStringLiteral("/media/away");
    m_view.RestoreState({{m_folder.path(), onDriveThatIsAway, m_folder.filePath(QStringLiteral("Berlin"))}, {}});
    ASSERT_TRUE(Becomes(QStringLiteral("Top(Berlin(Day Night) Rome 2 Rome 10)")));

    Make("Athens"); // at once: what is shown is watched already
    ASSERT_TRUE(Becomes(QStringLiteral("Top(Athens Berlin(Day Night) Rome 2 Rome 10)")));
    ASSERT_TRUE(QDir(m_folder.path()).rename(QStringLiteral("Berlin"), QStringLiteral("Zurich")));
    ASSERT_TRUE(QDir(m_folder.path()).rmdir(QStringLiteral("Rome 2")));
    EXPECT_TRUE(Becomes(QStringLiteral("Top(Athens Rome 10 Zurich(Day Night))")));
    EXPECT_EQ(m_view.GetState().openItems,
        QStringList({m_folder.path(), m_folder.filePath(QStringLiteral("Zurich")), onDriveThatIsAway}));
}

} // namespace
