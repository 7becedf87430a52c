#include "Products/Mirell/FileList/CViewPane2.h"

#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CPreviewCtrl.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QVBoxLayout>

CViewPane2::CViewPane2(IBrowser& browser, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
{
    setMinimumHeight(40);
}

void CViewPane2::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    if (layout())
        return;
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    auto* preview = new CPreviewCtrl(m_browser, CPreviewCtrl::Ground::Canvas, this);
    auto* commands = new CMirellToolBar({}, m_browser.GetFrameWnd()->Actions(),
        {Cmd::PreviousPicture, Cmd::NextPicture, 0, Cmd::TurnLeft, Cmd::TurnRight, 0, Cmd::Tag, Cmd::Delete}, this);
    column->addWidget(preview, 1);
    column->addWidget(commands, 0, Qt::AlignHCenter);
    preview->show();
    commands->show();
}

void CViewPane2::paintEvent(QPaintEvent* event)
{
    QPainter(this).fillRect(event->rect(), Look::Bar());
}
