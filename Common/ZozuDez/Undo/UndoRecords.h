// The records of all steps in Edit: one kind for each command, with the values that it was given.
//
// `layer` is the index at the time of the step; for a new layer, the one it got.
#pragma once

#include "Common/LayerEngine/CEMLayer.h"
#include "Common/PImage/Drawing/BrushEffects.h"
#include "Common/ZozuDez/Undo/IUndoRedoParams.h"

#include <vector>

namespace orv {

class CEditAction;
class CFilterParams;
class DrawingInstruction;
struct PixelTargetingMaskParams;

// Steps of one kind on one layer, one after the other, are one.
struct MergingParams : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    [[nodiscard]] std::optional<int> GetMergeKey() const override { return 0; }
};

// One value of a layer was set. `Tag` tells the kinds apart.
template<typename Tag, typename Value>
struct LayerValueParams : MergingParams {
    LayerValueParams(QString stepName, int layerIndex, Value newValue)
        : MergingParams(std::move(stepName), layerIndex)
        , value(std::move(newValue))
    {
    }
    Value value;
};

// There is no more to say than the kind and the layer.
template<typename Tag>
struct PlainParams : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
};

// Properties

using CUndoRedoParamLayerOpacity = LayerValueParams<struct OpacityTag, int>;
using CUndoRedoParamLayerBlendMode = LayerValueParams<struct BlendModeTag, BlendMode>;
using CUndoRedoParamLayerName = LayerValueParams<struct NameTag, QString>;
using CUndoRedoParamLayerVisibility = LayerValueParams<struct VisibilityTag, bool>;
using CUndoRedoParamLayerClipping = LayerValueParams<struct ClippingTag, bool>;
using CUndoRedoParamMaskFeathering = LayerValueParams<struct FeatheringTag, int>;
using CUndoRedoParamToggleMask = LayerValueParams<struct ToggleMaskTag, bool>;
using CUndoRedoParamEditAdjustmentLayer
    = LayerValueParams<struct AdjustmentTag, std::shared_ptr<const CAdjustmentLayerSettings>>;

struct CUndoRedoParamAllLayerVisibility : LayerValueParams<struct AllVisibleTag, bool> {
    using LayerValueParams::LayerValueParams;
    [[nodiscard]] std::optional<int> GetMergeKey() const override { return value; }
};

struct CUndoRedoParamLayerEffect : LayerValueParams<struct EffectTag, CLayerEffect> {
    using LayerValueParams::LayerValueParams;
    QSize canvasSize;
    [[nodiscard]] std::optional<int> GetMergeKey() const override { return int(value.index()); }
};

struct CUndoRedoParamLayerEffectActive : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    LayerEffectType effect{};
    bool isActive = false;
};

struct CUndoRedoParamLayerEffectStack : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    CLayerEffectStack effects;
    QSize canvasSize;
    bool isReset = false;
};

struct CUndoRedoParamEditTextLayer : LayerValueParams<struct TextTag, std::shared_ptr<const CTextLayerSettings>> {
    using LayerValueParams::LayerValueParams;
    QSize canvasSize;
    bool standsAlone = false;
    [[nodiscard]] std::optional<int> GetMergeKey() const override
    {
        return standsAlone ? std::nullopt : std::optional(0);
    }
};

// The stack

struct CUndoRedoParamAddLayer : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    CEMLayer newLayer;
    CDIBPtr picture;                // as it was given; else the layer is empty, a text or an adjustment
    bool maskFromSelection = false; // of an adjustment
    std::optional<QPoint> corner;   // of a picture that took the place of the selection
    QSize canvasSize;
};

struct CUndoRedoParamDeleteLayer : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    std::vector<int> indices;
};

struct CUndoRedoParamLayerOrder : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    int source = 0, destination = 0;
};

using CUndoRedoParamDuplicateLayer = PlainParams<struct DuplicateTag>; // of the source
using CUndoRedoParamMergeLayer = PlainParams<struct MergeTag>;         // of the upper one
using CUndoRedoParamFlattenImage = PlainParams<struct FlattenTag>;

