// CEditLayers: the commands on the stack of layers and on their properties. Each is one step, and needs no window.
//
// All answer whether they did something, or began to: merging and its like go on on the worker. LayerCommandRules.h
// tells which of them a menu offers; CEditMasks has those on masks.
#pragma once

#include "Common/ZozuDez/Session/CDocumentWork.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

namespace orv {

class CEditedPicture;
class IEditMessages;

// Aligning and blending are the business of others: their functions run on the worker, on the images of the selected,
// visible pixel layers, the topmost first. They answer nothing when they fail or are stopped.
struct LayerCombination {
    std::function<std::vector<CDIBPtr>(const std::vector<CDIBPtr>&, const Progress&)> align;
    std::function<CDIBPtr(const std::vector<CDIBPtr>&, const Progress&)> blend; // becomes a new layer on top
    LayerBlending blending = LayerBlending::None;                               // what `blend` does, for the record
    bool takesAllLayers = false;
    bool keepsSources = true;
    // What is done to the blended picture in the same step. When it fails, the picture stays as it was blended.
    std::function<CDIBPtr(const CDIBPtr&, const Progress&)> addStyle{};
    BlendStyle style{}; // the same, for the record
};

struct NewLayerImage {
    CDIBPtr image;
    QString name; // empty: the next free one
    std::optional<CameraSettings> cameraSettings;
    bool intoSelection = false; // where there is one: it comes to its middle, and takes its place
};

class CEditLayers {
public:
    CEditLayers(CEditedPicture& picture, CEditHistory& history, CDocumentWork& work, IEditMessages& messages);

    // No step. A tool's pending change is recorded first.
    bool SelectLayers(const std::vector<int>& indices, EditTarget target = EditTarget::Image);

    // Above the selected layer, and selected afterwards. An adjustment takes the selection as its mask.
    bool AddEmptyLayer();
    bool AddAdjustmentLayer(std::shared_ptr<const CAdjustmentLayerSettings> settings);
    bool AddTextLayer(std::shared_ptr<const CTextLayerSettings> settings);
    bool AddTextLayerAt(QPoint topLeft, const QString& text); // in a size that suits the picture
    static constexpr int LongestText = 10'000;                // more could not be laid out between two keys
    // What reaches beyond the canvas is kept for the move tool. The index -1 is above the selected layer.
    bool InsertImageLayer(const NewLayerImage& picture, int index = -1);
    // Files that are opened together: below all layers, the first one highest; the top layer is selected. On the
    // worker.
    bool InsertImagesAsLayers(std::vector<NewLayerImage> pictures);

    bool DuplicateLayer(int index);
    bool DeleteLayers(std::vector<int> indices); // refuses to delete the last layer of pixels
    bool DeleteSelectedLayers();
    bool MoveLayer(int from, int to);

    bool MergeDown(int index);
    bool FlattenImage();
    // The selected ones. Asks what to do with their effects, if there are any and it isn't told.
    bool RasterizeTextLayers(std::optional<bool> withEffects = {});
    bool SplitFrequencies(int index, float radius, bool selectsLowPass = true, CDocumentWork::Ended ended = {});
    bool CombineLayers(const LayerCombination& how);

    // Calls of one kind on one layer in a row are one step.
    bool RenameLayer(int index, const QString& name);
    bool SetLayerOpacity(int index, int percent);
    bool SetLayerBlendMode(int index, BlendMode mode);
    bool SetLayerVisibility(int index, bool visible);
    bool SetAllLayersVisibility(bool visible);
    bool SetLayerClipping(int index, bool clipped);
    bool SetLayerEffect(int index, const CLayerEffect& effect);
    bool SetAdjustmentSettings(int index, const CAdjustmentLayerSettings& settings);
    bool SetTextSettings(int index, const CTextLayerSettings& settings, bool standsAlone = false);

    bool SetLayerEffectActive(int index, LayerEffectType effect, bool active);
    bool SetLayerEffects(int index, const CLayerEffectStack& effects);
    bool ClearLayerEffects(int index);

private:
    // `insert` answers the new layer's index.
    bool AddLayer(CUndoRedoParamAddLayer record, const std::function<int()>& insert);
    bool ChangeLayer(const IUndoRedoParams& record, const std::function<void()>& change);
    void DeleteIfEmptyText(uint64_t id);

    CEditedPicture& m_picture;
    CEMMultiLayerManager& m_document;
    CEditHistory& m_history;
    CDocumentWork& m_work;
    IEditMessages& m_messages;

    // The text before the person began to erase it: undoing its deletion brings that back, not an empty layer.
    std::pair<uint64_t, std::shared_ptr<const CTextLayerSettings>> m_lastText;
    bool m_isErasing = false;
    uint64_t m_emptiedState = 0; // of the history, right after the step that took the last letter
};

} // namespace orv
