#include "Products/Mirell/PictureView/CPreviewCtrl.h"

#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/PlugIns/CArchiveHandle.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/StandIn.h"
#include "Products/Mirell/Player/CPlugInView.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QVBoxLayout>

CPreviewCtrl::CPreviewCtrl(IBrowser& browser, Ground ground, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
    , m_ground(ground)
    , m_view(new orv::ImageView(this))
    , m_film(new CPlugInView(*browser.GetOptions(), PlayerPlace::Preview, this))
{
    setObjectName(QStringLiteral("PreviewCtrl"));
    auto* layout = new QVBoxLayout(this);
    const int margin = ground == Ground::Canvas ? Look::PaneMargin : 0; // a pane has its own
    layout->setContentsMargins(margin, margin, margin, margin);
    layout->addWidget(m_view);
    m_view->setFocusPolicy(Qt::NoFocus); // the list keeps the keyboard
    m_view->installEventFilter(this);
    m_film->installEventFilter(this);
    m_view->SetColorManager(std::make_shared<orv::CMultiMonitorColorManager>(
        browser.GetOptions()->Get<orv::CColorMgtOptions>(), orv::CMultiMonitorColorManager::Kind::Preview));
    m_view->setAccessibleName(orv::Str(121202, "Preview of the picture"));
    m_view->hide();
    connect(m_view, &orv::ImageView::PageChanged, this, &CPreviewCtrl::OnPageChanged);

    IFileList* const list = browser.GetFileListController();
    connect(list, &IFileList::FocusedEntryChanged, this, &CPreviewCtrl::FollowList);
    connect(list, &IFileList::SelectionChanged, this, &CPreviewCtrl::FollowList);
    connect(list, &IFileList::HotEntryChanged, this, [this](const DirEntryRefCountPtr& entry) {
        m_hot = entry;
        FollowList();
    });
    connect(list, &IFileList::PicturesChanged, this, [this](const CDirRefTable& entries) {
        if (entries.Find(m_loaded) < 0)
            return;
        m_loaded = {};
        FollowList();
    });
    browser.Attach(this);
}

CPreviewCtrl::~CPreviewCtrl()
{
    m_port.Close();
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
    } else if (notification && notification->code == orv::Notification::OptionsUpdated && m_view->HasImage()) {
        ShowFilm();
        ApplyViewSettings();
        ApplyZoomMode();
        m_view->Reload(); // perhaps in other colours
    }
}

