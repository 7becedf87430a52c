#include "Products/Mirell/View/CInfoInView.h"

#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/Chrome/CLazyPane.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CInfoPalette.h"
#include "Products/Mirell/Preview/Commands.h"
#include "Products/Mirell/View/Commands.h"

#include <QMenu>
#include <QVBoxLayout>

CInfoInView::CInfoInView(IViewerHost& host)
    : CViewerFeature(host)
{
    m_pane = new CLazyPane(Cmd::InfoPalettePane, &Frame(), [this] { return MakeCard(); });
    host.AddPane(m_pane, {{.layouts = ViewerLayout::View, .setting = orv::ViewerPane::InfoPalette}});
    connect(m_pane, &QDockWidget::visibilityChanged, this, &CInfoInView::Follow, Qt::QueuedConnection);
    connect(&Listing(), &CViewerListing::CurrentChanged, this, &CInfoInView::Follow);
    connect(&Listing(), &CViewerListing::FilesChanged, this, &CInfoInView::Follow);
    connect(&Listing(), &CViewerListing::ValuesChanged, this, &CInfoInView::Follow);
    On(
        Cmd::PreviewLastLine, [this] { m_card->ChooseFooter(); },
        [this](CmdUI& ui) { ui.enabled = m_card && m_card->isVisible(); });
}

QWidget* CInfoInView::MakeCard()
{
    m_card = new CInfoPalette(m_host, &Frame());
    m_card->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_card, &QWidget::customContextMenuRequested, this, [this](QPoint at) {
        auto* const menu = new QMenu(m_card);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->addAction(Frame().Actions().Get(Cmd::PreviewLastLine));
        menu->popup(m_card->mapToGlobal(at));
    });
    auto* const column = new QWidget;
    auto* const rows = new QVBoxLayout(column);
    rows->setContentsMargins(Look::PaneMargin, Look::Step, Look::PaneMargin, Look::Step);
    rows->addWidget(m_card);
    rows->addStretch();
    return column;
}

void CInfoInView::Follow()
{
    if (m_card && (m_card->isVisible() || m_pane->IsAutoHide())) // it may slide in at any time
        m_card->SetEntry(Listing().GetCurrentFile());
}
