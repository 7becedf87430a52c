#include "Common/ThemeLib/List/GroupNavigation.h"

#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QAbstractListModel>
#include <QListView>
#include <QLocale>
#include <QScreen>
#include <QStyledItemDelegate>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;

namespace {

constexpr int s_buttonHeight = 20;
constexpr int s_rowHeight = 26;
constexpr int s_contentsWidth = 260;

// The groups of a list: title, and the number of items as user data.
class GroupModel : public QAbstractListModel {
public:
    GroupModel(const GroupingListView* list, QObject* parent)
        : QAbstractListModel(parent)
        , m_list(list)
    {
    }

    int rowCount(const QModelIndex&) const override { return m_list->Layout().GroupCount(); }

    QVariant data(const QModelIndex& index, int role) const override
    {
        if (role == Qt::DisplayRole)
            return m_list->GetRowText(m_list->Layout().RowOf({index.row(), -1}));
        if (role == Qt::UserRole)
            return m_list->Layout().ItemCount(index.row());
        return {};
    }

private:
    const GroupingListView* m_list;
};

class GroupDelegate : public QStyledItemDelegate {
public:
    GroupDelegate(int firstInView, int lastInView, QObject* parent)
        : QStyledItemDelegate(parent)
        , m_first(firstInView)
        , m_last(lastInView)
    {
    }

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return {100, s_rowHeight}; }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        if (option.state & (QStyle::State_MouseOver | QStyle::State_Selected))
            Look::Box(*painter, option.rect.adjusted(4, 1, -4, -1), Look::Hover(), {}, 3);
        if (index.row() >= m_first && index.row() <= m_last)
            painter->fillRect(QRect(option.rect.left(), option.rect.top(), 3, option.rect.height()), Look::Accent());

        const QString count = QLocale().toString(index.data(Qt::UserRole).toInt());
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
    int m_first;
    int m_last;
};

} // namespace

GroupNavigation::GroupNavigation(GroupingListView* list)
    : QWidget(list)
    , m_list(list)
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    m_previous = AddButton(QStringLiteral("chevron-double-up"), 17458);
    m_contents = AddButton(QStringLiteral("list"), 17460);
    m_next = AddButton(QStringLiteral("chevron-double-down"), 17459);
    connect(m_previous, &QToolButton::clicked, this, [this] { m_list->ScrollToNextGroup(-1); });
    connect(m_next, &QToolButton::clicked, this, [this] { m_list->ScrollToNextGroup(1); });
    connect(m_contents, &QToolButton::clicked, this, &GroupNavigation::ShowTableOfContents);
    hide();
}

QToolButton* GroupNavigation::AddButton(const QString& icon, int text)
{
    auto* button = new QToolButton(this);
    button->setIcon(ThemeIcon(icon));
    button->setIconSize({10, 10});
    button->setFixedHeight(s_buttonHeight);
    button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    button->setToolTip(Str(text));
    button->setAccessibleName(Str(text));
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus); // the list's own keys reach every group
    layout()->addWidget(button);
    return button;
}

void GroupNavigation::SetVisibleGroups(int first, int last)
{
    m_firstGroup = first;
    m_lastGroup = last;
    const int row = m_list->GetVisibleRows().first;
    m_previous->setEnabled(row > 0);
    m_next->setEnabled(last + 1 < m_list->Layout().GroupCount());
}

void GroupNavigation::ShowTableOfContents()
{
    auto* popup = new QFrame(this, Qt::Popup);
    popup->setAttribute(Qt::WA_DeleteOnClose);
    popup->setFrameShape(QFrame::Box);
    popup->setAccessibleName(Str(17460));

    auto* groups = new QListView(popup);
    groups->setFrameShape(QFrame::NoFrame);
    groups->setUniformItemSizes(true);
    groups->setMouseTracking(true);
    groups->setModel(new GroupModel(m_list, groups));
    groups->setItemDelegate(new GroupDelegate(m_firstGroup, m_lastGroup, groups));
    groups->setCurrentIndex(groups->model()->index(std::max(0, m_firstGroup), 0));
    auto* box = new QVBoxLayout(popup);
    box->setContentsMargins(1, 4, 1, 4);
    box->addWidget(groups);
    const auto choose = [this, popup](const QModelIndex& index) {
        m_list->EnsureVisible(m_list->Layout().RowOf({index.row(), -1}));
        m_list->SetFocusRow(m_list->Layout().RowOf({index.row(), -1}));
        popup->close();
        m_list->setFocus();
    };
    connect(groups, &QListView::clicked, popup, choose);
    connect(groups, &QListView::activated, popup, choose);

    // Up from the bottom of the list, beside the scroll bar.
    const int wanted = m_list->Layout().GroupCount() * s_rowHeight + 10;
    const int height = std::clamp(wanted, 80, std::max(80, m_list->height() - 20));
    const QPoint corner = m_list->mapToGlobal(QPoint(m_list->width() - width() - 4, m_list->height() - 4));
    popup->setGeometry(corner.x() - s_contentsWidth, corner.y() - height, s_contentsWidth, height);
    popup->show();
    groups->setFocus();
    groups->scrollTo(groups->currentIndex(), QAbstractItemView::PositionAtCenter);
}
