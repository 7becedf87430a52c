// How View shows its picture: zoom, place, colours and background.
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/PImage/Pixels/PictureDraw.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/PictureView/CZoomToDlg.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int OwnColour = 1, OwnPicture = 2; // styles of the background
constexpr double PanUnits = 10000;

ZoomMode ToZoomMode(int setting)
{
    return ZoomMode(std::clamp(setting, int(ZoomMode::ActualSize), int(ZoomMode::FitWindow)));
}

} // namespace

// ---- Zoom and place

void CViewMode::TakeZoomCommands()
{
    const auto hasPicture = [this](CmdUI& ui) { ui.enabled = !m_view->GetPage().nativeSize.isEmpty(); };
    On(
        Cmd::ZoomIn, Cmd::ZoomOut, [this](int id) { StepZoom(id == Cmd::ZoomIn ? 1 : -1); },
        [this, hasPicture](CmdUI& ui) {
            hasPicture(ui);
            ui.enabled &= NextZoomStep(m_view->GetZoom(), ui.id == Cmd::ZoomIn ? 1 : -1) != m_view->GetZoom();
        });
    for (const auto& [id, mode] :
        {std::pair{Cmd::ActualSize, ZoomMode::ActualSize}, {Cmd::FitWidth, ZoomMode::FitWidth},
            {Cmd::FitHeight, ZoomMode::FitHeight}, {Cmd::FitWindow, ZoomMode::FitWindow}})
        OnToggle(
            id, [this, mode = mode] { return m_view->GetZoomMode() == mode; },
            [this, mode = mode](bool) {
                m_isZoomLocked = false;
                m_view->SetZoomMode(m_zoomMode = mode);
                TellZoom();
            });
    On(
        Cmd::ZoomTo, [this] { AskForZoom(); }, hasPicture);
    OnToggle(
        Cmd::KeepZoom, [this] { return m_isZoomLocked; },
        [this](bool on) {
            m_isZoomLocked = on;
            ShowStatus();
        });
    OnToggle(
        Cmd::KeepPosition, [this] { return m_options->panLock.Get(); },
        [this](bool on) {
            const QPointF place = m_view->GetScrollFraction() * PanUnits;
            m_options->panLock = on;
            m_options->panLockPositionX = int(place.x());
            m_options->panLockPositionY = int(place.y());
            ShowStatus();
        });

    On(
        Cmd::ZoomToFrame, [this] { m_view->ZoomToNextFrame(!m_view->IsZoomingToNextFrame()); }, hasPicture);
    const auto hasSelection = [this](CmdUI& ui) { ui.enabled = !m_view->GetSelection().isEmpty(); };
    On(
        Cmd::ZoomToSelection,
        [this] {
            m_view->ZoomToSelection();
            TellZoom();
        },
        hasSelection);
    On(
        Cmd::ClearSelection, [this] { m_view->ClearSelection(); }, hasSelection);
    for (const auto& [id, tool] : {std::pair{Cmd::ScrollTool, ViewTool::Scroll}, {Cmd::SelectTool, ViewTool::Select},
             {Cmd::ZoomTool, ViewTool::Zoom}})
        OnToggle(
            id, [this, tool = tool] { return m_view->GetTool() == tool; },
            [this, tool = tool](bool) {
                m_view->SetTool(tool);
                m_options->viewTool = int(tool);
            });
}

// A way to fit stays from picture to picture; a zoom that was set by hand only while it is locked.
void CViewMode::ApplyZoomMode()
{
    if (m_view->GetZoomMode() != ZoomMode::Locked)
        m_zoomMode = m_view->GetZoomMode();
    if (m_options->stickyZoom && !m_options->panLock)
        m_zoomMode = ToZoomMode(m_options->zoomMode);
    m_view->SetZoomModeForNext(m_isZoomLocked ? ZoomMode::Locked : m_zoomMode);
    m_awaitsPanPosition = m_options->panLock;
}

void CViewMode::RestorePanPosition()
{
    if (m_view->GetPage().pageCount > 0 && std::exchange(m_awaitsPanPosition, false))
        m_view->SetScrollFraction(QPointF(m_options->panLockPositionX, m_options->panLockPositionY) / PanUnits);
}

void CViewMode::AskForZoom()
{
    CZoomToDlg dialog(&Frame(), m_view->GetZoom(), m_isZoomLocked);
    if (dialog.exec() != QDialog::Accepted)
        return;
    m_isZoomLocked = dialog.KeepsZoom();
    if (dialog.GetMode() == ZoomMode::Locked) {
        m_zoomMode = ZoomMode::FitWindow;
        m_view->SetZoom(dialog.GetZoom());
    } else
        m_view->SetZoomMode(dialog.GetMode());
}

void CViewMode::StepZoom(int direction, std::optional<QPointF> position)
{
    m_view->SetZoom(NextZoomStep(m_view->GetZoom(), direction), position);
    TellZoom();
}

// Where no status bar says it.
void CViewMode::TellZoom()
{
    if (Frame().StatusBar()->isHidden() && m_view->HasImage())
        ShowScreenMessage(m_view, u"%1%"_s.arg(std::lround(m_view->GetZoom() * 100)));
}

// ---- Pixels and colours

