#include "Common/ThemeLib/List/CTOCWnd.h"

#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QAbstractListModel>
#include <QLocale>
#include <QStyledItemDelegate>

namespace {

std::pair<int, int> GroupsInView(const GroupingListView& list)
{
    const auto [first, last] = list.GetVisibleRows();
    return {list.Layout().Locate(first).group, list.Layout().Locate(last).group};
}

class GroupModel : public QAbstractListModel {
public:
    GroupModel(const GroupingListView* list, QObject* parent)
        : QAbstractListModel(parent)
        , m_list(list)
    {
        connect(list, &GroupingListView::ContentReplaced, this, [this] {
            beginResetModel();
            endResetModel();
        });
    }

    int rowCount(const QModelIndex&) const override { return m_list->Layout().GroupCount(); }

    QVariant data(const QModelIndex& index, int role) const override
    {
        const bool isTitle = role == Qt::DisplayRole || role == Qt::ToolTipRole;
        return isTitle ? m_list->GetRowText(m_list->Layout().RowOf({index.row(), -1})) : QVariant();
    }

private:
    const GroupingListView* m_list;
};

class GroupDelegate : public QStyledItemDelegate {
public:
    GroupDelegate(const GroupingListView* list, QObject* parent)
        : QStyledItemDelegate(parent)
        , m_list(list)
    {
    }

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return {0, CTOCWnd::RowHeight}; }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        if (option.state & (QStyle::State_MouseOver | QStyle::State_HasFocus))
            Look::Box(*painter, option.rect.adjusted(4, 1, -4, -1), Look::Hover(), {}, 3);
        if (const auto [first, last] = GroupsInView(*m_list); index.row() >= first && index.row() <= last)
            painter->fillRect(QRect(option.rect.left(), option.rect.top(), 3, option.rect.height()), Look::Accent());

        const QString count = QLocale().toString(m_list->Layout().ItemCount(index.row()));
        const QRect text = option.rect.adjusted(14, 0, -12, 0);
        painter->setFont(Look::Small());
        const QFontMetrics metrics(painter->font());
        painter->setPen(Look::Dim());
        painter->drawText(text, Qt::AlignVCenter | Qt::AlignRight, count);
        painter->setPen(Look::Text());
        const QString title = index.data().toString();
        painter->drawText(text, Qt::AlignVCenter,
            metrics.elidedText(title, title.contains(u'/') ? Qt::ElideMiddle : Qt::ElideRight,
                text.width() - metrics.horizontalAdvance(count) - 12));
    }

private:
    const GroupingListView* m_list;
};

} // namespace

CTOCWnd::CTOCWnd(GroupingListView* list, QWidget* parent)
    : QListView(parent)
    , m_list(list)
{
    setAccessibleName(orv::Str(17460, "Go to group"));
    setFrameShape(QFrame::NoFrame);
    setUniformItemSizes(true);
    setMouseTracking(true);
    setSelectionMode(NoSelection);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setModel(new GroupModel(list, this));
    setItemDelegate(new GroupDelegate(list, this));
    connect(this, &QListView::clicked, this, &CTOCWnd::GoTo);
    connect(this, &QListView::activated, this, &CTOCWnd::GoTo);
    connect(list, &GroupingListView::VisibleRowsChanged, this, &CTOCWnd::FollowList);
}

void CTOCWnd::showEvent(QShowEvent* event)
{
    QListView::showEvent(event);
    FollowList();
}

void CTOCWnd::FollowList()
{
    if (!isVisible())
        return;
    if (!underMouse()) // else the lines would run away from the pointer
        setCurrentIndex(model()->index(GroupsInView(*m_list).first, 0));
    viewport()->update();
}

void CTOCWnd::GoTo(const QModelIndex& group)
{
    const int header = m_list->Layout().RowOf({group.row(), -1});
    m_list->SetExpanded(group.row(), true);
    m_list->EnsureVisible(header);
    m_list->SetFocusRow(header);
    Q_EMIT GroupChosen();
    m_list->setFocus();
}

void CTOCWnd::paintEvent(QPaintEvent* event)
{
    QListView::paintEvent(event);
    if (m_list->Layout().IsGrouped() || m_list->RowCount() == 0)
        return;
    QPainter painter(viewport());
    painter.setPen(Look::Dim());
    painter.drawText(viewport()->rect().adjusted(Look::PaneMargin, Look::PaneMargin, -Look::PaneMargin, 0),
        Qt::AlignHCenter | Qt::TextWordWrap, orv::Str(203, "The list isn't grouped."));
}
