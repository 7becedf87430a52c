#include "Products/Mirell/Edit/CLayerCommands.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/FilterTable.h"
#include "Common/ZozuDez/Layers/CLayerPropertiesDlg.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditModePage.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditMode.h"
#include "Products/Mirell/Edit/Commands.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

using enum AdjustmentType;
// In the order of their commands.
constexpr AdjustmentType s_adjustments[] = {Exposure, Blur, Posterize, Curves, Invert, AddSolidColor, BlackAndWhite,
    Threshold, RGB, Clarity, Levels, Vibrance, Vignette, Sharpen, AdvancedColor, LCE, GradientMap, SkinTune,
    PhotoEffect, WhiteBalance, Dehaze, Denoise, SplitTone, ColorLUT};
static_assert(std::size(s_adjustments) == Cmd::AddColourLookupLayer - Cmd::AddExposureLayer + 1);

constexpr QStringView FrequencyFilter = u"FREQUENCY_SEPERATION";

} // namespace

CLayerCommands::CLayerCommands(IViewerHost& host)
    : CViewerFeature(host)
    , m_edit(host.Get<CEditHost>())
    , m_session(m_edit.Session())
{
    TakeNewLayers();
    TakeStackCommands();
    TakeMaskCommands();
}

void CLayerCommands::Take(int id, LayerCommand rule, std::function<void(int)> run, Update more)
{
    On(
        id, [this, run] { run(m_session.Document()->GetSelectedLayerIndex()); },
        [this, rule, more](CmdUI& ui) {
            ui.enabled = IsLayerCommandEnabled(rule, m_session.GetCommandFacts());
            if (more)
                more(ui);
        });
}

void CLayerCommands::TakeNewLayers()
{
    constexpr LayerCommand rule = LayerCommand::AddLayer;
    CEditLayers& layers = m_session.Layers();
    Take(Cmd::NewLayer, rule, [&](int) { layers.AddEmptyLayer(); });
    Take(Cmd::AddPicturesAsLayers, rule, [this](int) { AskForPictures(); });
    Take(Cmd::NewTextLayer, rule, [this](int) { AddText(); });
    for (int id = Cmd::AddExposureLayer; const AdjustmentType type : s_adjustments)
        Take(id++, rule, [&, type](int) { layers.AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(type)); });
}

void CLayerCommands::TakeStackCommands()
{
    using enum LayerCommand;
    CEditLayers& layers = m_session.Layers();
    CEMMultiLayerManager& document = *m_session.Document();
    const auto ticked = [&](bool LayerProperties::*property) {
        return [&, property](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = document.GetLayerProperties(document.GetSelectedLayerIndex()).*property;
        };
    };
    Take(Cmd::DuplicateLayer, Duplicate, [&](int layer) { layers.DuplicateLayer(layer); });
    Take(Cmd::RenameLayer, Rename, [this](int) { AskForName(); });
    Take(Cmd::DeleteLayers, Delete, [&](int) { layers.DeleteSelectedLayers(); });
    Take(
        Cmd::LayerIsShown, ToggleVisibility,
        [&](int layer) { layers.SetLayerVisibility(layer, !document.IsLayerVisible(layer)); },
        ticked(&LayerProperties::visible));
    Take(
        Cmd::LayerIsClipped, ToggleClipping,
        [&](int layer) { layers.SetLayerClipping(layer, !document.IsLayerClipped(layer)); },
        ticked(&LayerProperties::clipped));
    Take(Cmd::ShowAllLayers, ShowOrHideAll, [&](int) { layers.SetAllLayersVisibility(true); });
    Take(Cmd::HideAllLayers, ShowOrHideAll, [&](int) { layers.SetAllLayersVisibility(false); });
    Take(Cmd::MergeDown, MergeDown, [&](int layer) { layers.MergeDown(layer); });
    Take(Cmd::FlattenPicture, Flatten, [&](int) { layers.FlattenImage(); });
    Take(Cmd::RasterizeText, RasterizeText, [&](int) { layers.RasterizeTextLayers(); });
    if (std::ranges::count(GetFilterTable(), FrequencyFilter, &FilterEntry::kind))
        Take(
            Cmd::SplitByFrequency, SplitFrequencies, [this](int) { m_session.Filters().BeginFilter(FrequencyFilter); });
}

void CLayerCommands::TakeMaskCommands()
{
    using enum LayerCommand;
    CEditMasks& masks = m_session.Masks();
    CEMMultiLayerManager& document = *m_session.Document();
    Take(Cmd::WhiteMask, FillMask, [&](int layer) { masks.ResetMask(layer, true); });
    Take(Cmd::BlackMask, FillMask, [&](int layer) { masks.ResetMask(layer, false); });
    Take(Cmd::MaskFromSelection, MaskFromSelection, [&](int layer) { masks.AddMask(layer); });
    Take(Cmd::InvertMask, InvertMask, [&](int layer) { masks.InvertMask(layer); });
    Take(Cmd::DeleteMask, DeleteMask, [&](int layer) { masks.DeleteMask(layer); });
    Take(
        Cmd::ToggleMask, ToggleMask,
        [&](int layer) { masks.SetMaskEnabled(layer, !document.IsLayerMaskEnabled(layer)); },
        [&](CmdUI& ui) {
            if (ui.enabled && !document.IsLayerMaskEnabled(document.GetSelectedLayerIndex()))
                ui.text = Str(129025, "Switch &on");
        });
}

void CLayerCommands::AskForPictures()
{
    const auto staying = Listing().Stay();
    QStringList paths = BrowseForFiles(&Frame(),
        {.title = Str(137, "Add pictures as layers"),
            .kinds = PlugInManager::GetInstance().BuildOpenFilter().join(u";;"),
            .path = GetParentPath(m_edit.GetFile()->GetPath())});
    std::ranges::reverse(paths); // in the pane they stand as they were chosen
    m_edit.AddFilesAsLayers(paths);
}

void CLayerCommands::AskForName()
{
    const auto staying = Listing().Stay();
    CLayerPropertiesDlg::RenameSelectedLayer(&Frame(), m_session);
}

// At the pointer; from the menu, well within what is seen. What is typed then replaces it.
void CLayerCommands::AddText()
{
    CEditModePage& page = m_host.Get<CEditMode>().Page();
    const CEditDIBView& view = page.Canvas()->View();
    const QRect seen = view.GetVisibleImageRect();
    const QPoint pointer = view.ViewToImagePoint(view.GetPointerPosition().value_or(QPointF(-1, -1))).toPoint();
    const QPoint at = seen.contains(pointer) ? pointer : seen.topLeft() + QPoint(seen.width(), seen.height()) / 3;
    if (m_session.Layers().AddTextLayerAt(at, Str(8902, "Text")) && page.SelectTool(EditToolId::Text))
        m_session.Tools().GetTool(ToolFamily::View)->OnLayerClicked();
}
