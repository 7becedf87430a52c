#include "Products/Mirell/Edit/CEditDisplay.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/CEditModeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditModePage.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Common/ZozuDez/View/Panel/CEditPanel.h"
#include "Common/ZozuDez/View/Panel/CMenuFilter.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditMode.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/PictureView/CHistogramBar.h"
#include "Products/Mirell/PictureView/CZoomToDlg.h"
#include "Products/Mirell/SubModes/Commands.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int OwnColour = 1, OwnPicture = 2; // styles of the background

} // namespace

CEditDisplay::CEditDisplay(IViewerHost& host)
    : CViewerFeature(host)
    , m_edit(host.Get<CEditHost>())
    , m_canvas(*host.Get<CEditMode>().Page().Canvas())
    , m_view(m_canvas.View())
{
    TakeZoomCommands();
    TakeDisplayCommands();
    AddHistogram();

    connect(&m_edit, &CEditHost::DocumentReplaced, this, [this] {
        m_view.SetColorProfile(m_edit.Source().profile);
        if (!m_edit.HasDocument())
            m_view.SetZoomMode(ZoomMode::FitWindow);
        ShowStatus();
    });
    connect(&m_view, &CEditDIBView::PointerMoved, this, [this](std::optional<QPoint> pixel) {
        m_pointer = pixel;
        ShowStatus();
    });
    connect(&m_view, &CLayerView::GeometryChanged, this, &CEditDisplay::ShowStatus);
    connect(&m_view, &CLayerView::GeometryChanged, &Frame().Actions(), &CommandActions::ScheduleUpdate);
    connect(&m_edit.Session().History(), &CEditHistory::Changed, this, &CEditDisplay::ShowStatus);
    connect(&host.Get<CEditMode>(), &CEditMode::StatusWanted, this, &CEditDisplay::ShowStatus);
}

void CEditDisplay::TakeZoomCommands()
{
    const auto hasPicture = [this](CmdUI& ui) { ui.enabled = !m_view.GetImageSize().isEmpty(); };
    On(
        Cmd::ZoomIn, Cmd::ZoomOut, [this](int id) { m_view.StepZoom(id == Cmd::ZoomIn ? 1 : -1); }, hasPicture);
    for (const auto& [id, mode] :
        {std::pair{Cmd::ActualSize, ZoomMode::ActualSize}, {Cmd::FitWidth, ZoomMode::FitWidth},
            {Cmd::FitHeight, ZoomMode::FitHeight}, {Cmd::FitWindow, ZoomMode::FitWindow}})
        OnToggle(
            id, [this, mode = mode] { return m_view.GetZoomMode() == mode; },
            [this, mode = mode](bool) { m_view.SetZoomMode(mode); }, hasPicture);
    On(
        Cmd::ZoomTo,
        [this] {
            CZoomToDlg dialog(&Frame(), m_view.GetZoom(), {});
            if (dialog.exec() == QDialog::Accepted)
                dialog.GetMode() == ZoomMode::Locked ? m_view.SetZoom(dialog.GetZoom())
                                                     : m_view.SetZoomMode(dialog.GetMode());
        },
        hasPicture);
}

void CEditDisplay::TakeDisplayCommands()
{
    const auto held = [this](int id, const std::function<void(bool)>& set) {
        On(id, [this, id, set] { m_heldKeys.Hold(id, Frame().Actions().Get(id)->shortcuts(), set); });
    };
    held(Cmd::OpenedPictureWhileHeld, [this](bool isHeld) { m_canvas.ShowOriginal(isHeld); });
    held(Cmd::NoFilterWhileHeld, [&session = m_edit.Session()](bool isHeld) {
        if (session.Filters().IsOpen())
            session.Preview().ShowOriginal(isHeld);
    });
    held(Cmd::NoOverlaysWhileHeld, [this](bool isHeld) { m_view.ShowOverlays(!isHeld); });
    held(Cmd::WholePathWhileHeld, [this](bool isHeld) {
        m_holdsFullPath = isHeld;
        ShowStatus();
    });
    OnToggle(
        Cmd::CornerNavigator, [this] { return m_canvas.IsNavigatorShown(); },
        [this](bool on) { m_canvas.ShowNavigator(on); });
    OnToggle(
        Cmd::SelectionOutline, [this] { return m_showsOutline; },
        [this](bool on) { m_view.ShowSelection(m_showsOutline = on); });
    const auto options = m_host.GetOptions()->Get<CViewerOptions>();
    OnToggle(
        Cmd::ExposureWarning, [options] { return options->showExposureWarning.Get(); },
        [this, options](bool on) {
            options->showExposureWarning = on;
            m_view.SetExposureWarning(on);
        });
}

void CEditDisplay::AddHistogram()
{
    auto* const pane = new CHistogramBar(*m_host.GetOptions(), &Frame(), Cmd::EditHistogramPane);
    m_host.AddPane(pane, {{.layouts = ViewerLayout::Edit | ViewerLayout::Filter, .size = 300}});
    const auto count = [this, pane] { pane->ShowPicture(m_view.GetOverviewPixels()); };
    connect(pane, &CHistogramBar::Shown, this, count);
    connect(&m_view, &CLayerView::OverviewChanged, this, count);
}

void CEditDisplay::OnActive(bool isActive)
{
    if (isActive)
        ApplyOptions();
}

void CEditDisplay::OnOptionsUpdated(uint64_t /*changes*/)
{
    ApplyOptions();
}

void CEditDisplay::ApplyOptions()
{
    COptions& all = *m_host.GetOptions();
    const auto options = all.Get<CViewerOptions>();
    const auto display = all.Get<CDisplayOptions>();
    m_view.SetColorManager(std::make_shared<CMultiMonitorColorManager>(all.Get<CColorMgtOptions>()));
    m_host.Get<CEditMode>().Page().Panel()->Menu().ShowIcons(all.Get<CEditModeOptions>()->showEditModeIcons);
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

void CEditDisplay::ShowStatus()
{
    const DirEntryRefCountPtr entry = Listing().GetCurrent();
    if (!entry || m_host.GetSubMode() != AppMode::Edit)
        return;
    const bool showsPath = m_holdsFullPath || m_host.GetOptions()->Get<CViewerOptions>()->showFullPath;
    QStringList facts{u"%1/%2"_s.arg(Listing().GetCurrentIndex() + 1).arg(Listing().GetCount()),
        showsPath ? entry->GetDisplayPath() : entry->GetDisplayName()};
    if (m_edit.HasDocument()) {
        const CEMMultiLayerManager& document = *m_edit.Session().Document();
        const QSize size = document.GetCanvasSize();
        const int channels = document.IsGrayscaleDocument() ? 1 : 3;
        facts << Str(129006, "%1 × %2, %3 bit")
                     .arg(size.width())
                     .arg(size.height())
                     .arg(channels * (document.HasLayerWith16BitChannels() ? 16 : 8))
              << u"%1 %"_s.arg(std::lround(m_view.GetZoom() * 100));
        if (Listing().IsCurrentGone())
            facts << Str(122801, "This file is gone.");
        else if (m_edit.Session().History().IsModified())
            facts << Str(129007, "Not saved");
        if (const QColor colour = m_pointer ? m_view.GetColourAt(*m_pointer) : QColor(); colour.isValid())
            facts << u"%1, %2"_s.arg(m_pointer->x()).arg(m_pointer->y())
                  << Str(129008, "R %1  G %2  B %3").arg(colour.red()).arg(colour.green()).arg(colour.blue());
    }
    Frame().StatusBar()->SetFacts(facts);
}
