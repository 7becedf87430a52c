#include "Products/Mirell/Edit/CGuideCommands.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/Utils/QtValues.h"
#include "Common/ZozuDez/Session/Commands/CEditGeometry.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditModePage.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditMode.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/Edit/ResizeCanvasDlg.h"

using namespace orv;

CGuideCommands::CGuideCommands(IViewerHost& host)
    : CViewerFeature(host)
    , m_edit(host.Get<CEditHost>())
    , m_canvas(*host.Get<CEditMode>().Page().Canvas())
{
    CEditDIBView& view = m_canvas.View();
    CRulerGuides& guides = view.Guides();
    const auto hasGuides = [&](CmdUI& ui) { ui.enabled = guides.HasGuides(); };
    OnToggle(
        Cmd::Rulers, [this] { return m_canvas.AreRulersShown(); }, [this](bool on) { m_canvas.ShowRulers(on); },
        [this](CmdUI& ui) { ui.enabled = !m_edit.Session().Filters().IsOpen(); });
    OnToggle(
        Cmd::EditGrid, [&] { return view.IsGridShown(); }, [&](bool on) { view.ShowGrid(on); });
    OnToggle(
        Cmd::HideGuides, [&] { return guides.IsHidden(); }, [&](bool on) { guides.SetHidden(on); }, hasGuides);
    OnToggle(
        Cmd::LockGuides, [&] { return guides.IsLocked(); }, [&](bool on) { guides.SetLocked(on); }, hasGuides);
    OnToggle(
        Cmd::SnapToGuides, [&] { return guides.IsSnapping(); }, [&](bool on) { guides.SetSnapping(on); });
    On(
        Cmd::ClearGuides, [&] { guides.ClearGuides(); }, hasGuides);
    On(
        Cmd::ResizeCanvas, [this] { AskForCanvasSize(); },
        [this](CmdUI& ui) {
            const LayerCommandFacts facts = m_edit.Session().GetCommandFacts();
            ui.enabled = m_edit.IsIdle() && !facts.isPlacing;
        });

    connect(&m_edit, &CEditHost::DocumentReplaced, this, &CGuideCommands::ApplyRulerSettings);
    connect(&m_canvas, &CViewTabManager::RulerUnitChosen, this, [this](RulerUnit unit) {
        const auto options = m_host.GetOptions()->Get<CGuidelineOptions>();
        options->units = int(unit);
        options->Save();
    });
}

void CGuideCommands::ApplyRulerSettings()
{
    const auto options = m_host.GetOptions()->Get<CGuidelineOptions>();
    QSizeF resolution = m_edit.Source().pixelsPerInch;
    if (resolution.isEmpty() || !options->rulersLoadDPIFromMetaData)
        resolution = QSizeF(1, 1) * std::max<int>(options->rulersPPI, 1);
    m_canvas.SetRulerResolution(resolution.width(), resolution.height());
    m_canvas.SetRulerUnit(RulerUnit(std::clamp<int>(options->units, 0, int(RulerUnit::Percent))));
    m_canvas.View().Guides().SetColor(ToQColor(options->guidelineColours));
}

void CGuideCommands::AskForCanvasSize()
{
    const auto staying = Listing().Stay();
    ResizeCanvasDlg dialog(&Frame(), m_edit.Session().Document()->GetCanvasSize());
    if (dialog.exec() == QDialog::Accepted)
        m_edit.Session().Geometry().ResizeCanvasAllLayers(dialog.GetParams());
}
