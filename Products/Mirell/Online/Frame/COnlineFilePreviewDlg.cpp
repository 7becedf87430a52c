#include "Products/Mirell/Online/Frame/COnlineFilePreviewDlg.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/PictureView/StandIn.h"

#include <QLabel>
#include <QPushButton>
#include <QScreen>

using orv::Str;

COnlineFilePreviewDlg::COnlineFilePreviewDlg(QWidget* owner, orv::COptions& options, const IDirEntry& file,
    const QImage& thumbnail, std::function<void()> giveUp)
    : QDialog(owner)
    , m_view(new orv::ImageView(this))
    , m_status(Note(Str(259, "Loading…")))
    , m_giveUp(std::move(giveUp))
{
    setWindowTitle(file.GetDisplayName());
    m_view->setAccessibleName(file.GetDisplayName());
    m_view->SetColorManager(std::make_shared<orv::CMultiMonitorColorManager>(
        options.Get<orv::CColorMgtOptions>(), orv::CMultiMonitorColorManager::Kind::Preview));
    const auto display = options.Get<orv::CDisplayOptions>();
    m_view->SetGamma(display->useGamma ? display->gammaVal.Get() : 1);

    QPushButton* const close = PushButton(Str(59006, "Close"), ButtonKind::Default);
    connect(close, &QPushButton::clicked, this, &QDialog::close);
    auto* const row = new QHBoxLayout;
    row->setContentsMargins(Look::DialogMargin, 0, Look::DialogMargin, Look::PaneMargin);
    row->addWidget(m_status, 1);
    row->addWidget(close);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_view, 1);
    column->addLayout(row);
    if (!thumbnail.isNull())
        m_view->SetImage(MakeSmallPicture(thumbnail));
    Fit(thumbnail.size());
}

// As large as the picture, but neither tiny nor larger than the screen.
void COnlineFilePreviewDlg::Fit(QSize picture)
{
    constexpr QSize Least(640, 480);
    constexpr int Below = 52; // status and button
    if (picture.isEmpty())
        picture = Least;
    const QSize room = screen()->availableSize() * 0.9 - QSize(0, Below);
    if (picture.width() < Least.width() && picture.height() < Least.height())
        picture.scale(Least, Qt::KeepAspectRatio);
    if (picture.width() > room.width() || picture.height() > room.height())
        picture.scale(room, Qt::KeepAspectRatio);
    const QSize before = size();
    resize(picture + QSize(0, Below));
    if (!isVisible())
        return;
    // It grows to all sides, and stays on the screen.
    const QRect whole = screen()->availableGeometry();
    const QPoint last(whole.right() + 1 - frameGeometry().width(), whole.bottom() + 1 - frameGeometry().height());
    move(std::max(whole.x(), std::min(last.x(), x() - (width() - before.width()) / 2)),
        std::max(whole.y(), std::min(last.y(), y() - (height() - before.height()) / 2)));
}

void COnlineFilePreviewDlg::ShowPicture(const std::shared_ptr<orv::Image>& picture, const QString& problem)
{
    m_giveUp = {};
    m_status->setText(picture ? QString() : problem.isEmpty() ? Str(295182, "There is no larger picture.") : problem);
    if (!picture)
        return;
    m_view->SetImage(picture);
    Fit(QSize(picture->GetNativeWidth(), picture->GetNativeHeight()) / devicePixelRatioF());
}

void COnlineFilePreviewDlg::hideEvent(QHideEvent* event)
{
    QDialog::hideEvent(event);
    if (const auto giveUp = std::exchange(m_giveUp, {}))
        giveUp();
}
