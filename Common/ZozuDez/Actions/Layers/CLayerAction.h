// CLayerAction: the base of all edits of layers and their masks. A kind says what it stores and which command it is.
#pragma once

#include "Common/PImage/Filters/FilterField.h"
#include "Common/ZozuDez/Actions/CEditAction.h"
#include "Common/ZozuDez/Session/IFilterCB.h"

namespace orv {

class CLayerAction : public CEditAction {
public:
    using CEditAction::CEditAction;

    void SetTarget(int layer) { m_target = layer; }

    [[nodiscard]] ActionLayers GetLayers() const override;
    [[nodiscard]] bool Execute(CMirellActionStepState& state) const override;

protected:
    // The layer is there, and selected. False for what can't be done; a value that the layer has already is fine.
    [[nodiscard]] virtual bool Apply(CMirellActionStepState& state, int layer) const = 0;

    [[nodiscard]] virtual FieldList Fields() { return {}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override;
    [[nodiscard]] bool LoadValues(const Reader& from) override;

    void SaveTarget(CXMLNode& element) const;
    [[nodiscard]] bool LoadTarget(const CXMLNode& element);
    [[nodiscard]] int GetTarget() const { return m_target; }

private:
    int m_target = -1; // none
};

} // namespace orv
