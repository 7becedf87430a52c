#include "Products/Mirell/Online/Frame/CLocalHeaderBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Online/Commands.h"

#include <QLabel>
#include <QPainter>
#include <QSplitter>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

CLocalHeaderBar::CLocalHeaderBar(CommandActions& actions, QSplitter& splitter, QWidget& local)
    : m_splitter(splitter)
    , m_local(local)
    , m_fold(
          IconButton(u"chevron-down"_s, Str(295221, "Hide the folders of this computer, or bring them back"), 24, 12))
{
    setFixedHeight(Look::ControlHeight);
    auto* const title = new QLabel(Str(21875, "This computer"));
    title->setFont(Look::Small());
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(Look::Step, 0, Look::PaneMargin, 0);
    row->setSpacing(Look::Step);
    row->addWidget(m_fold);
    row->addWidget(title);
    row->addStretch();
    for (const int command : {Cmd::UploadSelection, Cmd::DownloadSelection, Cmd::SyncedFolders}) {
        auto* const button = new QToolButton;
        button->setDefaultAction(actions.Get(command));
        button->setToolButtonStyle(command == Cmd::SyncedFolders ? Qt::ToolButtonTextOnly : Qt::ToolButtonIconOnly);
        button->setFocusPolicy(Qt::TabFocus);
        row->addWidget(button);
    }
    connect(m_fold, &QToolButton::clicked, this, [this] { SetExpanded(!IsExpanded()); });
}

bool CLocalHeaderBar::IsExpanded() const
{
    return !m_local.isHidden();
}

void CLocalHeaderBar::SetExpanded(bool expanded)
{
    if (expanded == IsExpanded())
        return;
    if (!expanded)
        m_sizes = m_splitter.sizes();
    m_local.setVisible(expanded);
    if (expanded && !m_sizes.isEmpty())
        m_splitter.setSizes(m_sizes);
    m_fold->setIcon(ThemeIcon(expanded ? u"chevron-down"_s : u"chevron-up"_s));
}

void CLocalHeaderBar::paintEvent(QPaintEvent* event)
{
    QPainter(this).fillRect(event->rect(), Look::Bar());
}

void CLocalHeaderBar::mouseDoubleClickEvent(QMouseEvent* /*event*/)
{
    SetExpanded(!IsExpanded());
}
