#include "Common/ZozuDez/Actions/Layers/CLayerAction.h"

#include "Common/PImage/Filters/StoredFields.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"

namespace orv {

using namespace Qt::StringLiterals;

ActionLayers CLayerAction::GetLayers() const
{
    return {.indices = m_target < 0 ? std::vector<int>() : std::vector{m_target}};
}

bool CLayerAction::Execute(CMirellActionStepState& state) const
{
    return state.SelectTarget(GetLayers()) && Apply(state, state.GetTargetIndex());
}

bool CLayerAction::SaveValues(const Writer& to) const
{
    SaveFields(const_cast<CLayerAction*>(this)->Fields(), to.element); // only reads them
    SaveTarget(to.element);
    return true;
}

bool CLayerAction::LoadValues(const Reader& from)
{
    return LoadFields(from.element, Fields()) && LoadTarget(from.element);
}

void CLayerAction::SaveTarget(CXMLNode& element) const
{
    element.AddChildInt(u"TargetLayerIndex"_s, m_target);
}

bool CLayerAction::LoadTarget(const CXMLNode& element)
{
    const bool isRead = element.GetChildInt(u"TargetLayerIndex", m_target);
    m_target = std::clamp(m_target, -1, ActionLayers::Highest);
    return isRead;
}

} // namespace orv
