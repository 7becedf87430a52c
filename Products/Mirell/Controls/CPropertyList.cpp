#include "Products/Mirell/Controls/CPropertyList.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QClipboard>
#include <QContextMenuEvent>
#include <QGuiApplication>
#include <QHeaderView>
#include <QMenu>

using orv::Str;

namespace mirell {

CPropertyList::CPropertyList(QWidget* parent)
    : QTreeWidget(parent)
{
    setColumnCount(2);
    setHeaderHidden(true);
    setFrameShape(NoFrame);
    setIndentation(Look::GroupGap);
    setUniformRowHeights(true);
    setAccessibleName(Str(988, "Properties"));
    header()->setStretchLastSection(true);
    connect(this, &QTreeWidget::itemExpanded, this, [this](const auto* item) { m_folded.removeAll(item->text(0)); });
    connect(this, &QTreeWidget::itemCollapsed, this, [this](const auto* item) { m_folded << item->text(0); });
}

void CPropertyList::Show(const std::vector<Group>& groups)
{
    const bool isFirst = topLevelItemCount() == 0;
    clear();
    for (const Group& group : groups) {
        auto* const top = new QTreeWidgetItem(this, {group.title});
        top->setFont(0, Look::Strong());
        top->setFirstColumnSpanned(true);
        top->setExpanded(!m_folded.contains(group.title));
        for (const Row& row : group.rows) {
            auto* const item = new QTreeWidgetItem(top, {row.name, QString(row.value).simplified()});
            item->setForeground(0, Look::Dim());
            item->setToolTip(1, row.value);
        }
    }
    if (isFirst)
        resizeColumnToContents(0);
}

void CPropertyList::CopyValue() const
{
    if (const QTreeWidgetItem* item = currentItem())
        QGuiApplication::clipboard()->setText(item->text(item->parent() ? 1 : 0));
}

void CPropertyList::CopyAll() const
{
    QString text;
    for (int i = 0; i < topLevelItemCount(); ++i) {
        const QTreeWidgetItem* const top = topLevelItem(i);
        text += top->text(0) + u'\n';
        for (int row = 0; row < top->childCount(); ++row)
            text += top->child(row)->text(0) + u'\t' + top->child(row)->text(1) + u'\n';
    }
    QGuiApplication::clipboard()->setText(text);
}

void CPropertyList::SetAllOpen(bool isOpen)
{
    if (!isOpen && currentItem() && currentItem()->parent()) // its group would open again by itself
        setCurrentItem(currentItem()->parent());
    for (int i = 0; i < topLevelItemCount(); ++i)
        topLevelItem(i)->setExpanded(isOpen); // expandAll() wouldn't tell which are folded
}

void CPropertyList::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    menu.addAction(Str(268221, "Copy the &value"), this, &CPropertyList::CopyValue)->setEnabled(currentItem());
    menu.addAction(Str(268222, "Copy &all"), this, &CPropertyList::CopyAll);
    menu.addSeparator();
    menu.addAction(Str(22189, "&Open all groups"), this, [this] { SetAllOpen(true); });
    menu.addAction(Str(22190, "&Close all groups"), this, [this] { SetAllOpen(false); });
    menu.exec(event->globalPos());
}

void CPropertyList::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Copy))
        CopyValue();
    else
        QTreeWidget::keyPressEvent(event);
}

} // namespace mirell
