#include "Products/Mirell/Compare/CImageViewFrame.h"

#include "Common/RImage/View/ImageView.h"
#include "Common/RImage/View/ZoomSteps.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QScreen>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {
constexpr int s_barHeight = 36, s_leastWidth = 360;
}

CImageViewFrame::CImageViewFrame(const CDirRefTable& files, orv::COptions& options, QWidget* owner)
    : QDialog(owner)
    , m_files(files)
    , m_view(new orv::ImageView(this))
    , m_bar(new QWidget(this))
{
    auto* const row = new QHBoxLayout(m_bar);
    row->setContentsMargins(8, 0, 8, 0);
    row->setSpacing(2);
    m_bar->setFixedHeight(s_barHeight);
    const auto add = [&](const QString& icon, const QString& tip, std::function<void()> run) {
        QToolButton* const button = IconButton(icon, tip);
        button->setAutoRaise(true);
        connect(button, &QToolButton::clicked, this, std::move(run));
        row->addWidget(button);
        return button;
    };
    m_previous = add(u"chevron-left"_s, Str(268241, "Previous picture (Left)"), [this] { Step(-1, AtEnd::Stay); });
    m_next = add(u"chevron-right"_s, Str(268242, "Next picture (Right)"), [this] { Step(1, AtEnd::Stay); });
    row->addSpacing(12);
    m_previousPage = add(u"file-arrow-up"_s, Str(268243, "Previous page (Page Up)"), [this] { StepPage(-1); });
    m_nextPage = add(u"file-arrow-down"_s, Str(268244, "Next page (Page Down)"), [this] { StepPage(1); });
    row->addSpacing(12);
    add(u"zoom-in"_s, Str(268245, "Zoom in (+)"), [this] { StepZoom(1); });
    add(u"zoom-out"_s, Str(268246, "Zoom out (-)"), [this] { StepZoom(-1); });
    add(u"1-square"_s, Str(268247, "Actual size (8)"), [this] { ShowActualSize(); });
    row->addStretch();
    add(u"fullscreen"_s, Str(268248, "Full screen (F)"), [this] { ToggleFullScreen(); });

    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_bar);
    column->addWidget(m_view, 1);

    m_view->SetColorManager(std::make_shared<orv::CMultiMonitorColorManager>(options.Get<orv::CColorMgtOptions>()));
    const auto display = options.Get<orv::CDisplayOptions>();
    m_view->SetGamma(display->useGamma ? display->gammaVal.Get() : 1);
    m_view->SetUseRawPreview(display->useRAWEmbeddedPreview);
    m_view->setFocusPolicy(Qt::StrongFocus);
    m_view->installEventFilter(this);
    connect(m_view, &orv::ImageView::PageChanged, this, &CImageViewFrame::OnPageChanged);
    connect(m_view, &orv::ImageView::GeometryChanged, this, &CImageViewFrame::UpdateBar);
    resize(900, 650);
    Load();
    m_view->setFocus();
}

void CImageViewFrame::Load()
{
    m_awaitsSize = true;
    m_view->SetZoomModeForNext(orv::ZoomMode::FitWindow);
    m_view->SetImage(orv::OpenImageShared(m_files[m_current]->GetPath()));
    UpdateBar();
}

void CImageViewFrame::OnPageChanged()
{
    if (m_awaitsSize && !m_view->GetPage().nativeSize.isEmpty()) {
        m_awaitsSize = false;
        FitToPicture();
    }
    UpdateBar();
}

