// CUndoRedoOpDocument: any change of layers, masks, canvas or selection, found by comparing two states.
//
// It keeps only what differs: a moved slider costs a layer's properties, a filter the one picture that it replaced,
// a deleted layer its pixels. Commands therefore need no undo code of their own, and can't get it wrong.
#pragma once

#include "Common/ZozuDez/Undo/EditState.h"
#include "Common/ZozuDez/Undo/IUndoRedoOperation.h"

#include <map>

namespace orv {

class CUndoRedoOpDocument : public IUndoRedoOperation {
public:
    // The session is in the state `after`, whose geometry is the step's.
    CUndoRedoOpDocument(IUndoRedoStateCB& session, const EditState& before, const EditState& after);

    Result<> Execute(UndoDirection direction) override;
    [[nodiscard]] CacheDIBs GetCacheDIBs() const override;
    [[nodiscard]] QTransform GetGeometry() const override { return m_geometry; }

private:
    struct KeptPixels {
        bool areUnchanged = false; // the document has them
        CacheDIBPtr kept;          // else the layer itself still holds them: none, or a blank
    };
    struct KeptLayer {
        CEMLayer layer;
        std::array<KeptPixels, 2> pixels; // by target
    };
    // How another state differs from the present one.
    struct Difference {
        std::optional<std::vector<uint64_t>> order; // of the layers' ids
        std::map<uint64_t, KeptLayer> layers;
        std::optional<QSize> canvasSize;
        std::optional<PixelFormat> pixelFormat;
        std::optional<CacheDIBPtr> selection;
        bool hasOtherMasks = false; // one was added or deleted
    };
    // What goes with one side of the step, though the person may change it without a step.
    struct Surroundings {
        std::vector<uint64_t> selectedLayers;
        EditTarget target = EditTarget::Image;
        std::vector<Guideline> guides;
    };

    [[nodiscard]] static Difference Compare(const EditState& other, const EditState& present);
    [[nodiscard]] Result<EditState> MakeOther(EditState present) const;
    [[nodiscard]] static Result<CEMLayer> MakeLayer(const KeptLayer& kept, const CEMLayer* present);
    void Surround(DocumentState& document, UndoDirection direction) const;
    bool Absorb(IUndoRedoOperation& next) override;
    [[nodiscard]] bool HoldsOnlyProperties() const;

    IUndoRedoStateCB& m_session;
    Difference m_other;
    Surroundings m_before, m_after;
    QTransform m_geometry;
};

} // namespace orv
