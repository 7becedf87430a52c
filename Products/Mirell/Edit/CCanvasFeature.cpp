#include "Products/Mirell/Edit/CCanvasFeature.h"

#include "Common/PImage/Colour/CColorManager.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/PictureView/CZoomToDlg.h"
#include "Products/Mirell/SubModes/Commands.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int OwnColour = 1, OwnPicture = 2; // styles of the background

} // namespace

CCanvasFeature::CCanvasFeature(IViewerHost& host, CViewTabManager& canvas)
    : CViewerFeature(host)
    , m_canvas(canvas)
    , m_view(canvas.View())
{
    TakeZoomCommands();
    TakeDisplayCommands();
    connect(&m_view, &CEditDIBView::PointerMoved, this, [this](std::optional<QPoint> pixel) {
        m_pointer = pixel;
        ShowStatus();
    });
    connect(
        &m_view, &CEditDIBView::MiddleClicked, this, [this] { Frame().Actions().Get(Cmd::ViewFullScreen)->trigger(); });
    connect(&m_view, &CLayerView::GeometryChanged, this, &CCanvasFeature::ShowStatus);
    connect(&m_view, &CLayerView::GeometryChanged, &Frame().Actions(), &CommandActions::ScheduleUpdate);
}

void CCanvasFeature::TakeZoomCommands()
{
    const auto hasPicture = [this](CmdUI& ui) { ui.enabled = !m_view.GetImageSize().isEmpty(); };
    On(
        Cmd::ZoomIn, Cmd::ZoomOut, [this](int id) { m_view.StepZoom(id == Cmd::ZoomIn ? 1 : -1); }, hasPicture);
    for (const auto& [id, mode] :
        {std::pair{Cmd::ActualSize, ZoomMode::ActualSize}, {Cmd::FitWidth, ZoomMode::FitWidth},
            {Cmd::FitHeight, ZoomMode::FitHeight}, {Cmd::FitWindow, ZoomMode::FitWindow}})
        OnToggle(
            id, [this, mode = mode] { return m_view.GetZoomMode() == mode; },
            [this, mode = mode](bool) {
                m_keepsZoom = false;
                m_view.SetZoomMode(mode);
            },
            hasPicture);
    On(
        Cmd::ZoomTo,
        [this] {
            CZoomToDlg dialog(&Frame(), m_view.GetZoom(), m_keepsZoom);
            if (dialog.exec() != QDialog::Accepted)
                return;
            m_keepsZoom = dialog.KeepsZoom();
            dialog.GetMode() == ZoomMode::Locked ? m_view.SetZoom(dialog.GetZoom())
                                                 : m_view.SetZoomMode(dialog.GetMode());
        },
        hasPicture);
}

// As in View: a way to fit stays from picture to picture; a zoom that was set by hand only when that is wanted.
void CCanvasFeature::ResetZoom()
{
    if (m_view.GetZoomMode() == ZoomMode::Locked && !m_keepsZoom)
        m_view.SetZoomMode(ZoomMode::FitWindow);
}

void CCanvasFeature::OnHeld(int id, const std::function<void(bool)>& set)
{
    On(id, [this, id, set] { m_heldKeys.Hold(id, Frame().Actions().Get(id)->shortcuts(), set); });
}

void CCanvasFeature::TakeDisplayCommands()
{
    OnHeld(Cmd::OpenedPictureWhileHeld, [this](bool isHeld) { m_canvas.ShowOriginal(isHeld); });
    OnHeld(Cmd::NoOverlaysWhileHeld, [this](bool isHeld) { m_view.ShowOverlays(!isHeld); });
    OnHeld(Cmd::WholePathWhileHeld, [this](bool isHeld) {
        m_holdsFullPath = isHeld;
        ShowStatus();
    });
    OnToggle(
        Cmd::CornerNavigator, [this] { return m_canvas.IsNavigatorShown(); },
        [this](bool on) { m_canvas.ShowNavigator(on); });
    const auto options = m_host.GetOptions()->Get<CViewerOptions>();
    OnToggle(
        Cmd::ExposureWarning, [options] { return options->showExposureWarning.Get(); },
        [this, options](bool on) {
            options->showExposureWarning = on;
            m_view.SetExposureWarning(on);
        });
    OnHeld(Cmd::ExposureWarningWhileHeld,
        [this, options](bool isHeld) { m_view.SetExposureWarning(isHeld != options->showExposureWarning); });
}

void CCanvasFeature::OnActive(bool isActive)
{
    if (isActive)
        OnOptionsUpdated(0);
}

void CCanvasFeature::OnOptionsUpdated(uint64_t /*changes*/)
{
    COptions& all = *m_host.GetOptions();
    const auto options = all.Get<CViewerOptions>();
    const auto display = all.Get<CDisplayOptions>();
    m_view.SetColorManager(std::make_shared<CMultiMonitorColorManager>(all.Get<CColorMgtOptions>()));
    m_view.SetGamma(display->useGamma ? display->gammaVal.Get() : 1);
    m_view.SetAnimateZooming(options->animateZooming);
    m_view.SetExposureWarning(options->showExposureWarning);
    m_view.SetBackground(options->backgroundStyle == OwnColour ? ToQColor(options->backgroundColour) : QColor());
    m_view.SetBackgroundImage({});
    if (options->backgroundStyle == OwnPicture)
        Frame().Workers().Start(u"Background"_s,
            [view = QPointer(&m_view), port = Frame().Port(), path = options->backgroundImage.Get()](auto&) {
                if (Image image(path); image.Decode({}))
                    port.Post([view, tile = ToQImage(image.GetDisplayDIB())] {
                        if (view)
                            view->SetBackgroundImage(tile);
                    });
            });
}

QStringList CCanvasFeature::GetFileFacts() const
{
    const DirEntryRefCountPtr entry = Listing().GetCurrent();
    const bool showsPath = m_holdsFullPath || m_host.GetOptions()->Get<CViewerOptions>()->showFullPath;
    return {u"%1/%2"_s.arg(Listing().GetCurrentIndex() + 1).arg(Listing().GetCount()),
        showsPath ? entry->GetDisplayPath() : entry->GetDisplayName()};
}

QStringList CCanvasFeature::GetViewFacts(bool isModified) const
{
    QStringList facts{u"%1%"_s.arg(std::lround(m_view.GetZoom() * 100))};
    if (Listing().IsCurrentGone())
        facts << Str(122801, "This file is gone.");
    else if (isModified)
        facts << Str(129007, "Not saved");
    if (const QColor colour = m_pointer ? m_view.GetColourAt(*m_pointer) : QColor(); colour.isValid())
        facts << u"%1, %2"_s.arg(m_pointer->x()).arg(m_pointer->y())
              << Str(129008, "R %1  G %2  B %3").arg(colour.red()).arg(colour.green()).arg(colour.blue());
    return facts;
}

// A notice covers the facts. That something is saved mustn't cover that the picture has changed since.
void CCanvasFeature::ShowFacts(const QStringList& facts)
{
    CMirellStatusBar& bar = *Frame().StatusBar();
    const bool isUnsaved = facts.contains(Str(129007, "Not saved"));
    const QString notice = bar.currentMessage();
    const QStringList saved = Str(129015, "“%1” is saved.").split(u"%1"_s);
    if (isUnsaved && !m_isUnsaved && notice.startsWith(saved.first()) && notice.endsWith(saved.last()))
        bar.clearMessage();
    m_isUnsaved = isUnsaved;
    bar.SetFacts(facts);
}
