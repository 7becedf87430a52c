#include "Products/Mirell/FileList/CWrapperWnd.h"

#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/CFilterCaptionBar.h"
#include "Products/Mirell/Preview/CPreviewCtrl.h"

#include <QVBoxLayout>

CWrapperWnd::CWrapperWnd(CFileListController& controller, QWidget* parent)
    : QWidget(parent)
    , m_controller(controller)
    , m_filterCaption(new CFilterCaptionBar(controller.GetBrowser(), this))
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_filterCaption);
    column->addWidget(controller.CreateListCtrl(this));
    setFocusProxy(controller.GetListCtrl());

    connect(
        m_filterCaption, &CFilterCaptionBar::CloseClicked, this, [this] { m_controller.ViewBy(ViewBy::Everything); });
    connect(&controller, &CFileListController::ViewChanged, this, &CWrapperWnd::RecalcPanes);
    RecalcPanes();
}

void CWrapperWnd::RecalcPanes()
{
    m_filterCaption->SetText(m_controller.GetViewByCaption());

    auto* column = static_cast<QVBoxLayout*>(layout());
    CAdvancedFileListCtrl* const list = m_controller.GetListCtrl();
    const bool isStrip = list->Mode() == ListMode::Strip;
    if (isStrip && !m_viewPane) {
        m_viewPane = new CPreviewCtrl(m_controller.GetBrowser(), this);
        column->insertWidget(1, m_viewPane, 1);
    }
    if (m_viewPane)
        m_viewPane->setVisible(isStrip);
    // One line of thumbnails below the picture, or the whole room.
    list->setMinimumHeight(isStrip ? list->GetStripHeight() : 0);
    list->setMaximumHeight(isStrip ? list->GetStripHeight() : QWIDGETSIZE_MAX);
}
