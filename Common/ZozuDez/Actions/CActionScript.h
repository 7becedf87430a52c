// CActionScript: a named list of steps. A value that never changes: renaming or recording makes a new one, and whoever
// runs the old one keeps it.
#pragma once

#include "Common/ZozuDez/Actions/CActionScriptStep.h"

#include <optional>

namespace orv {

// What a script asks of a picture, and what it does to it. Learned from the steps alone.
struct ScriptAnalysis {
    static constexpr int AnyKind = 32;

    std::vector<int> inputLayerKinds; // that the picture must have, from the bottom: CEMLayer::GetKind, or AnyKind
    [[nodiscard]] int GetRequiredLayerCount() const { return std::max(int(inputLayerKinds.size()), 1); }

    bool hasCommitStep = false;
    bool isSelectionOnly = false, endsWithSelection = false;
    bool isLayerFree = false; // it uses the lowest layer alone, and leaves the stack as it is
    bool isLayerFreeWithEdits = false;
    bool hasPixelEditsOnly = false, hasMaskEditsOnly = false; // before the first layer that it adds
    // The picture needs only its lowest layer, which stays in its place.
    bool isSingleLayerStable = false, isSingleLayerWithEdits = false;
    bool isSingleLayerPixelEditsOnly = false, isSingleLayerMaskEditsOnly = false;
    bool hasLayerBoundStep = false; // one on a layer that the picture would have to bring along

    // Where a script can play, and what its result is.
    enum class Kind {
        Selection = 0,
        Pixels = 1, // of any layer
        Mask = 2,
        PixelsAndMask = 3,
        Additions = 4, // layers above a picture, whatever it consists of
        PixelsAndAdditions = 5,
        MaskAndAdditions = 6,
        AllAndAdditions = 7,
        Layers = 8, // a certain stack of them
    };
    [[nodiscard]] Kind GetKind() const;
};

// Why a script can't play on a picture.
struct ScriptObstacle {
    enum Kind { TooFewLayers, WrongLayerKind };
    Kind kind;
    int layer;            // of WrongLayerKind
    int required, actual; // numbers of layers, or kinds
};

class CActionScript {
public:
    CActionScript() = default;
    CActionScript(QString name, QString guid, ActionSteps steps);

    [[nodiscard]] const QString& GetName() const { return m_name; }
    [[nodiscard]] const QString& GetGUID() const { return m_guid; } // "{…}"; stays when the script is renamed
    [[nodiscard]] const ActionSteps& GetSteps() const { return m_steps; }
    [[nodiscard]] const ScriptAnalysis& GetAnalysis() const { return m_analysis; }

    // `layerKinds` of the picture, from the bottom.
    [[nodiscard]] std::vector<ScriptObstacle> FindObstacles(const std::vector<int>& layerKinds) const;

    struct RunOptions {
        bool commits = false;                 // with a step that does so at the end, when something isn't saved yet
        bool flattensIfLayersChanged = false; // at the end
        bool flattensBeforeFirstEdit = false;
        bool flattens = false; // at the end, in any case
    };
    // The steps with those that a run adds.
    [[nodiscard]] ActionSteps GetRunSteps(const RunOptions& options) const;

private:
    QString m_name, m_guid;
    ActionSteps m_steps;
    ScriptAnalysis m_analysis;
};

using ActionScriptPtr = std::shared_ptr<const CActionScript>;

} // namespace orv
