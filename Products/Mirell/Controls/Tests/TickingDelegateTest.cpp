#include "Products/Mirell/Controls/CTickingDelegate.h"

#include <QLineEdit>
#include <QStandardItemModel>
#include <QTreeView>

#include <gtest/gtest.h>

TEST(TickingDelegate, KeepsTheNameThatIsBeingTyped)
{
    QStandardItemModel items;
    items.appendRow(new QStandardItem(QStringLiteral("Summer")));
    items.appendRow(new QStandardItem(QStringLiteral("Winter")));
    QTreeView tree;
    tree.setItemDelegate(new CTickingDelegate(&tree));
    tree.setModel(&items);
    tree.show();
    tree.edit(items.index(0, 0));
    auto* const name = tree.findChild<QLineEdit*>();
    ASSERT_TRUE(name && name->text() == QStringLiteral("Summer"));
    name->setText(QStringLiteral("Alps"));
    Q_EMIT items.dataChanged(items.index(0, 0), items.index(1, 0)); // the tree was read again
    EXPECT_EQ(name->text(), QStringLiteral("Alps"));
}