void CPreviewCtrl::FollowList()
{
    const IFileList& list = *m_browser.GetFileListController();
    m_entry = m_hot                  ? m_hot
        : m_ground == Ground::Canvas ? list.GetFocusedItem() // which is beside it
                                     : m_browser.GetFocusedEntry(EntrySource::ItemSelection);
    if (!m_entry) // the header of a group has the focus
        m_entry = list.GetSelection().GetAt(0);
    if (isVisible() && m_entry != m_loaded) // it is for paging on; the first one comes at once
        m_delay.start(m_loaded ? m_browser.GetOptions()->Get<orv::CBrowserOptions>()->previewDelay : 0, this);
    else
        m_delay.stop();
    update();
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

void CPreviewCtrl::hideEvent(QHideEvent* event)
{
    QWidget::hideEvent(event);
    if (!m_film->GetEntry())
        return;
    m_film->Close();
    m_loaded = {}; // it begins anew when it is seen again
}

void CPreviewCtrl::timerEvent(QTimerEvent* /*event*/)
{
    m_delay.stop();
    LoadEntry();
}

void CPreviewCtrl::LoadEntry()
{
    m_loaded = m_entry;
    const bool isPicture = m_entry && (m_entry->IsImage() || m_entry->IsMedia()); // a frame, or a cover
    m_view->setVisible(isPicture);
    setAccessibleDescription(isPicture ? m_entry->GetDisplayName() : QString());
    update();
    ShowFilm();
    Q_EMIT EntryChanged(m_entry);
    if (!isPicture) {
        m_view->SetImage(nullptr);
        Q_EMIT ImageChanged();
        return;
    }
    if (orv::IsFarFile(m_entry->GetPath()) || IsAway(*m_entry))
        return LoadSmallPicture();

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
    ApplyViewSettings();
    m_view->SetImage(orv::OpenImageShared(m_entry->GetPath()), known);
    ApplyZoomMode();
}

void CPreviewCtrl::LoadSmallPicture()
{
    m_view->SetImage(nullptr);
    m_browser.GetFrameWnd()->Workers().Start(QStringLiteral("Small picture"),
        [this, port = m_port, entry = m_loaded, box = (QSizeF(size()) * devicePixelRatioF()).toSize()](
            orv::CThreadStore::CQuitThread& quit) {
            port.Post([this, entry, picture = ::LoadSmallPicture(*entry, box, quit.GetStopToken())] {
                if (m_loaded != entry)
                    return;
                ApplyViewSettings();
                // Without one, opening the file fails, and the pane says why.
                m_view->SetImage(picture ? picture : orv::OpenImageShared(entry->GetPath()));
                ApplyZoomMode();
            });
        });
}

void CPreviewCtrl::ShowFilm()
{
    if (isVisible() && m_film->CanShow(m_loaded))
        m_film->ShowEntry(m_loaded);
    else
        m_film->Close();
}

void CPreviewCtrl::OnPageChanged()
{
    if (GetPage().error != 0 && GetPage().decoded.isEmpty())
        m_view->hide(); // what is left of a damaged file is shown
    Q_EMIT ImageChanged();
}

void CPreviewCtrl::ApplyViewSettings()
{
    const auto display = m_browser.GetOptions()->Get<orv::CDisplayOptions>();
    m_view->SetBackground(GetGround());
    m_view->SetGamma(display->useGamma ? display->gammaVal.Get() : 1);
    m_view->SetAnimating(display->useImageAnimation);
    m_view->SetDithering(display->dither16Preview);
    m_view->SetUseRawPreview(display->useRAWEmbeddedPreview);
}

void CPreviewCtrl::ApplyZoomMode()
{
    const int mode = m_browser.GetOptions()->Get<orv::CBrowserOptions>()->previewMode;
    if (mode >= 0 && mode < FitMode)
        m_view->SetZoom(1. / (1 << mode));
    else
        m_view->SetZoomMode(orv::ZoomMode::FitWindow);
}

// Without a picture it says why.
void CPreviewCtrl::paintEvent(QPaintEvent* event)
{
    QPainter painter(this);
    painter.fillRect(event->rect(), GetGround());
    if (!m_view->isHidden() || m_delay.isActive())
        return;
    const bool hasFailed = m_view->HasImage() && !m_loaded->IsAudio() // that has no cover
        && !IsAway(*m_loaded);
    const bool isOnline = hasFailed && orv::IsBelowFolder(m_loaded->GetPath(), orv::GetOnlineFolder());
    const bool isOfOthers = hasFailed && !orv::PlugInManager::GetInstance().HasDecoderForPath(m_loaded->GetPath());
    const QString icon = isOnline  ? QStringLiteral("cloud")
        : hasFailed && !isOfOthers ? QStringLiteral("file-earmark-x")
        : m_loaded                 ? m_loaded->GetIconName()
                                   : QStringLiteral("image");
    const bool isLocked = hasFailed && GetPage().error == orv::PlugInPassword;
    const QString text = isOnline ? orv::Str(295501, "This file is in the online storage. Download it first.")
        : isLocked                ? orv::Str(orv::TextOfPlugInError(orv::PlugInPassword))
        : isOfOthers              ? orv::Str(orv::TextOfPlugInError(orv::PlugInNoFormat)) // nothing is wrong with it
        : hasFailed               ? orv::Str(121204, "This picture can't be read.")
        : m_loaded                ? m_loaded->GetDisplayName()
                                  : orv::Str(121203, "Choose a picture to see it here.");
    const QRect place(rect().center() - QPoint(16, 36), QSize(32, 32));
    TintedIcon(icon, Look::Off()).paint(&painter, place);
    painter.setFont(Look::Small());
    painter.setPen(Look::Dim());
    painter.drawText(QRect(0, place.bottom() + Look::RowGap, width(), height()), Qt::AlignHCenter | Qt::TextWordWrap,
        painter.fontMetrics().elidedText(text, Qt::ElideMiddle, m_loaded && !hasFailed ? width() : 4 * width()));
}

void CPreviewCtrl::contextMenuEvent(QContextMenuEvent* event)
{
    if (m_ground == Ground::Screen) // its window has one
        return event->ignore();
    ShowMenu(m_browser, m_ground == Ground::Pane ? "OnPreview" : "PreviewSizes", event->globalPos());
}

void CPreviewCtrl::ShowMenu(IBrowser& browser, const char* list, QPoint globalPosition)
{
    if (QMenu* menu = browser.GetFrameWnd()->Actions().MakeMenu(QString::fromLatin1(list), browser.GetFrameWnd())) {
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->popup(globalPosition);
    }
}

// A double click opens the picture.
bool CPreviewCtrl::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonDblClick && m_ground == Ground::Screen) {
        Q_EMIT DoubleClicked();
        return true;
    }
    if (event->type() != QEvent::MouseButtonDblClick || !m_loaded)
        return QWidget::eventFilter(object, event);
    m_browser.OpenSelectionInViewer(CDirRefTable({m_loaded}), 0);
    return true;
}
