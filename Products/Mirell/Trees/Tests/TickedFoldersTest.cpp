#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Trees/CCheckBoxFolderTreeCtrl.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

class SampleTree : public CTickedFolderTree {
public:
    SampleTree(CDataManager& data, orv::COptions& options, QString top)
        : CTickedFolderTree(data, options, nullptr)
        , m_data(data)
        , m_top(std::move(top))
    {
    }

private:
    std::vector<FolderItem> ListRoots() const override { return {{m_data.GetEntryForPath(m_top)}}; }

    CDataManager& m_data;
    const QString m_top;
};

TEST(TickedFolders, AWholeBranchIsOneAndOfABrokenOneEachStandsByItself)
{
    const QTemporaryDir folder;
    for (const auto& path : {u"Berlin/Night"_s, u"Berlin/Day"_s, u"Rome"_s})
        QDir(folder.path()).mkpath(path);
    CDataManager data{{}};
    orv::COptions options;
    auto* const tree = new SampleTree(data, options, folder.path());
    CCheckBoxFolderTreeCtrl view(tree, u"Folders"_s);
    view.show();
    QModelIndex night;
    tree->NavigateTo(
        data.GetEntryForPath(folder.filePath(u"Berlin/Night"_s)), [&](const QModelIndex& index) { night = index; });
    ASSERT_TRUE(QTest::qWaitFor([&] { return night.isValid(); }));
    const QModelIndex berlin = night.parent(), top = berlin.parent();
    const auto tick = [&](const QModelIndex& item, bool on) {
        tree->setData(item, on ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
    };
    using Ticked = CTickedFolderTree::Ticked;
    const QString all = folder.path(), berlinPath = folder.filePath(u"Berlin"_s);

    tick(top, true);
    EXPECT_EQ(night.data(Qt::CheckStateRole), Qt::Checked); // it comes along
    EXPECT_THAT(tree->GetTicked(), testing::ElementsAre(Ticked{all, true}));

    tick(night, false);
    EXPECT_EQ(top.data(Qt::CheckStateRole), Qt::PartiallyChecked);
    EXPECT_THAT(tree->GetTicked(),
        testing::ElementsAre(Ticked{all, false}, Ticked{berlinPath, false}, Ticked{berlinPath + u"/Day"_s, true},
            Ticked{folder.filePath(u"Rome"_s), true}));

    tick(top, false);
    tick(night, true);
    EXPECT_EQ(berlin.data(Qt::CheckStateRole), Qt::Unchecked);
    EXPECT_THAT(tree->GetTicked(), testing::ElementsAre(Ticked{berlinPath + u"/Night"_s, true}));
}

} // namespace
