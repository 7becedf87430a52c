// CEMLayer: one layer of a document: pixels, a text or an adjustment, with a mask and what says how it is drawn.
//
// A cheap value. Copies have the same id and share pixels and settings, which are never changed in place while two
// hold them: a copy is a snapshot, safe to keep for undo or to hand to a worker. Nobody writes into the buffers that a
// layer hands out. All places count from the top left.
#pragma once

#include "Common/LayerEngine/CameraSettings.h"
#include "Common/LayerEngine/CEMLayerArchive.h"
#include "Common/LayerEngine/CLayerEffectStack.h"

namespace orv {

class CAdjustmentLayerSettings;
class CTextLayerSettings;

// The kinds of layers as recorded actions number them; an adjustment layer has the number of its AdjustmentType.
constexpr int ImageLayerKind = 0, TextLayerKind = 31;

struct LayerProperties {
    QString name;
    BlendMode blendMode = BlendMode::Normal;
    int opacity = 100; // percent
    bool visible = true;
    bool clipped = false; // drawn only where the layer below it is

    bool maskEnabled = true;
    int maskFeathering = 0; // pixels
    bool maskShown = false; // as a coloured veil, while the layer is selected

    CLayerEffectStack effects;
    std::optional<CameraSettings> cameraSettings;

    // Changed by putting another object here. They count as equal when they are the same object.
    std::shared_ptr<const CTextLayerSettings> text;
    std::shared_ptr<const CAdjustmentLayerSettings> adjustment;

    void ScaleLengths(double factor); // those of the mask and the effects, when the picture gets another size
    bool operator==(const LayerProperties&) const = default;
};

// What a filter would make of a layer's image or mask; shown in its place until it is applied or discarded.
struct LayerPreview {
    CDIBAndCachedVersions pixels; // of any size: they are stretched to what they cover
    QRect covers;                 // in the layer's own pixels; empty for all of them
    CDIBAndCachedVersions whole;  // beside one that covers a part: all of the layer in small, for overviews

    bool operator==(const LayerPreview&) const = default;
};

class CEMLayer {
public:
    CEMLayer(); // with a new id
    explicit CEMLayer(const CDIBPtr& image);

    // These have no pixels: their image is a blank of one bit that only tells the size.
    [[nodiscard]] static CEMLayer MakeTextLayer(QSize size, std::shared_ptr<const CTextLayerSettings> text);
    [[nodiscard]] static CEMLayer MakeAdjustmentLayer(
        QSize size, std::shared_ptr<const CAdjustmentLayerSettings> adjustment);

    [[nodiscard]] uint64_t GetId() const { return m_id; }
    [[nodiscard]] CEMLayer Duplicate() const; // with a new id, not selected
    [[nodiscard]] CEMLayer CreateScaledCopy(double scaleX, double scaleY) const;
    bool operator==(const CEMLayer&) const = default;

    // Properties
    [[nodiscard]] const LayerProperties& GetProperties() const { return m_properties; }
    [[nodiscard]] LayerProperties& Properties() { return m_properties; }
    [[nodiscard]] const QString& GetName() const { return m_properties.name; }
    [[nodiscard]] QString GetDisplayName() const; // of a text layer its text, until it is renamed
    [[nodiscard]] int GetKind() const;
    [[nodiscard]] bool IsTextLayer() const { return bool(m_properties.text); }
    [[nodiscard]] bool IsAdjustmentLayer() const { return bool(m_properties.adjustment); }
    [[nodiscard]] bool IsImageLayer() const { return !IsTextLayer() && !IsAdjustmentLayer(); }
    // Both let go of the layer's pixels.
    void SetTextLayerSettings(std::shared_ptr<const CTextLayerSettings> text);
    void SetAdjustmentLayerSettings(std::shared_ptr<const CAdjustmentLayerSettings> adjustment);

    [[nodiscard]] bool IsSelected() const { return m_isSelected; }
    void SetSelected(bool selected) { m_isSelected = selected; }
    [[nodiscard]] bool IsEditingMask() const { return m_isEditingMask || IsAdjustmentLayer(); }
    void SetEditingMask(bool editing) { m_isEditingMask = editing; }