struct CUndoRedoParamRasterizeLayer : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    std::vector<int> indices;
    bool withEffects = false;
};

struct CUndoRedoParamFreqSplit : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    float radius = 50;
};

enum class LayerBlending { None, Focus, HDR };

// What a finished blend was given at once, in the same step: edits that were recorded on a picture of one layer.
struct BlendStyle {
    QString name;
    std::vector<std::shared_ptr<const CEditAction>> actions;
};

struct CUndoRedoParamCombineLayers : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    std::vector<int> indices; // empty: all
    bool aligns = false;
    LayerBlending blending = LayerBlending::None;
    std::shared_ptr<BlendStyle> style = std::make_shared<BlendStyle>(); // filled when the blend has got it
    int blended = -1;         // the new layer, while the sources are still there
    std::vector<int> dropped; // sources that went, once they were blended
};

// Masks and the selection

enum class MaskSource { White = 0, Black = 1, Selection = 2, Image = 3 };

struct CUndoRedoParamAddMask : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    MaskSource source = MaskSource::White;
    CDIBPtr mask;
    std::shared_ptr<const PixelTargetingMaskParams> targeting; // if the mask was made so
};

// A mask that was there is replaced.
struct CUndoRedoParamSetMask : CUndoRedoParamAddMask {
    using CUndoRedoParamAddMask::CUndoRedoParamAddMask;
};

using CUndoRedoParamDeleteMask = PlainParams<struct DeleteMaskTag>;
using CUndoRedoParamInvertMask = PlainParams<struct InvertMaskTag>;

struct CUndoRedoParamSetAdjustmentMask : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    [[nodiscard]] bool KeepsPicture() const override { return true; }
};

struct CUndoRedoParamSelection : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    [[nodiscard]] bool KeepsPicture() const override { return true; }
    CDIBPtr mask; // empty: nothing is selected
    std::shared_ptr<const PixelTargetingMaskParams> targeting;
};

// Pixels

// How a result was laid over the picture.
struct RenderingParams {
    BlendMode blendMode = BlendMode::Normal;
    int opacity = 100;
    bool useSelection = false;
    double feathering = 0; // relative to the picture's diagonal
};

// A stroke, a shape, a smart fill, or deleting what is selected.
struct CUndoRedoParamChangeDIB : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    EditTarget target = EditTarget::Image;
    QRect area;
    QSize imageSize;
    RenderingParams rendering;
    std::shared_ptr<const DrawingInstruction> instruction; // of a drawing tool
    BrushEffectSettings effect;                            // of a retouching brush
    CDIBPtr fillArea;                                      // of a smart fill
};

struct CUndoRedoParamDeleteSelected : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    EditTarget target = EditTarget::Image;
};

class CSelectiveAdjustmentInstructions;
enum class ChannelMode;

// `layer` is the one that was selected, also when the result went to a new one above it.
struct CUndoRedoParamFilter : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    QString kind, page, settingsText;
    EditTarget target = EditTarget::Image;
    QSize imageSize;
    bool isOnNewLayer = false;
    bool filtersSelection = false;
    RenderingParams rendering;
    ChannelMode channel{};
    std::shared_ptr<const PixelTargetingMaskParams> targeting;
    std::shared_ptr<const CSelectiveAdjustmentInstructions> brushOrGradient;
    [[nodiscard]] bool KeepsPicture() const override { return filtersSelection; }
};

struct CUndoRedoParamResizeCanvas : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    std::shared_ptr<const CFilterParams> params; // CResizeCanvasParams
};

struct CUndoRedoParamMove : IUndoRedoParams {
    using IUndoRedoParams::IUndoRedoParams;
    struct Moved {
        int layer = -1;
        QTransform transform;  // from the layer's first pixels, or from the middle of its text, to the canvas
        QPointF centre;        // of what is seen of it, before the transform
        bool isLifted = false; // only what was selected has moved
        uint8_t grey = 0;      // that it left in the mask
    };
    std::vector<Moved> layers;
    QSize canvasSize;
};

// A group of steps as one.
using CUndoRedoParamContainer = PlainParams<struct ContainerTag>;

} // namespace orv
