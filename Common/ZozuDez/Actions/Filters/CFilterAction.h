// CFilterAction: the base of all edits that make new pixels for a layer: filters, effects, strokes and shapes.
//
// It has what they share: the layer, how the result is laid over it, and what limits it. A filter runs through the same
// FilterJob as in Edit.
#pragma once

#include "Common/PImage/Filters/FilterField.h"
#include "Common/ZozuDez/Actions/CEditAction.h"
#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"
#include "Common/ZozuDez/Session/IFilterCB.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustmentInstructions.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

namespace orv {

struct FilterLimits;
struct PixelTargetingMaskParams;

class CFilterAction : public CEditAction {
public:
    using CEditAction::CEditAction;

    // Takes all but the values of the filter itself.
    void SetRecord(const CUndoRedoParamFilter& step);
    void SetTarget(int layer, EditTarget target);
    void SetRendering(const RenderingParams& rendering) { m_rendering = rendering; }
    [[nodiscard]] const RenderingParams& GetRendering() const { return m_rendering; }
    [[nodiscard]] EditTarget GetTarget() const { return m_target; }

    [[nodiscard]] ActionLayers GetLayers() const override;
    [[nodiscard]] bool Execute(CMirellActionStepState& state) const override;

protected:
    [[nodiscard]] virtual FilterTraits GetTraits() const;
    [[nodiscard]] virtual std::optional<NewLayerResult> GetNewLayer() const { return {}; }
    // Nothing, with the reason told to the state, when it can't run. It may refer to this action.
    [[nodiscard]] virtual std::optional<FilterRun> MakeRun(CMirellActionStepState& state) const = 0;

    // The kind's own, in their stored order. Which there are may depend on the values of those before them.
    [[nodiscard]] virtual FieldList Fields(Version /*version*/) { return {}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override;
    [[nodiscard]] bool LoadValues(const Reader& from) override;
    [[nodiscard]] bool SaveLimits(const Writer& to) const; // all that comes after the fields

    // Selects the layer, and gives it a mask if that is to be edited. False for a text.
    [[nodiscard]] bool SelectLayer(CMirellActionStepState& state) const;
    [[nodiscard]] FilterLimits GetLimits(const CMirellActionStepState& state) const;

private:
    void SaveGroups(CXMLNode& parent) const;
    [[nodiscard]] bool LoadGroups(const CXMLNode& parent);
    [[nodiscard]] FieldList CombineFields();

    std::vector<int> m_layers{0};
    EditTarget m_target = EditTarget::Image;
    AlphaChannelBlend m_alphaBlend{};
    QSize m_origin{0, 0}; // kept as it is read
    RenderingParams m_rendering;
    ChannelMode m_channel{};
    std::shared_ptr<const PixelTargetingMaskParams> m_pTargeting;
    SAInstructionsPtr m_pDrawnMask;
};

} // namespace orv
