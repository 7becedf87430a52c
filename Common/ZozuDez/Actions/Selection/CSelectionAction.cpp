#include "Common/ZozuDez/Actions/Selection/CSelectionAction.h"

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Colour/CChannelMixer.h"
#include "Common/PImage/Targeting/CPixelTargetingMask.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Selection/PixelTargetingXml.h"

namespace orv {

using namespace Qt::StringLiterals;
using enum ActionFamily;

QString CSelectionAction::GetName() const
{
    return IsEmpty() ? Str(25502, "Deselect") : Str(25501, "Selection");
}

bool CSelectionAction::Execute(CMirellActionStepState& state) const
{
    const CDIBPtr mask = m_mask.GetMask();
    if (!mask && !m_mask.IsEmpty()) // the next steps would change the whole picture
        return state.Fail(Str(156004, "The picture of this step is missing or damaged."));
    return state.Selection().SetSelectionMask(mask);
}

bool CSelectionAction::SaveValues(const Writer& to) const
{
    return to.element.AddChildText(u"Mask"_s, m_mask.GetText());
}

bool CSelectionAction::LoadValues(const Reader& from)
{
    const CXMLNode* mask = from.element.FindChild(u"Mask");
    m_mask = CSelectionMaskActionSupport(mask ? mask->Text() : QString());
    return mask;
}

bool CSelectionFromPixelTargetingAction::Execute(CMirellActionStepState& state) const
{
    const CDIBPtr source = CEMLayerRenderer(state.GetLayerManager()).RenderToDIB();
    const CDIBPtr mask = source ? CPixelTargetingMask(*m_pSettings)
                                      .Compute(source, CPixelTargetingMask::Feathering::On, {}, state.GetProgress())
                                : CDIBPtr();
    return mask && state.Selection().SetSelectionMask(mask);
}

bool CSelectionFromPixelTargetingAction::SaveValues(const Writer& to) const
{
    CXMLNode* element = to.element.AddChild(u"PixelTargeting"_s);
    element->SetVersionAttribute(2, 0);
    WritePixelTargeting(*m_pSettings, *element);
    return true;
}

bool CSelectionFromPixelTargetingAction::LoadValues(const Reader& from)
{
    const CXMLNode* element = from.element.FindChild(u"PixelTargeting");
    if (!element)
        return true;
    uint32_t major = 0, minor = 0;
    PixelTargetingMaskParams settings;
    if (!element->CheckVersion(2, major, minor) || !ReadPixelTargeting(*element, major, settings))
        return false;
    m_pSettings = std::make_shared<const PixelTargetingMaskParams>(settings);
    return true;
}

bool CLuminositySelectionAction::Execute(CMirellActionStepState& state) const
{
    const CDIBPtr source = state.GetState().GetTargetPixels().GetVersion();
    const CDIBPtr colours = source ? IP_ConvertPixelFormat(source, FormatBGR24) : source;
    const CDIBPtr grey = colours ? CChannelMixer().Apply(colours, CChannelMixerParams()) : colours;
    return grey && state.Selection().SetSelectionMask(grey);
}

bool CLuminositySelectionAction::SaveValues(const Writer& to) const
{
    to.element.AddChild(u"LuminositySelection"_s)->SetVersionAttribute(1, 0);
    return true;
}

bool CLuminositySelectionAction::LoadValues(const Reader& from)
{
    uint32_t major = 0, minor = 0;
    const CXMLNode* inner = from.element.FindChild(u"LuminositySelection");
    return !inner || inner->CheckVersion(1, major, minor);
}

ActionRows GetSelectionRows()
{
    constexpr auto Step = ActionStepType::Selection;
    static constexpr ActionKind s_rows[] = {
        {Selection, 0, "Selection", TextId(25501, "Selection"), Step, ActionKind::Repeats, MakeAction<CSelectionAction>,
            2},
        {PixelTargetingSelection, 0, "SelectionFromPixelTargeting", TextId(38, "Selection from pixel targeting"), Step,
            ActionKind::Repeats, MakeAction<CSelectionFromPixelTargetingAction>, 2},
        {LuminositySelection, 0, "LuminositySelection", TextId(45, "Select by brightness"), Step, 0,
            MakeAction<CLuminositySelectionAction>},
    };
    return s_rows;
}

void TeachSelectionActions(CUndoRedoFactory& table)
{
    table.Register<CUndoRedoParamSelection>([](const CUndoRedoParamSelection& step) -> std::shared_ptr<CEditAction> {
        if (step.targeting) {
            const auto action = NewAction<CSelectionFromPixelTargetingAction>();
            action->SetSettings(step.targeting);
            return action;
        }
        const auto action = NewAction<CSelectionAction>();
        action->SetMask(CSelectionMaskActionSupport(step.mask));
        return action;
    });
}

} // namespace orv
