// CActionScriptStep: one step of a script: a recorded edit, or one of the few things that a run does by itself.
//
// It never changes, and may run in several places at once.
#pragma once

#include "Common/ZozuDez/Actions/ActionKinds.h"

namespace orv {

class CActionScriptStep {
public:
    explicit CActionScriptStep(EditActionPtr action);
    // Without an edit: CommitChanges, or CropLargeImages, which bakes the transforms of all layers.
    explicit CActionScriptStep(ActionStepType type);

    [[nodiscard]] const QString& GetName() const { return m_name; }
    [[nodiscard]] int GetId() const { return m_id; } // another one for each step that this program makes
    [[nodiscard]] ActionStepType GetType() const { return m_type; }
    [[nodiscard]] const EditActionPtr& GetAction() const { return m_pAction; } // null without an edit
    [[nodiscard]] const ActionLayers& GetLayers() const { return m_layers; }
    // It also plays on pictures whose layers are others than those of the recording.
    [[nodiscard]] bool IsLayerIndependent() const { return !m_pAction || m_pAction->IsLayerIndependent(); }

    // While recording, this one takes the place of the one before it: the last position of a slider counts.
    [[nodiscard]] bool Replaces(const CActionScriptStep& previous) const;

    [[nodiscard]] bool Execute(CMirellActionStepState& state) const;

    // See CEditAction.
    [[nodiscard]] bool WriteXml(CXMLNode& parent, int index, CActionFileResources& files) const;

private:
    const int m_id;
    const ActionStepType m_type;
    const EditActionPtr m_pAction;
    QString m_name;
    ActionLayers m_layers;
};

using ActionStepPtr = std::shared_ptr<const CActionScriptStep>;
using ActionSteps = std::vector<ActionStepPtr>;

[[nodiscard]] ActionStepPtr CreateStepFromAction(EditActionPtr action); // null for null
// Null for an element of no known name, and for one that can't be read. `index` is its place in the script.
[[nodiscard]] ActionStepPtr CreateStepFromXml(const CXMLNode& element, int& index, const CActionFileResources& files);

// As a recording does it: the step may take the place of the last one, and "nothing is selected" begins no script.
void AddRecordedStep(ActionSteps& steps, ActionStepPtr step);

} // namespace orv