void CImageViewFrame::UpdateBar()
{
    const orv::ViewPage& page = m_view->GetPage();
    m_previous->setEnabled(m_current > 0);
    m_next->setEnabled(m_current < m_files.GetCount() - 1);
    const bool hasPages = page.pageCount > 1 && !page.isAnimated;
    m_previousPage->setEnabled(hasPages && page.page > 0);
    m_nextPage->setEnabled(hasPages && page.page < page.pageCount - 1);
    QString title = m_files[m_current]->GetDisplayName();
    if (!page.errorText.isEmpty())
        title += u" - "_s + page.errorText;
    else if (!page.nativeSize.isEmpty())
        title += u" (%1 × %2)"_s.arg(page.nativeSize.width()).arg(page.nativeSize.height());
    if (hasPages)
        title += u" [%1/%2]"_s.arg(page.page + 1).arg(page.pageCount);
    setWindowTitle(title + u" @ %1%"_s.arg(std::lround(m_view->GetZoom() * 100)));
}

// ---- What its keys and buttons do

void CImageViewFrame::Step(int direction, AtEnd atEnd)
{
    const int count = m_files.GetCount(), next = m_current + direction;
    if ((next < 0 || next >= count) && atEnd == AtEnd::Stay)
        return;
    m_current = (next + count) % count;
    Load();
}

void CImageViewFrame::StepPage(int direction)
{
    const orv::ViewPage& page = m_view->GetPage();
    if (page.isAnimated)
        return;
    m_view->SetPage(page.page + direction);
}

void CImageViewFrame::StepZoom(int direction)
{
    m_view->SetZoom(orv::NextZoomStep(m_view->GetZoom(), direction));
    FitToPicture();
}

void CImageViewFrame::ShowActualSize()
{
    m_view->SetZoom(1);
    FitToPicture();
}

void CImageViewFrame::ToggleFullScreen()
{
    m_bar->setVisible(isFullScreen());
    setWindowState(windowState() ^ Qt::WindowFullScreen);
    if (!isFullScreen())
        FitToPicture();
}

// Around the middle of where it stands, as far as the screen goes.
void CImageViewFrame::FitToPicture()
{
    if (isMaximized() || isFullScreen())
        return;
    const QRect room = screen()->availableGeometry().adjusted(8, 40, -8, -8); // with the desktop's frame
    const double scale = devicePixelRatioF();
    const QSizeF native = QSizeF(m_view->GetPage().nativeSize) / scale;
    const double fit = std::min(room.width() / native.width(), (room.height() - s_barHeight) / native.height());
    const double zoom = m_view->GetZoomMode() == orv::ZoomMode::Locked ? m_view->GetZoom() : std::min(fit, 1.0);
    const QSize wanted = (native * zoom).toSize() + QSize(0, s_barHeight);
    QRect place({}, wanted.expandedTo({s_leastWidth, 200}).boundedTo(room.size()));
    place.moveCenter(geometry().center());
    place.moveLeft(std::clamp(place.left(), room.left(), room.right() + 1 - place.width()));
    place.moveTop(std::clamp(place.top(), room.top(), room.bottom() + 1 - place.height()));
    setGeometry(place);
}

bool CImageViewFrame::eventFilter(QObject* view, QEvent* event)
{
    if (event->type() != QEvent::MouseButtonDblClick)
        return QDialog::eventFilter(view, event);
    close();
    return true;
}

void CImageViewFrame::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Backspace:
        return Step(-1, AtEnd::Wrap);
    case Qt::Key_Space:
        return Step(1, AtEnd::Wrap);
    case Qt::Key_Left:
        return Step(-1, AtEnd::Stay);
    case Qt::Key_Right:
        return Step(1, AtEnd::Stay);
    case Qt::Key_PageUp:
        return StepPage(-1);
    case Qt::Key_PageDown:
        return StepPage(1);
    case Qt::Key_8:
    case Qt::Key_Asterisk:
        return ShowActualSize();
    case Qt::Key_F:
    case Qt::Key_F11:
        return ToggleFullScreen();
    case Qt::Key_Plus:
    case Qt::Key_Equal:
        return StepZoom(1);
    case Qt::Key_Minus:
        return StepZoom(-1);
    default:
        QDialog::keyPressEvent(event); // Escape closes it
    }
}
