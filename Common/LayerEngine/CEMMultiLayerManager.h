// CEMMultiLayerManager: the layered document that an edit session works on.
//
// Layers are numbered from the bottom. An index that names no layer gets a neutral answer and changes nothing.
// Any thread may call it; who needs several answers that fit together takes GetState. Nobody has to tell a renderer of
// a change: it compares the state with the one it drew last.
#pragma once

#include "Common/LayerEngine/DocumentState.h"

#include <QObject>

#include <functional>
#include <mutex>

namespace orv {

class CEMMultiLayerManager : public QObject {
    Q_OBJECT

public:
    // Layer archives go into a folder of their own below `workFolder`; without one they stay in memory.
    explicit CEMMultiLayerManager(const QString& workFolder = {});
    ~CEMMultiLayerManager() override;

    // The whole. While a state is kept, the first patch to each of its buffers copies that buffer.
    [[nodiscard]] DocumentState GetState() const;
    void SetState(DocumentState state);
    void Reset(); // no layers, no canvas
    // Fitted into the size, be it larger or smaller.
    [[nodiscard]] std::shared_ptr<CEMMultiLayerManager> CreateScaledCopy(QSize most) const;

    [[nodiscard]] QSize GetCanvasSize() const;
    [[nodiscard]] QSize ComputeCanvasSize() const;
    void SetCanvasSize(QSize size);
    void RecomputeCanvasSize();
    void SetCanvasFromFirstLayer(bool fromFirst);
    [[nodiscard]] PixelFormat GetPixelFormat() const;
    void SetPixelFormat(PixelFormat format);
    [[nodiscard]] bool IsGrayscaleDocument() const;
    [[nodiscard]] bool HasLayerWith16BitChannels() const;
    void SetCameraSettings(const std::optional<CameraSettings>& settings);
    [[nodiscard]] std::vector<Guideline> GetGuidelines() const;
    void SetGuidelines(std::vector<Guideline> guidelines);

    // The picture as it was opened, for comparing. It is no part of the state.
    [[nodiscard]] CDIBPtr GetAuxiliaryImage() const;
    void SetAuxiliaryImage(const CDIBPtr& image);

    // The stack. What adds a layer answers its index, or -1 without memory; the index -1 puts it above the selected
    // layer. None of them selects it.
    struct Insertion {
        bool keepAsIs = false; // else it is given the size and the depth of the other layers
        std::optional<CameraSettings> cameraSettings;
    };
    int InsertLayer(const CDIBPtr& image, int index, const Insertion& how);
    int InsertLayer(const CDIBPtr& image, int index = -1) { return InsertLayer(image, index, {}); }
    int InsertLayer(CEMLayer layer, int index = -1); // as it is; one without a name gets one
    int InsertAdjustmentLayer(std::shared_ptr<const CAdjustmentLayerSettings> settings, int index = -1); // white mask
    int InsertTextLayer(std::shared_ptr<const CTextLayerSettings> settings, int index = -1);
    int AddEmptyLayer(int above = -1);
    int DuplicateLayer(int index);
    int DuplicateSelectedLayer() { return DuplicateLayer(GetSelectedLayerIndex()); }
    int DeleteLayer(int index); // answers the layer that is selected afterwards
    void DeleteAllLayers();
    void MoveLayer(int from, int to);
    // These two store what CEMLayerRenderer's functions of the same names drew.
    int MergeLayerDown(int index, const CDIBPtr& merged, const CDIBPtr& mergedMask = {});
    void RasterizeTextLayer(int index, const CDIBPtr& image, bool dropEffects);
    // The layer keeps its soft shapes; a new one above it gets the detail.
    bool SplitFrequencies(int index, float radius);

    int AddTemporaryTopLayer(const CDIBPtr& image, bool select);
    void RemoveTemporaryTopLayer(); // what was selected before is selected again
    void BeginSoloVisibility();     // hides all but the selected layer
    void EndSoloVisibility();

    // One layer
    [[nodiscard]] int GetLayerCount() const;
    [[nodiscard]] std::optional<CEMLayer> GetLayer(int index) const;
    [[nodiscard]] int IndexOfLayer(uint64_t id) const;
    // Runs under the document's lock. False when there is no such layer.
    bool ChangeLayer(int index, const std::function<void(CEMLayer&)>& change);

