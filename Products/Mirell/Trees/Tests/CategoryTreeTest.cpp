#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"
#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"
#include "Products/Mirell/Trees/CCategoryTree.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"

#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

namespace {

class CategoryTreeTest : public testing::Test {
protected:
    void ReadTree() { m_tree.Show(CCategoryTree::ReadCatalog(m_data)); }
    QStringList Below(const CatalogTreeItem& parent) const
    {
        const QModelIndex index = m_tree.FindItem(parent);
        QStringList names;
        for (int row = 0; row < m_tree.rowCount(index); ++row)
            names.append(m_tree.index(row, 0, index).data().toString());
        return names;
    }

    QTemporaryDir m_folder;
    CDataManager m_data{{m_folder.filePath(QStringLiteral("Catalog"))}};
    CCategoryTree m_tree{m_data};
};

TEST_F(CategoryTreeTest, ShowsWhatTheCatalogHasInTheOrderOfNames)
{
    CDBKeywordRec animals, dog;
    ASSERT_TRUE(m_data.GetKeywordHelper()->AddKeyword(0, QStringLiteral("Sea"), dog));
    ASSERT_TRUE(m_data.GetKeywordHelper()->AddKeyword(0, QStringLiteral("Animals"), animals));
    ASSERT_TRUE(m_data.GetKeywordHelper()->AddKeyword(animals.KW_ID, QStringLiteral("Dog"), dog));
    ReadTree();
    EXPECT_EQ(Below({CatalogKind::Heading, 18079}), QStringList({"Animals", "Sea"}));
    EXPECT_EQ(Below({CatalogKind::Keyword, animals.KW_ID}), QStringList({"Dog"}));
    EXPECT_EQ(Below({CatalogKind::Heading, 1389}).size(), 4); // a new catalog has some categories

    // What stays is the same row, whatever comes before it.
    const QPersistentModelIndex row = m_tree.FindItem({CatalogKind::Keyword, dog.KW_ID});
    ASSERT_TRUE(m_data.GetKeywordHelper()->RenameKeyword(animals.KW_ID, QStringLiteral("Zoo")));
    ReadTree();
    EXPECT_EQ(Below({CatalogKind::Heading, 18079}), QStringList({"Sea", "Zoo"}));
    EXPECT_EQ(row.data().toString(), QStringLiteral("Dog"));
}

TEST_F(CategoryTreeTest, WhatABusyCatalogDoesntTellStays)
{
    ReadTree();
    CatalogBranches branches = CCategoryTree::ReadCatalog(m_data);
    branches[0].below.clear();
    m_tree.Show(branches, false);
    EXPECT_EQ(Below({CatalogKind::Heading, 1389}).size(), 4);
    m_tree.Show(branches);
    EXPECT_TRUE(Below({CatalogKind::Heading, 1389}).isEmpty());
}

TEST_F(CategoryTreeTest, TurnsRowsIntoASelectionAndBack)
{
    ReadTree();
    CatalogSelection selection;
    selection.ratings = {5, 0};
    selection.labels = {CColorLabelMapper::GetLabelName(2), QString()};
    selection.special = SpecialTagged;
    const QModelIndexList rows = m_tree.ToRows(selection);
    EXPECT_EQ(rows.size(), 5);
    EXPECT_EQ(m_tree.ToSelection(rows), selection);
}

TEST_F(CategoryTreeTest, TheCatalogKeepsTheKeysThatGiveKeywords)
{
    using Keys = CCategoryAccelUpdater;
    for (const char* text : {"K", "7", "Ctrl+Alt+K", "Shift+F12"}) {
        const QKeySequence keys(QString::fromLatin1(text));
        EXPECT_EQ(Keys::FromCatalogKey(Keys::ToCatalogKey(keys)), keys);
    }
    EXPECT_EQ(Keys::ToCatalogKey(QKeySequence(Qt::Key_Return)), 0);
    EXPECT_EQ(Keys::ToCatalogKey(QKeySequence(Qt::Key_K, Qt::Key_L)), 0);

    CDBKeywordRec keyword;
    ASSERT_TRUE(m_data.GetKeywordHelper()->AddKeyword(0, QStringLiteral("Sea"), keyword));
    const int32_t key = Keys::ToCatalogKey(QKeySequence(Qt::Key_K));
    std::vector<CDBAccelRec> change(1);
    std::unordered_map<int32_t, CDBAccelRec> kept;
    const auto update = [&](int64_t keywordId) {
        change[0] = {.ACCELKEY = key, .KW_ID = keywordId, .TS = {}};
        EXPECT_TRUE(m_data.GetDatabase()->Do(CDatabaseRequestManager::UpdateAcceleratorsByTableTypeID, 1, change));
        EXPECT_TRUE(m_data.GetDatabase()->Do(CDatabaseRequestManager::GetAcceleratorsByTableTypeID, 1, kept));
    };
    update(keyword.KW_ID);
    EXPECT_EQ(kept.at(key).KW_ID, keyword.KW_ID);
    update(0);
    EXPECT_TRUE(kept.empty());
}

TEST(CategoryTreeCtrl, MovingOverHeadingsLeavesTheFolder)
{
    const TestPictures pictures;
    TestWindow window;
    window.show();
    ASSERT_TRUE(window.Browse(pictures.Path()));
    const DirEntryRefCountPtr folder
        = window.GetDataManager()->GetEntryForPath(pictures.Path(QStringLiteral("Holidays")));
    window.OnFoldersSelected(CDirRefTable({folder}), false);

    CCategoryTreeCtrl tree(window, &window);
    tree.show();
    ASSERT_TRUE(QTest::qWaitFor([&] { return tree.model()->rowCount() > 0; }));
    QTest::keyClick(&tree, Qt::Key_Right);
    QTest::qWait(400); // the keyboard chooses after a moment
    EXPECT_EQ(window.GetSingleFolder(), folder);
}

} // namespace
