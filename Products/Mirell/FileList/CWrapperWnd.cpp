#include "Products/Mirell/FileList/CWrapperWnd.h"

#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CAFLTOCPane.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/CFileListToolBar.h"
#include "Products/Mirell/FileList/CFilterCaptionBar.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileList/CViewPane2.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QMenu>
#include <QVBoxLayout>

static const QString s_hasContentsName = QStringLiteral("TOCInUse");

static orv::RegKey GetKey(IBrowser& browser)
{
    return {orv::RegRoot::User, browser.GetOptions()->GetKeyPath()};
}

CWrapperWnd::CWrapperWnd(CFileListController& controller, QWidget* parent)
    : QWidget(parent)
    , m_controller(controller)
    , m_filterCaption(new CFilterCaptionBar(controller.GetBrowser(), this))
    , m_contentsPlace(new QWidget(this))
    , m_viewPane(new CViewPane2(controller.GetBrowser(), this))
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_filterCaption);
    column->addWidget(m_viewPane, 1);
    auto* row = new QHBoxLayout;
    row->addWidget(m_contentsPlace);
    row->addWidget(controller.CreateListCtrl(this));
    column->addLayout(row);
    m_contentsPlace->installEventFilter(this);
    setFocusProxy(controller.GetListCtrl());
    GetKeptContentsFlag() = GetKey(controller.GetBrowser()).GetDWORD(s_hasContentsName, GetKeptContentsFlag()) != 0;

    connect(
        m_filterCaption, &CFilterCaptionBar::CloseClicked, this, [this] { m_controller.ViewBy(ViewBy::Everything); });
    connect(&controller, &CFileListController::ViewChanged, this, &CWrapperWnd::RecalcPanes);
    connect(controller.GetListCtrl(), &GroupingListView::ContentReplaced, this, &CWrapperWnd::RecalcContents,
        Qt::QueuedConnection);
    RecalcPanes();
}

void CWrapperWnd::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    RecalcPanes();
}

void CWrapperWnd::RecalcPanes()
{
    m_filterCaption->SetText(m_controller.GetViewByCaption());

    IBrowser& browser = m_controller.GetBrowser();
    const auto options = browser.GetOptions()->Get<orv::CFileListOptions>();
    const bool isAnyWanted = options->showFilelistToolbar || options->showFilelistBottomToolbar;
    if (m_toolBar || (isAnyWanted && isVisible())) { // now the window knows its commands
        GetToolBars()[0]->setVisible(options->showFilelistToolbar);
        GetToolBars()[1]->setVisible(options->showFilelistBottomToolbar);
    }
    RecalcContents();

    CAdvancedFileListCtrl* const list = m_controller.GetListCtrl();
    const bool isStrip = list->Mode() == ListMode::Strip;
    m_viewPane->setVisible(isStrip);
    // One line of thumbnails below the picture, or the whole room.
    list->setMinimumHeight(isStrip ? list->GetStripHeight() : 0);
    list->setMaximumHeight(isStrip ? list->GetStripHeight() : QWIDGETSIZE_MAX);
}

// The tool bars

std::array<CMirellToolBar*, 2> CWrapperWnd::GetToolBars()
{
    if (m_toolBar)
        return {m_toolBar, m_bottomToolBar};
    CModeFrameWnd* const frame = m_controller.GetBrowser().GetFrameWnd();
    m_toolBar = new CFileListToolBar(*frame, this);
    m_bottomToolBar = new CMirellToolBar(CommandName(Cmd::BarBelowList), frame->Actions(),
        {Cmd::TurnLeft, Cmd::TurnRight, 0, Cmd::SlideShow, 0, Cmd::NextMarkColours, Cmd::HighlightNextMark, 0,
            Cmd::TableOfContents, Cmd::ShowThumbnails, Cmd::ShowDetails},
        this);
    m_bottomToolBar->setObjectName(QStringLiteral("FileListBottomToolBar"));
    static_cast<QVBoxLayout*>(layout())->insertWidget(0, m_toolBar);
    layout()->addWidget(m_bottomToolBar);
    for (CMirellToolBar* bar : GetToolBars()) {
        bar->hide();
        bar->RestoreButtons(m_controller.GetBrowser().GetSectionKey(), bar->objectName());
        bar->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(bar, &QWidget::customContextMenuRequested, this, [frame, bar](QPoint at) {
            if (const std::unique_ptr<QMenu> menu{frame->createPopupMenu()})
                menu->exec(bar->mapToGlobal(at));
        });
    }
    return GetToolBars();
}

void CWrapperWnd::ResetBars()
{
    for (CMirellToolBar* bar : GetToolBars()) {
        bar->SetCommands(bar->GetUsualCommands());
        bar->KeepButtons(m_controller.GetBrowser().GetSectionKey(), bar->objectName());
    }
    const auto options = m_controller.GetBrowser().GetOptions()->Get<orv::CFileListOptions>();
    options->showFilelistToolbar = false;
    options->showFilelistBottomToolbar = false;
    ShowTableOfContents(false);
    RecalcPanes();
}

// The table of contents

bool& CWrapperWnd::GetKeptContentsFlag()
{
    const bool isGrouped = m_controller.GetBrowser().GetOptions()->Get<orv::CFileListOptions>()->groupingFieldTag != -1;
    return isGrouped ? m_hasContentsWhenGrouped : m_hasContentsWhenUngrouped;
}

void CWrapperWnd::hideEvent(QHideEvent* /*event*/)
{
    GetKey(m_controller.GetBrowser()).SetDWORD(s_hasContentsName, GetKeptContentsFlag());
}

bool CWrapperWnd::ShowsTableOfContents() const
{
    return m_controller.GetGroups()->IsGrouped() ? m_hasContentsWhenGrouped : m_hasContentsWhenUngrouped;
}

void CWrapperWnd::ShowTableOfContents(bool show)
{
    (m_controller.GetGroups()->IsGrouped() ? m_hasContentsWhenGrouped : m_hasContentsWhenUngrouped) = show;
    RecalcContents();
    if (show)
        m_contents->Reveal();
}

void CWrapperWnd::RecalcContents()
{
    if (ShowsTableOfContents() && !m_contents) {
        const orv::RegKey settings(orv::RegRoot::User, m_controller.GetBrowser().GetOptions()->GetKeyPath());
        m_contents = new CAFLTOCPane(m_controller.GetListCtrl(), settings, this);
        connect(m_contents, &CAFLTOCPane::LayoutWidthChanged, this, &CWrapperWnd::RecalcContents);
        connect(m_contents, &CAFLTOCPane::CloseClicked, this, [this] {
            setFocus();
            ShowTableOfContents(false);
        });
    }
    const bool isShown = ShowsTableOfContents() && !m_controller.GetListCtrl()->Layout().IsHorizontal();
    m_contentsPlace->setVisible(isShown);
    if (!m_contents)
        return;
    m_contentsPlace->setFixedWidth(m_contents->GetLayoutWidth());
    m_contents->setGeometry(m_contentsPlace->geometry());
    m_contents->setVisible(isShown);
    m_contents->raise();
}

bool CWrapperWnd::eventFilter(QObject* object, QEvent* event)
{
    if (m_contents && (event->type() == QEvent::Move || event->type() == QEvent::Resize))
        m_contents->setGeometry(m_contentsPlace->geometry()); // but for its width, which is its own
    return QWidget::eventFilter(object, event);
}