    // Selected layers. "The" selected one is the topmost.
    [[nodiscard]] int GetSelectedLayerIndex() const;
    [[nodiscard]] std::optional<CEMLayer> GetSelectedLayer() const;
    [[nodiscard]] std::vector<int> GetSelectedLayerIndices() const;
    [[nodiscard]] int GetSelectedLayerCount() const { return int(GetSelectedLayerIndices().size()); }
    [[nodiscard]] EditTarget GetEditTarget() const;
    bool SelectLayerByIndex(int index, EditTarget target = EditTarget::Image);
    void SelectLayers(const std::vector<int>& indices, EditTarget target = EditTarget::Image);
    void SelectAllLayers(EditTarget target = EditTarget::Image);
    void SelectTopLayer() { SelectLayerByIndex(GetLayerCount() - 1); }
    void ClearLayerSelection();
    [[nodiscard]] bool AreAllImageLayersSelected() const;
    // Those that are selected, visible and made of pixels, the topmost first.
    [[nodiscard]] std::vector<int> GetSelectedImageLayers() const;
    [[nodiscard]] std::vector<CDIBPtr> CollectSelectedLayerImages() const;

    // Names
    [[nodiscard]] QString MakeUniqueLayerName(const QString& base, bool isCopy) const;
    [[nodiscard]] QString GetLayerName(int index) const { return GetLayerProperties(index).name; }
    [[nodiscard]] QString GetLayerDisplayName(int index) const;
    void SetLayerName(int index, const QString& name); // an empty one is ignored
    void NameAdjustmentLayer(int index);
    [[nodiscard]] bool HasTextLayerOwnName(int index) const;
    void SetTextLayerOwnName(int index, bool hasOwnName);

    // Properties
    [[nodiscard]] LayerProperties GetLayerProperties(int index) const;
    [[nodiscard]] int GetLayerOpacity(int index) const { return GetLayerProperties(index).opacity; }
    [[nodiscard]] BlendMode GetLayerBlendMode(int index) const { return GetLayerProperties(index).blendMode; }
    [[nodiscard]] bool IsLayerVisible(int index) const;
    [[nodiscard]] bool IsLayerClipped(int index) const { return GetLayerProperties(index).clipped; }
    [[nodiscard]] int GetLayerMaskFeathering(int index) const { return GetLayerProperties(index).maskFeathering; }
    [[nodiscard]] bool IsLayerMaskEnabled(int index) const;
    [[nodiscard]] CLayerEffectStack GetLayerEffects(int index) const { return GetLayerProperties(index).effects; }
    [[nodiscard]] std::shared_ptr<const CTextLayerSettings> GetTextLayerSettings(int index) const;
    [[nodiscard]] std::shared_ptr<const CAdjustmentLayerSettings> GetAdjustmentLayerSettings(int index) const;
    [[nodiscard]] bool IsTextLayerAt(int index) const { return bool(GetTextLayerSettings(index)); }
    [[nodiscard]] bool IsAdjustmentLayerAt(int index) const { return bool(GetAdjustmentLayerSettings(index)); }
    void SetLayerOpacity(int index, int percent);
    void SetLayerBlendMode(int index, BlendMode mode);
    void SetLayerVisibility(int index, bool visible);
    void SetLayerClipped(int index, bool clipped);
    void SetLayerMaskFeathering(int index, int pixels);
    void SetLayerMaskEnabled(int index, bool enabled);
    void SetLayerMaskShown(int index, bool shown);
    void SetLayerEffect(int index, const CLayerEffect& effect);
    void SetLayerEffects(int index, const CLayerEffectStack& effects);
    void SetLayerCameraSettings(int index, const std::optional<CameraSettings>& settings);
    // The document keeps the object: who goes on changing it hands over a clone.
    void SetTextLayerSettings(int index, std::shared_ptr<const CTextLayerSettings> settings);
    void SetAdjustmentLayerSettings(int index, std::shared_ptr<const CAdjustmentLayerSettings> settings);

    [[nodiscard]] std::vector<bool> GetLayerVisibilities() const;
    void SetLayerVisibilities(const std::vector<bool>& visible); // layers beyond the list stay as they are
    void SetAllLayersVisible(bool visible);
    [[nodiscard]] int GetVisibleLayerCount() const;
    [[nodiscard]] bool IsAnyOtherLayerVisible(int index) const;

    // Questions about the stack
    [[nodiscard]] std::vector<int> GetLayerKindCodes() const;
    [[nodiscard]] bool AreUnlistedLayersAdjustmentOrText(const std::vector<int>& indices) const;
    [[nodiscard]] int FindFirstVisibleImageLayer() const; // texts count; -1
    [[nodiscard]] int HitTestLayers(QPoint point) const;  // the topmost that shows there; -1
    [[nodiscard]] int GetClippedLayerCount(int base) const;
    [[nodiscard]] bool IsEquivalentToSelectedImage() const;
    // An adjustment above would show the steps of a picture of reduced depth.
    [[nodiscard]] bool IsCompositeNeededAbove(int index) const;