void CViewMode::TakeDisplayCommands()
{
    const auto display = [this] { return m_host.GetOptions()->Get<CDisplayOptions>(); };
    OnToggle(
        Cmd::ExposureWarning, [this] { return m_options->showExposureWarning.Get(); },
        [this](bool on) {
            m_options->showExposureWarning = on;
            m_view->SetExposureWarning(on);
        },
        [this](CmdUI& ui) { ui.enabled = m_view->HasImage(); });
    OnToggle(
        Cmd::PixelsAsSquares, [display] { return display()->viewingResampleLevel == 1; },
        [this, display](bool on) {
            display()->viewingResampleLevel = on ? 1 : 0;
            m_view->SetEnlarging(on ? Enlarging::Squares : Enlarging::Smooth);
        });
    const auto isRaw = [this] { return Listing().GetCurrent() && Listing().GetCurrent()->IsRaw(); };
    OnToggle(
        Cmd::RawPreview, [display, isRaw] { return isRaw() && display()->useRAWEmbeddedPreview; },
        [this, display](bool on) {
            display()->useRAWEmbeddedPreview = on;
            display()->Save();
            m_readAhead.Clear();
            ChooseRawRendering();
        },
        [isRaw](CmdUI& ui) { ui.enabled = isRaw(); });
    On(
        Cmd::ReloadPicture, [this] { Listing().OnFilesChanged(CDirRefTable({Listing().GetCurrent()})); },
        [this](CmdUI& ui) { ui.enabled = m_view->HasImage(); });
    TakeBackgroundCommands();
}

void CViewMode::TakeBackgroundCommands()
{
    const auto use = [this](int style) {
        m_options->backgroundStyle = style;
        m_options->Save();
        ApplyOptions();
    };
    On(
        Cmd::UseAsBackground,
        [this, use] {
            m_options->backgroundImage = Listing().GetCurrent()->GetPath();
            use(OwnPicture);
        },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr file = Listing().GetCurrentFile();
            ui.enabled = file && m_view->GetPage().HasPixels()
                && !CPrivateFolderRoot::IsPrivate(*file); // whose names nobody finds here
        });
    On(
        Cmd::NoBackgroundPicture, [use] { use(0); },
        [this](CmdUI& ui) { ui.enabled = m_options->backgroundStyle == OwnPicture; });
}

void CViewMode::OnOptionsUpdated(uint64_t changes)
{
    using namespace OptionsChanged;
    const OptionsChange& change = LastOptionsChange();
    if (change.Has(&CViewerOptions::zoomMode) || change.Has(&CViewerOptions::autoShrink)
        || change.Has(&CViewerOptions::autoZoom))
        ApplyFitting(); // else the zoom stays as the person left it
    if (changes != ColourOptions)
        ApplyOptions();
    m_view->HidePointerWhenIdle(Frame().isFullScreen() && m_options->blankCursor);
    if (changes & (ColourPage | RawPreview | ExifRotate | OptionsChanged::Display)) {
        m_readAhead.Clear();
        m_view->Reload();
    }
}

void CViewMode::ApplyFitting()
{
    const auto options = m_options.Lock();
    m_view->SetZoomMode(m_zoomMode = ToZoomMode(options->zoomMode));
    m_view->SetFitRules(options->autoShrink, options->autoZoom);
}

void CViewMode::ApplyOptions()
{
    {
        const auto options = m_options.Lock();
        m_view->SetAnimateZooming(options->animateZooming);
        m_view->SetClickZoom(options->enableClickZoom);
        m_view->SetTool(options->viewTool <= int(ViewTool::Faces) ? ViewTool(std::max<int>(options->viewTool, 0))
                                                                  : ViewTool::Scroll);
        m_view->SetPanSpeed(options->panSpeed);
        m_view->SetSharpening(options->sharpen);
        m_view->SetExposureWarning(options->showExposureWarning);
        m_view->SetBackground(options->backgroundStyle == OwnColour ? ToQColor(options->backgroundColour) : QColor());
    }
    {
        const auto display = m_host.GetOptions()->Get<CDisplayOptions>().Lock();
        m_view->SetAnimating(display->useImageAnimation);
        m_view->SetDithering(display->dither16);
        m_view->SetGamma(display->useGamma ? display->gammaVal.Get() : 1);
        m_view->SetEnlarging(display->viewingResampleLevel == 1 ? Enlarging::Squares : Enlarging::Smooth);
    }
    ChooseRawRendering();
    LoadBackgroundImage();
}

// Automatic levels can be saved, and then they are those of the developed picture.
void CViewMode::ChooseRawRendering()
{
    const DirEntryRefCountPtr entry = Listing().GetCurrent();
    const bool needsDeveloped = m_view->GetLens() == LensKind::AutoLevels && entry && entry->IsRaw();
    m_view->SetUseRawPreview(m_host.GetOptions()->Get<CDisplayOptions>()->useRAWEmbeddedPreview && !needsDeveloped);
}

// One that can't be read leaves the colour.
void CViewMode::LoadBackgroundImage()
{
    m_view->SetBackgroundImage({});
    if (m_options->backgroundStyle != OwnPicture)
        return;
    Frame().Workers().Start(u"Background"_s, [this, port = m_port, path = m_options->backgroundImage.Get()](auto&) {
        Image image(path);
        if (image.Decode({}))
            port.Post([this, tile = ToQImage(image.GetDisplayDIB())] { m_view->SetBackgroundImage(tile); });
    });
}
