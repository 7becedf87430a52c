#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/Controls/TreeModel.h"

#include <QDragMoveEvent>
#include <QMimeData>
#include <QScrollBar>
#include <QStandardItemModel>

#include <gtest/gtest.h>

namespace {

class Tree : public CBaseTreeCtrl {
public:
    using CBaseTreeCtrl::CBaseTreeCtrl;
    QString m_droppedOn;

protected:
    Qt::DropAction ChooseDropAction(
        const QMimeData&, const QModelIndex&, Qt::DropActions, Qt::KeyboardModifiers) const override
    {
        return Qt::MoveAction;
    }
    void Drop(const QMimeData&, const QModelIndex& target, Qt::DropAction) override
    {
        m_droppedOn = target.data().toString();
    }
};

struct Letter {
    char letter = 0;
    [[nodiscard]] bool IsSame(const Letter& other) const { return letter == other.letter; }
};

class Letters : public TreeModel<Letter> {
public:
    QVariant data(const QModelIndex& index, int /*role*/) const override { return QChar(NodeOf(index).item.letter); }
    QString Show(const QByteArray& letters)
    {
        std::vector<Letter> items;
        for (const char letter : letters)
            items.push_back({letter});
        SetChildren(Top(), items);
        QString shown;
        for (int row = 0; row < rowCount(); ++row)
            shown += index(row, 0).data().toString();
        return shown;
    }
};

} // namespace

TEST(TreeModel, FollowsItsListAlsoWhereAnItemStandsTwice)
{
    Letters tree;
    for (const char* const list : {"abc", "aabc", "abc", "cab", "abcab", "bb", "", "aa", "a"})
        EXPECT_EQ(tree.Show(list), QLatin1StringView(list));
}

TEST(BaseTree, TakesADropWhereThePointerRests)
{
    QStandardItemModel items;
    for (int i = 10; i < 90; ++i)
        items.appendRow(new QStandardItem(QString::number(i)));
    Tree tree(nullptr);
    tree.setModel(&items);
    tree.resize(200, 300);
    tree.show();

    const QMimeData data;
    const QPoint edge(50, tree.viewport()->height() - 5);
    const auto rest = [&] {
        QDragEnterEvent enter(edge, Qt::MoveAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(tree.viewport(), &enter);
        QDragMoveEvent move(edge, Qt::MoveAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(tree.viewport(), &move);
    };
    const auto drop = [&] {
        QDropEvent event(edge, Qt::MoveAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(tree.viewport(), &event);
        return tree.m_droppedOn;
    };
    rest();
    tree.verticalScrollBar()->setValue(20);
    const QString under = tree.indexAt(edge).data().toString();
    EXPECT_EQ(drop(), under) << "the tree has scrolled";

    rest();
    items.insertRow(0, new QStandardItem(QStringLiteral("1")));
    EXPECT_EQ(drop(), under) << "others have made a folder above it";
}