    // Pixels. The buffers are shared: nobody writes into them.
    [[nodiscard]] CDIBAndCachedVersions GetLayerPixels(int index, EditTarget target = EditTarget::Image) const;
    [[nodiscard]] CDIBPtr GetLayerImage(
        int index, EditTarget target = EditTarget::Image, PixelDepth depth = PixelDepth::Full) const
    {
        return GetLayerPixels(index, target).GetVersion(depth);
    }
    [[nodiscard]] QSize GetLayerImageSize(int index) const { return GetLayerPixels(index).GetSize(); }
    [[nodiscard]] CDIBAndCachedVersions GetSelectedLayerPixels() const; // image or mask, by the edit target
    [[nodiscard]] CDIBPtr GetSelectedLayerImage() const { return GetSelectedLayerPixels().GetVersion(); }
    void SetLayerImage(const CDIBPtr& image, int index, EditTarget target, bool updateCanvas = true);
    void SetSelectedLayerImage(const CDIBPtr& image); // the first layer, when there is none
    // All channels under the patch, which has the buffer's format; only this part is drawn again.
    bool WriteLayerPatch(int index, EditTarget target, const CDIBPtr& patch, QPoint at);

    // Masks. The two that add one do so only where there is none, and answer whether they did.
    [[nodiscard]] bool HasLayerMask(int index) const { return !GetLayerPixels(index, EditTarget::Mask).IsEmpty(); }
    bool AddLayerMask(int index, bool reveal, bool editMask);
    bool SetLayerMask(int index, const CDIBPtr& mask, bool editMask);
    void RemoveLayerMask(int index);

    // What a filter would make, shown in the place of the layer's pixels (see LayerPreview).
    void SetLayerProcessedImage(const CDIBPtr& image, int index, EditTarget target, const QRect& covers = {});
    void SetLayerProcessedOverview(const CDIBPtr& image, int index, EditTarget target);
    [[nodiscard]] CDIBPtr GetLayerProcessedImage(int index, EditTarget target) const;
    void ApplyProcessedImages(); // those that cover their whole layer
    void DiscardProcessedImages();

    // Transforms and archives
    [[nodiscard]] QTransform GetLayerTransform(int index) const;
    void SetLayerTransform(int index, const QTransform& transform);
    void ResetAllLayerTransforms();
    [[nodiscard]] bool IsLayerOversized(int index) const;
    [[nodiscard]] bool IsLayerTransformed(int index, bool ignoreOversize) const;
    [[nodiscard]] bool IsAnyLayerTransformed(bool ignoreOversize) const;
    bool BakeLayerTransforms(); // all or none
    bool CropOversizedLayersToCanvas();
    [[nodiscard]] QString GetArchiveFolder();
    [[nodiscard]] bool HasLayerArchive(int index) const;
    bool RestoreLayerFromArchive(int index);
    bool DiscardRestoredArchives();

    // Floating pixels (see CEMLayer::GetAttachedLayer)
    void AddSubLayerToSelectedLayer(const CDIBPtr& image, const CDIBPtr& mask);
    [[nodiscard]] bool HasSubLayer(int index) const;
    [[nodiscard]] int FindFirstLayerWithSubLayer() const;
    [[nodiscard]] CDIBPtr GetSubLayerImage(int index, EditTarget target) const;
    [[nodiscard]] QTransform GetSubLayerTransform(int index) const;
    void SetSubLayerTransform(int index, const QTransform& transform);
    bool RemoveSubLayer(int index);

Q_SIGNALS:
    // After each call that may have changed something, on the caller's thread.
    void Changed();

private:
    class CChange;

    template<typename Answer, typename Question>
    Answer Ask(int index, Answer otherwise, const Question& question) const;
    [[nodiscard]] CDIBPtr Conformed(const CDIBPtr& image) const;
    [[nodiscard]] CDIBPtr InDocumentColours(const CDIBPtr& image) const;
    [[nodiscard]] PixelFormat MaskFormatOf(const CEMLayer& layer) const;

    const QString m_workFolder;

    mutable std::recursive_mutex m_lock; // guards all below
    int m_openChanges = 0;
    DocumentState m_state;
    CDIBPtr m_auxiliaryImage;
    QString m_archiveFolder;
    std::vector<std::pair<uint64_t, bool>> m_visibleBeforeSolo; // by id
    struct {
        uint64_t id = 0, selectedBefore = 0;
        EditTarget targetBefore = EditTarget::Image;
    } m_temporaryLayer;
};

} // namespace orv
