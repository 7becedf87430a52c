#include "Products/Mirell/FaceTools/CViewerFaces.h"

#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FaceTools/CFaceDetectionOverlayTool.h"
#include "Products/Mirell/FaceTools/CMirellFaceDetectionBar.h"
#include "Products/Mirell/FaceTools/Commands.h"
#include "Products/Mirell/FaceTools/FaceCommands.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Shell/TellRefusal.h"

using namespace orv;

CViewerFaces::CViewerFaces(IViewerHost& host)
    : CViewerFeature(host)
    , m_pane(new CMirellFaceDetectionBar([this]() -> CFaceDetectionController& { return GetController(); },
          [this] {
              if (const DirEntryRefCountPtr entry = Listing().GetCurrentFile())
                  RunFaceCommand(Cmd::FindFacesAgain, Frame(), CDirRefTable({entry}));
          },
          &Frame()))
{
    host.AddPane(m_pane, {{.layouts = ViewerLayout::View, .size = 290}});
    connect(m_pane, &QDockWidget::visibilityChanged, this, &CViewerFaces::FollowPicture, Qt::QueuedConnection);
    connect(m_pane, &CMirellFaceDetectionBar::Left, this, [this] { m_host.SubMode().Canvas()->setFocus(); });
    connect(&Listing(), &CViewerListing::CurrentChanged, this, &CViewerFaces::FollowPicture);
    const auto canHaveFaces = [this](CmdUI& ui) {
        const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
        ui.enabled = entry && IsStillPicture(*entry); // the rest needs the catalog, and the command looks
    };
    OnToggle(
        Cmd::ShowFaces, [this] { return ShowsFaces(); }, [this](bool on) { SetShowsFaces(on); });
    OnToggle(
        Cmd::FaceTool, [this] { return m_view && m_view->GetTool() == ViewTool::Faces; },
        [this](bool on) { SetFaceTool(on); }, canHaveFaces);
    On(
        Cmd::NameTheseFaces, [this] { m_pane->EditFirstName(); }, canHaveFaces);
    for (const int command : {Cmd::FindFacesAgain, Cmd::RecognizeFacesAgain, Cmd::RemoveFacesOfFiles,
             Cmd::ReadOwnFaceRegions, Cmd::ReadForeignFaceRegions, Cmd::EmbedFaceNames})
        On(
            command,
            [this, command] {
                const auto staying = Listing().Stay();
                RunFaceCommand(command, Frame(), CDirRefTable({Listing().GetCurrentFile()}));
            },
            canHaveFaces);
}

CViewerFaces::~CViewerFaces()
{
    delete m_overlay;
    delete m_pane->Content(); // both show the controller
}

CFaceDetectionController& CViewerFaces::GetController()
{
    if (!m_controller) {
        m_controller = std::make_unique<CFaceDetectionController>(Service<CPeopleService>()->People());
        connect(m_controller.get(), &CFaceDetectionController::Refused, this, &CViewerFaces::TellRefusal);
        connect(m_controller.get(), &CFaceDetectionController::Storing, this, &CViewerFaces::ShowStoring);
        // A busy catalog takes changes late, and the program's end would lose them.
        m_storing = new CMirellStatusBarAnimation(Frame().StatusBar(), {});
        m_storing->AskBeforeClosing(Str(225045, "Saving the faces"));
        m_storing->HoldEnd();
        qApp->installEventFilter(this); // after the one that asks, so that this one is called first
        QMetaObject::invokeMethod(this, &CViewerFaces::FollowPicture, Qt::QueuedConnection);
    }
    return *m_controller;
}

// A name that is half typed when the window is closed counts as when the person goes to another picture.
bool CViewerFaces::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::Close && object == &Frame())
        Q_EMIT m_controller->Leaving();
    return false;
}

void CViewerFaces::ShowStoring(int changes)
{
    changes > 0 ? m_storing->SetProgress(Str(225045, "Saving the faces")) : m_storing->Stop();
}

// Once, also when several changes in a row have failed.
void CViewerFaces::TellRefusal(const DirEntryRefCountPtr& entry)
{
    if (m_isTelling)
        return;
    m_isTelling = true;
    const QPointer self(this);
    const QString name = entry->GetDisplayName(); // the person may have gone on to others
    ::TellRefusal(Frame(), Str(225017, "The catalog couldn't take the change to the faces in “%1”.").arg(name),
        Str(225046, "Saving the faces in “%1”").arg(name));
    if (self)
        m_isTelling = false;
}

void CViewerFaces::OnActive(bool isActive)
{
    m_isActive = isActive;
    if (isActive && !m_view) {
        m_view = qobject_cast<CImageViewWnd*>(m_host.SubMode().Canvas());
        if (m_view) {
            connect(m_view, &ImageView::PageChanged, this, &CViewerFaces::FollowPicture);
            connect(m_view, &CImageViewWnd::ToolChanged, this, &CViewerFaces::FollowPicture);
        }
    }
    FollowPicture();
}

bool CViewerFaces::ShowsFaces() const
{
    return m_host.GetOptions()->Get<CViewerOptions>()->showFaceBoxes;
}

void CViewerFaces::SetShowsFaces(bool on)
{
    m_host.GetOptions()->Get<CViewerOptions>()->showFaceBoxes = on;
    if (!on && m_view && m_view->GetTool() == ViewTool::Faces)
        SetFaceTool(false);
    FollowPicture();
}

void CViewerFaces::SetFaceTool(bool on)
{
    if (on)
        m_host.GetOptions()->Get<CViewerOptions>()->showFaceBoxes = true;
    const ViewTool tool = on ? ViewTool::Faces : ViewTool::Scroll;
    m_host.GetOptions()->Get<CViewerOptions>()->viewTool = static_cast<int>(tool);
    m_view->SetTool(tool);
}

void CViewerFaces::FollowPicture()
{
    const bool showsOverlay = m_isActive && m_view && ShowsFaces();
    const bool showsPane = m_pane->HasContent() && m_pane->IsOpen(); // it may slide in at any time
    if (!showsOverlay && !showsPane && !m_controller)
        return;
    CFaceDetectionController& controller = GetController();
    if (showsOverlay && !m_overlay)
        m_overlay = new CFaceDetectionOverlayTool(*m_view, controller);
    const bool isWanted = m_isActive && m_view && (showsOverlay || showsPane);
    const ViewPage page = isWanted ? m_view->GetPage() : ViewPage();
    controller.SetPicture(isWanted ? Listing().GetCurrentFile() : DirEntryRefCountPtr(), page.page);
    if (page.isComplete)
        controller.SetPixels(page.dib);
    if (m_overlay) {
        m_overlay->setVisible(showsOverlay && page.HasPixels() && !page.isAnimated);
        m_overlay->SetEditable(m_view->GetTool() == ViewTool::Faces);
    }
}
