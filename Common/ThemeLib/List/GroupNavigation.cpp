#include "Common/ThemeLib/List/GroupNavigation.h"

#include "Common/ThemeLib/List/CTOCWnd.h"
#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;
using orv::TextId;

namespace {

constexpr int s_buttonHeight = 20;
constexpr int s_contentsWidth = 260;

} // namespace

GroupNavigation::GroupNavigation(GroupingListView* list)
    : QWidget(list)
    , m_list(list)
{
    setFixedHeight(3 * s_buttonHeight); // the scroll bar gets the rest
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    m_previous = AddButton(QStringLiteral("chevron-double-up"), TextId(17458, "Previous group"));
    m_contents = AddButton(QStringLiteral("list"), TextId(17460, "Go to group"));
    m_next = AddButton(QStringLiteral("chevron-double-down"), TextId(17459, "Next group"));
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

void GroupNavigation::paintEvent(QPaintEvent* /*event*/)
{
    QPainter(this).fillRect(rect(), m_list->BackgroundColor());
}

void GroupNavigation::SetLastVisibleGroup(int last)
{
    const int row = m_list->GetVisibleRows().first;
    m_previous->setEnabled(row > 0);
    m_next->setEnabled(last + 1 < m_list->Layout().GroupCount());
}

void GroupNavigation::ShowTableOfContents()
{
    auto* popup = new QFrame(this, Qt::Popup);
    popup->setAttribute(Qt::WA_DeleteOnClose);
    popup->setFrameShape(QFrame::Box);
    popup->setForegroundRole(QPalette::Mid); // one line around it
    popup->setAccessibleName(Str(17460, "Go to group"));

    auto* groups = new CTOCWnd(m_list, popup);
    auto* box = new QVBoxLayout(popup);
    box->setContentsMargins(1, 4, 1, 4);
    box->addWidget(groups);
    connect(groups, &CTOCWnd::GroupChosen, popup, &QWidget::close);

    // Up from the bottom of the list, beside the scroll bar.
    const int wanted = m_list->Layout().GroupCount() * CTOCWnd::RowHeight + 10;
    const int height = std::clamp(wanted, 80, std::max(80, m_list->height() - 20));
    const QPoint corner = m_list->mapToGlobal(QPoint(m_list->width() - width() - 4, m_list->height() - 4));
    popup->setGeometry(corner.x() - s_contentsWidth, corner.y() - height, s_contentsWidth, height);
    popup->show();
    groups->setFocus();
}