    // Pixels. Another image ends the archive, which would bring the old one back. Strokes and masks leave what lies
    // beyond the canvas.
    [[nodiscard]] const LayerContent& GetContent() const { return m_content; }
    [[nodiscard]] const CDIBAndCachedVersions& GetPixels(EditTarget target) const;
    [[nodiscard]] CDIBPtr GetImage(PixelDepth depth = PixelDepth::Full) const
    {
        return m_content.image.GetVersion(depth);
    }
    [[nodiscard]] CDIBPtr GetMask() const { return m_content.mask.GetVersion(); }
    [[nodiscard]] QSize GetSize() const { return m_content.image.GetSize(); }
    [[nodiscard]] bool HasMask() const { return !m_content.mask.IsEmpty(); }
    [[nodiscard]] bool IsMaskEnabled() const { return HasMask() && m_properties.maskEnabled; }
    [[nodiscard]] bool Is16BitPerChannel() const;
    void SetImage(const CDIBPtr& image);
    void SetMask(const CDIBPtr& mask); // a first one is switched on; an empty one takes the mask's properties along
    bool ChangePixels(EditTarget target, const QRect& area, const std::function<bool(const CDIBPtr& pixels)>& change);
    bool WritePatch(EditTarget target, const CDIBPtr& patch, QPoint at);
    bool InvertMask();
    // Only exchanges what is held, for those who put pixels away and bring them back: the archive stays.
    void ReplacePixels(EditTarget target, CDIBAndCachedVersions pixels);

    [[nodiscard]] const LayerPreview& GetPreview(EditTarget target) const { return m_previews[size_t(target)]; }
    void SetPreview(EditTarget target, const CDIBPtr& pixels, const QRect& covers = {});
    void SetWholePreview(EditTarget target, const CDIBPtr& pixels); // stays until the next one, or the preview's end
    void UseWholePreviews();                                        // for an overview

    // A transform is drawn, but changes no pixels until it is baked.
    [[nodiscard]] const QTransform& GetTransform() const { return m_content.transform; }
    void SetTransform(const QTransform& transform) { m_content.transform = transform; }
    [[nodiscard]] bool IsOversized() const { return m_content.oversized; }
    void SetOversized(bool oversized) { m_content.oversized = oversized; }
    // Image and mask get the size of the canvas; what they were goes into a new archive. False, and nothing changed,
    // without memory and for a transform that leaves no area.
    bool BakeTransform(QSize canvas, const QString& archiveFolder);

    // While it is restored, the layer shows the archive's pixels and transform in place of the baked ones.
    [[nodiscard]] const std::shared_ptr<const CEMLayerArchive>& GetArchive() const { return m_pArchive; }
    [[nodiscard]] bool HasArchive() const { return bool(m_pArchive); }
    void SetArchive(std::shared_ptr<const CEMLayerArchive> archive);
    [[nodiscard]] std::optional<LayerContent> GetArchivedContent() const; // with what has changed since
    bool RestoreFromArchive();
    [[nodiscard]] bool IsRestored() const { return m_restored.has_value(); }
    // From where it is moved: the place of the archive's pixels or, while it isn't restored, of its own.
    [[nodiscard]] QTransform GetRestoredTransform() const { return m_restored ? m_restored->place : QTransform(); }
    bool DiscardRestoredArchive();

    // Pixels that were lifted out of this layer and float over it, with a mask and a transform of their own.
    [[nodiscard]] const std::shared_ptr<const CEMLayer>& GetAttachedLayer() const { return m_pAttached; }
    [[nodiscard]] bool HasAttachedLayer() const { return bool(m_pAttached); }
    void SetAttachedLayer(std::shared_ptr<const CEMLayer> layer) { m_pAttached = std::move(layer); }
    [[nodiscard]] QTransform GetAttachedLayerTransform() const;
    void SetAttachedLayerTransform(const QTransform& transform);

private:
    [[nodiscard]] CDIBAndCachedVersions& Pixels(EditTarget target);
    void EndArchiveAndPreview(EditTarget target, const QRect& changed = {}); // empty: all of it
    void LetGoOfImage();

    uint64_t m_id;
    LayerProperties m_properties;
    LayerContent m_content;
    struct Restored {
        LayerContent baked;
        QTransform place;

        bool operator==(const Restored&) const = default;
    };
    std::optional<Restored> m_restored;
    std::shared_ptr<const CEMLayerArchive> m_pArchive;
    std::shared_ptr<const CEMLayer> m_pAttached;
    std::array<LayerPreview, 2> m_previews;
    bool m_isSelected = false, m_isEditingMask = false;
};

} // namespace orv
