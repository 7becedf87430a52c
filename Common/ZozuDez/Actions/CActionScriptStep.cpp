#include "Common/ZozuDez/Actions/CActionScriptStep.h"

#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Selection/CSelectionAction.h"

#include <atomic>

namespace orv {

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView CommitElement = u"CommitChangesToCurrentFile";

int NextId()
{
    static std::atomic<int> s_last;
    return ++s_last;
}

EditActionPtr ActionOf(ActionStepType type)
{
    return type == ActionStepType::FlattenImage ? FindActionKind(u"FlattenImage")->Create() : nullptr;
}

QString NameOf(ActionStepType type)
{
    return type == ActionStepType::CommitChanges ? Str(25813, "Save changes to the file") : QString();
}

} // namespace

CActionScriptStep::CActionScriptStep(EditActionPtr action)
    : m_id(NextId())
    , m_type(action->GetKind().stepType)
    , m_pAction(std::move(action))
    , m_name(m_pAction->GetName())
    , m_layers(m_pAction->GetLayers())
{
}

CActionScriptStep::CActionScriptStep(ActionStepType type)
    : m_id(NextId())
    , m_type(type)
    , m_pAction(ActionOf(type))
    , m_name(m_pAction ? m_pAction->GetName() : NameOf(type))
    , m_layers(m_pAction ? m_pAction->GetLayers() : ActionLayers{.indices = {0}})
{
}

bool CActionScriptStep::Replaces(const CActionScriptStep& previous) const
{
    if (!m_pAction || !previous.m_pAction || &m_pAction->GetKind() != &previous.m_pAction->GetKind())
        return false;
    return m_pAction->GetKind().Has(ActionKind::Repeats) && m_layers.GetFirst() == previous.m_layers.GetFirst();
}

bool CActionScriptStep::Execute(CMirellActionStepState& state) const
{
    if (m_pAction)
        return m_pAction->Execute(state);
    return m_type == ActionStepType::CommitChanges ? state.CommitChanges() : state.CropLargeImages();
}

bool CActionScriptStep::WriteXml(CXMLNode& parent, int index, CActionFileResources& files) const
{
    if (m_pAction)
        return m_pAction->Save(parent, index, files);
    if (m_type == ActionStepType::CommitChanges) {
        CXMLNode* element = parent.AddChild(CommitElement.toString());
        element->SetVersionAttribute(1, 0);
        element->AddAttributeInt(u"idx"_s, index);
    }
    return true;
}

ActionStepPtr CreateStepFromAction(EditActionPtr action)
{
    return action ? std::make_shared<const CActionScriptStep>(std::move(action)) : nullptr;
}

ActionStepPtr CreateStepFromXml(const CXMLNode& element, int& index, const CActionFileResources& files)
{
    if (element.Name() == CommitElement) {
        uint32_t major = 0, minor = 0;
        return element.CheckVersion(1, major, minor) && element.GetAttributeInt(u"idx", index)
            ? std::make_shared<const CActionScriptStep>(ActionStepType::CommitChanges)
            : nullptr;
    }
    const ActionKind* kind = FindActionKind(element.Name());
    const std::shared_ptr<CEditAction> action = kind ? kind->Create() : nullptr;
    return action && action->Load(element, index, files) ? CreateStepFromAction(action) : nullptr;
}

void AddRecordedStep(ActionSteps& steps, ActionStepPtr step)
{
    const auto* selection = dynamic_cast<const CSelectionAction*>(step->GetAction().get());
    if (steps.empty() && selection && selection->IsEmpty())
        return;
    if (!steps.empty() && step->Replaces(*steps.back()))
        steps.pop_back();
    steps.push_back(std::move(step));
}

} // namespace orv
