#include "Products/Mirell/Preview/CPreviewCtrl.h"

#include "Common/PImage/ToQImage.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/IBrowser.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QVBoxLayout>

namespace {

// "PreviewMode" of the options: the place in this list; the last one fits the picture.
constexpr double s_zooms[] = {1, 0.5, 0.25, 0.125};
constexpr int s_fit = 4;

} // namespace

CPreviewCtrl::CPreviewCtrl(IBrowser& browser, Ground ground, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
    , m_ground(ground)
    , m_view(new orv::ImageView(this))
{
    setObjectName(QStringLiteral("PreviewCtrl"));
    auto* layout = new QVBoxLayout(this);
    const int margin = ground == Ground::Canvas ? Look::PaneMargin : 0; // a pane has its own
    layout->setContentsMargins(margin, margin, margin, margin);
    layout->addWidget(m_view);
    m_view->setFocusPolicy(Qt::NoFocus); // the list keeps the keyboard
    m_view->installEventFilter(this);
    m_view->SetColorManager(std::make_shared<orv::CMultiMonitorColorManager>(
        browser.GetOptions()->Get<orv::CColorMgtOptions>(), orv::CMultiMonitorColorManager::Kind::Preview));
    m_view->hide();
    connect(m_view, &orv::ImageView::PageChanged, this, &CPreviewCtrl::ImageChanged);

    CFileListController* const list = browser.GetFileListController();
    connect(list, &CFileListController::FocusedEntryChanged, this, &CPreviewCtrl::FollowList);
    connect(list, &CFileListController::HotEntryChanged, this, [this](const DirEntryRefCountPtr& entry) {
        m_hot = entry;
        FollowList();
    });
    connect(list, &CFileListController::PicturesChanged, this, [this](const CDirRefTable& entries) {
        if (entries.Find(m_loaded) < 0)
            return;
        m_loaded = {};
        FollowList();
    });
    browser.Attach(this);
}

CPreviewCtrl::~CPreviewCtrl()
{
    m_browser.Detach(this);
}

// While another mode or a slide show is seen, it holds neither the file nor its pixels.
void CPreviewCtrl::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (notification && notification->code == orv::Notification::BeforeModeHandOver) {
        m_delay.stop();
        m_entry = {};
        LoadEntry();
    } else if (notification && notification->code == orv::Notification::AfterModeHandOver) {
        FollowList();
    }
}

void CPreviewCtrl::FollowList()
{
    m_entry = m_hot ? m_hot : m_browser.GetFileListController()->GetFocusedItem();
    if (isVisible() && m_entry != m_loaded)
        m_delay.start(m_browser.GetOptions()->Get<orv::CBrowserOptions>()->previewDelay, this);
    else
        m_delay.stop();
}

QColor CPreviewCtrl::GetGround() const
{
    return m_ground == Ground::Pane ? Look::Pane() : Look::Canvas();
}

void CPreviewCtrl::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange || event->type() == QEvent::StyleChange)
        m_view->SetBackground(GetGround());
}

const orv::ViewPage& CPreviewCtrl::GetPage() const
{
    return m_view->GetPage();
}

bool CPreviewCtrl::IsLoading() const
{
    return isVisible() && (m_delay.isActive() || (GetPage().isSubstitute && GetPage().error == 0));
}

void CPreviewCtrl::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    FollowList();
}

void CPreviewCtrl::timerEvent(QTimerEvent* /*event*/)
{
    m_delay.stop();
    LoadEntry();
}

void CPreviewCtrl::LoadEntry()
{
    m_loaded = m_entry;
    const bool isPicture = m_entry && (m_entry->IsImage() || m_entry->IsVideo()); // of a film one picture
    m_view->setVisible(isPicture);
    setAccessibleDescription(isPicture ? m_entry->GetDisplayName() : QString());
    if (!isPicture) {
        m_view->SetImage(nullptr);
        return;
    }
    orv::ViewPage known;
    if (m_browser.GetOptions()->Get<orv::CBrowserOptions>()->showPreviewPlaceHolder) {
        const QImage thumbnail = m_browser.GetFileListController()->FindThumbnail(m_entry);
        known.nativeSize = {m_entry->GetWidth().value_or(0), m_entry->GetHeight().value_or(0)};
        if (!thumbnail.isNull() && !known.nativeSize.isEmpty()) {
            known.dib = orv::FromQImage(thumbnail);
            known.decoded = thumbnail.rect();
            known.isSubstitute = true;
        }
    }
    m_view->SetBackground(GetGround());
    m_view->SetImage(orv::OpenImageShared(m_entry->GetPath()), known);
    ApplyZoomMode();
}

void CPreviewCtrl::ApplyZoomMode()
{
    const int mode = m_browser.GetOptions()->Get<orv::CBrowserOptions>()->previewMode;
    if (mode >= 0 && mode < s_fit)
        m_view->SetZoom(s_zooms[mode]);
    else
        m_view->SetZoomMode(orv::ZoomMode::FitWindow);
}

void CPreviewCtrl::paintEvent(QPaintEvent* event)
{
    QPainter(this).fillRect(event->rect(), GetGround());
}

void CPreviewCtrl::contextMenuEvent(QContextMenuEvent* event)
{
    const auto options = m_browser.GetOptions()->Get<orv::CBrowserOptions>();
    QMenu menu(this);
    const auto add = [&](const QString& text, int mode) {
        QAction* action = menu.addAction(text, this, [this, options, mode] {
            options->previewMode = mode;
            ApplyZoomMode();
        });
        action->setCheckable(true);
        action->setChecked(options->previewMode == mode);
    };
    add(orv::Str(121001), s_fit);
    for (int mode = 0; mode < s_fit; ++mode)
        add(QStringLiteral("%1 %").arg(s_zooms[mode] * 100), mode);
    menu.addSeparator();
    menu.addActions(actions());
    menu.exec(event->globalPos());
}

// A double click opens the picture.
bool CPreviewCtrl::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() != QEvent::MouseButtonDblClick || !m_loaded)
        return QWidget::eventFilter(object, event);
    m_browser.OpenSelectionInViewer(CDirRefTable({m_loaded}), 0);
    return true;
}
