#include "Products/Mirell/View/CViewOriginal.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"
#include "Products/Mirell/View/CViewModeToolbar.h"

#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

CViewOriginal::CViewOriginal(IViewerHost& host)
    : CViewerFeature(host)
    , m_view(host.Get<CViewMode>().View())
{
    On(Cmd::OriginalWhileHeld, [this] {
        m_heldKeys.Hold(Cmd::OriginalWhileHeld, Frame().Actions().Get(Cmd::OriginalWhileHeld)->shortcuts(),
            [this](bool isHeld) { Hold(isHeld); });
    });
    connect(&Listing(), &CViewerListing::CurrentChanged, this, &CViewOriginal::Forget);
    connect(&Listing(), &CViewerListing::FilesChanged, this, &CViewOriginal::Forget);

    QToolButton* button = IconButton(u"clock-history"_s, Str(29662, "Hold to see the original"));
    button->setFocusPolicy(Qt::TabFocus);
    connect(button, &QToolButton::pressed, this, [this] { Hold(true); });
    connect(button, &QToolButton::released, this, [this] { Hold(false); });
    QAction* place = host.Get<CViewMode>().ToolBar().insertWidget(Frame().Actions().Get(Cmd::RawPreview), button);
    place->setVisible(false);
    connect(&Frame().Actions(), &CommandActions::Updated, this, [this, place] {
        const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
        place->setVisible(entry && (entry->IsImageEdited() || entry->IsDeveloped()));
    });
}

CViewOriginal::~CViewOriginal()
{
    m_port.Close();
}

void CViewOriginal::Hold(bool isHeld)
{
    const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
    m_isHeld = isHeld;
    if (m_pCover)
        return Align();
    m_threads.QuitAll(false);
    if (!isHeld || !entry)
        return;
    m_threads.Start(u"Find the original"_s, [this, port = m_port, entry](CThreadStore::CQuitThread& quit) {
        // Where the format can't be written, the file is the original, and its settings are all that was done.
        const auto original = entry->CanSave()            ? entry->GetOriginalImage()
            : entry->IsDeveloped(LoadMode::CatalogOrFile) ? OpenImageShared(entry->GetPath())
                                                          : nullptr;
        if (original)
            original->SetDevelopSettings(u""_s);
        const bool isThere = original && original->SetCurrentPage(0) == PlugInOk;
        const QSize size = isThere ? QSize(original->GetNativeWidth(), original->GetNativeHeight()) : QSize();
        port.Post([=, this, stop = quit.GetStopToken()] {
            if (!stop.stop_requested())
                isThere ? Cover(original, size) : ShowScreenMessage(&m_view, Str(299, "There is no original of this"));
        });
    });
}

void CViewOriginal::Cover(const std::shared_ptr<Image>& original, QSize size)
{
    m_size = size;
    m_pCover = std::make_unique<ImageView>(&m_view);
    m_pCover->setAttribute(Qt::WA_TransparentForMouseEvents);
    m_pCover->setFocusPolicy(Qt::NoFocus);
    m_pCover->SetColorManager(
        std::make_shared<CMultiMonitorColorManager>(m_host.GetOptions()->Get<CColorMgtOptions>()));
    m_pCover->SetAnimateZooming(false);
    m_pCover->SetFitMargin(Frame().isFullScreen() ? 0 : Look::PaneMargin);
    m_pCover->setGeometry(m_view.rect());
    connect(m_pCover.get(), &ImageView::PageChanged, this, &CViewOriginal::Align);
    m_pCover->SetImage(original);
    Align();
}

// A picture of the same size lies exactly over the edited one; another is fitted.
void CViewOriginal::Align()
{
    m_pCover->setGeometry(m_view.rect());
    m_pCover->setVisible(m_isHeld);
    if (m_size != m_view.GetPage().nativeSize)
        return m_pCover->SetZoomMode(ZoomMode::FitWindow);
    m_pCover->SetZoom(m_view.GetZoom());
    m_pCover->SetScrollFraction(m_view.GetScrollFraction());
}

void CViewOriginal::Forget()
{
    m_threads.QuitAll(false);
    m_pCover.reset();
}
