#include "Common/ZozuDez/Session/CLayerMove.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Drawing/PaintSurface.h"
#include "Common/PImage/Filters/Geometry/CTransform.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Measure.h"
#include "Common/Threads/Parallel.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

#include <cstring>

namespace orv {

namespace {

CDIBPtr Transformed(const CDIBPtr& mask, const QTransform& transform, const QRect& area)
{
    CTransformParams params;
    params.m_matrix = transform * QTransform::fromTranslate(-area.x(), -area.y());
    params.m_outputSize = area.size();
    return mask ? CTransform().Apply(mask, params) : mask;
}

// What may change when these pixels come down there: smooth edges reach a little farther. All when nothing does.
QRect AreaReached(const QRect& lifted, const QTransform& place, const QRect& all)
{
    constexpr QMargins Edge(2, 2, 2, 2);
    const QRect area = ((place.mapRect(QRectF(lifted + Edge)) + QMarginsF(Edge)) & QRectF(all)).toAlignedRect();
    return area.isEmpty() ? all : area;
}

template<typename Sample>
void MoveAlpha(uint8_t* from, uint8_t* to, const uint8_t* selected, int count)
{
    auto *left = reinterpret_cast<Sample*>(from) + 3, *lifted = reinterpret_cast<Sample*>(to) + 3;
    for (int x = 0; x < count; ++x, left += 4, lifted += 4) {
        *lifted = Sample(*left * selected[x] / 255);
        *left -= *lifted;
    }
}

// The selected pixels as a new picture; they leave a hole in the old one, which has alpha.
CDIBPtr CutOut(CDIB& image, const CSelection& selection)
{
    const CDIBPtr lifted = MakeClearPixels(image.GetSize(), image.GetPixelFormat());
    const QRect area = selection.GetBounds() & image.GetRect();
    const auto rows = [&](int first, int end) {
        for (int y = area.top() + first; y < area.top() + end; ++y) {
            uint8_t *from = PixelAt(image, area.left(), y), *to = PixelAt(*lifted, area.left(), y);
            std::memcpy(to, from, size_t(area.width()) * size_t(image.GetBytesPerPixel()));
            (image.Is16BitPerChannel() ? MoveAlpha<uint16_t> : MoveAlpha<uint8_t>)(from, to,
                PixelAt(*selection.GetMask(), area.left(), y), area.width());
        }
    };
    return lifted && image.HasAlpha() && ParallelRows(area.height(), 32, rows) ? lifted : CDIBPtr();
}

// Puts the layer on a larger canvas, with all that it has around its own and what lands there. Farther away, that would
// need any amount of memory. Nothing without it.
QRect MakeRoom(CEMLayer& layer, const QRect& landed, const QRect& canvas)
{
    layer.RestoreFromArchive();
    const QRect room = canvas | layer.GetTransform().mapRect(QRect({}, layer.GetSize()))
        | (landed & canvas.marginsAdded({canvas.width(), canvas.height(), canvas.width(), canvas.height()}));
    const auto shift = QTransform::fromTranslate(-room.x(), -room.y());
    layer.SetTransform(layer.GetTransform() * shift);
    layer.SetAttachedLayerTransform(layer.GetAttachedLayerTransform() * shift);
    layer.SetOversized(true);
    return layer.BakeTransform(room.size(), {}) ? room : QRect();
}

// Of what is about to move, in its own pixels.
QPointF CentreOf(const CEMLayer& layer, const SelectionPtr& selection)
{
    if (layer.IsTextLayer())
        return {};
    if (layer.HasAttachedLayer() && selection)
        return QRectF(selection->GetBounds()).center();
    return QRectF(layer.IsImageLayer() ? IP_GetContentBounds(layer.GetImage()) : QRect({}, layer.GetSize())).center();
}

// Nothing when it is where it was.
std::optional<QTransform> NewPlace(const CEMLayer& layer, const CEMLayer* before)
{
    if (layer.HasAttachedLayer())
        return layer.GetAttachedLayerTransform();
    if (layer.IsTextLayer()) {
        const QTransform place = layer.GetProperties().text->GetTransform() * layer.GetTransform();
        const bool isSame = before && before->IsTextLayer() && before->GetProperties().text->GetTransform() == place;
        return isSame ? std::nullopt : std::optional(place);
    }
    return layer.GetTransform() == layer.GetRestoredTransform() ? std::nullopt : std::optional(layer.GetTransform());
}

} // namespace

CLayerMove::CLayerMove(CEditHistory& history)
    : m_picture(history.GetPicture())
    , m_step(history)
{
}

bool CLayerMove::LiftSelection(uint8_t grey)
{
    CEMMultiLayerManager& document = *m_picture.GetLayerManager();
    const CSelection& selection = *m_picture.GetSelection();
    const int index = document.GetSelectedLayerIndex();
    const CEMLayer layer = *document.GetSelectedLayer();
    CDIBPtr lifted = layer.GetImage(), liftedMask;
    if (layer.IsImageLayer()) {
        const CDIBPtr rest = CDIBFactory::GetInstance()->Clone(layer.GetImage());
        if (!rest || !(lifted = CutOut(*rest, selection)))
            return false;
        document.SetLayerImage(rest, index, EditTarget::Image, false);
    }
    if (layer.HasMask()) {
        const CDIBPtr rest = CDIBFactory::GetInstance()->Clone(layer.GetMask());
        if (!rest || !(liftedMask = IP_CutGrayByMask(rest, selection.GetMask(), grey))
            || !document.WriteLayerPatch(index, EditTarget::Mask, rest, {})) // leaves what lies beyond the canvas
            return false;
    }
    document.AddSubLayerToSelectedLayer(lifted, liftedMask);
    m_grey = grey;
    return true;
}

bool CLayerMove::DropLiftedPixels(int index)
{
    CEMMultiLayerManager& document = *m_picture.GetLayerManager();
    const QRect canvas({}, document.GetCanvasSize());
    const SelectionPtr selection = m_picture.GetSelection();
    CEMLayer layer = *document.GetLayer(index);
    const QRect lifted = selection ? selection->GetBounds() : canvas;
    const QRect landed = layer.GetAttachedLayerTransform().mapRect(QRectF(lifted)).toAlignedRect();
    const QRect room = canvas.contains(landed) ? canvas : MakeRoom(layer, landed, canvas);
    const QTransform place = layer.GetAttachedLayerTransform();
    const QRect area = AreaReached(lifted, place, {{}, room.size()});
    const CDIBPtr where = Transformed(selection ? selection->GetMask() : CDIBPtr(), place, area);
    if (room.isEmpty() || (selection && !where))
        return false;

    DocumentState state = document.GetState();
    state.canvasSize = room.size();
    state.layers = {layer};
    const auto alone = std::make_shared<CEMMultiLayerManager>();
    alone->SetState(state);
    if (layer.IsImageLayer()
        && !alone->WriteLayerPatch(
            0, EditTarget::Image, CEMLayerRenderer(alone).MergeSubLayer(0, true, true, area), area.topLeft()))
        return false;
    if (const CDIBPtr mask = layer.GetAttachedLayer()->GetMask(); mask && where && layer.HasMask()) {
        const CDIBPtr merged = CopyPart(layer.GetMask(), area);
        if (!merged || !IP_CopyMasked(merged, Transformed(mask, place, area), where)
            || !alone->WriteLayerPatch(0, EditTarget::Mask, merged, area.topLeft()))
            return false;
    }
    layer = *alone->GetLayer(0);
    layer.SetAttachedLayer({});
    if (room != canvas) {
        layer.SetTransform(QTransform::fromTranslate(room.x(), room.y()));
        layer.SetOversized(true);
        if (!layer.BakeTransform(canvas.size(), document.GetArchiveFolder()))
            return false;
    }
    document.ChangeLayer(index, [&](CEMLayer& merged) { merged = layer; });
    m_picture.RestoreSelection(MakeSelection(CopyPart(where, canvas.translated(-room.topLeft() - area.topLeft()))));
    return true;
}

CLayerMove::Outcome CLayerMove::ApplyMoveToolTransforms()
{
    if (!IsOpen())
        return Outcome::Unmoved;
    CEMMultiLayerManager& document = *m_picture.GetLayerManager();
    const DocumentState state = document.GetState();
    const DocumentState& before = m_step.GetStateBefore().document;
    CUndoRedoParamMove record(Str(27836, "Move"), state.GetSelectedLayerIndex());
    record.canvasSize = state.GetCanvasSize();
    bool isDone = true;
    for (int index = 0; isDone && index < state.GetLayerCount(); ++index) {
        const CEMLayer& layer = *state.Find(index);
        const std::optional<QTransform> place = NewPlace(layer, before.Find(before.IndexOfLayer(layer.GetId())));
        if (!place) {
            document.ChangeLayer(index, [](CEMLayer& unmoved) { unmoved.DiscardRestoredArchive(); });
            continue;
        }
        record.layers.push_back(
            {index, *place, CentreOf(layer, m_picture.GetSelection()), layer.HasAttachedLayer(), m_grey});
        if (layer.HasAttachedLayer())
            isDone = DropLiftedPixels(index);
        else {
            CEMLayer baked = layer; // not under the document's lock: the view goes on drawing
            isDone = baked.BakeTransform(record.canvasSize, document.GetArchiveFolder());
            if (baked.IsTextLayer()) {
                const auto text = baked.GetProperties().text->Clone();
                text->TakeScaleIntoFonts();
                baked.Properties().text = text;
            }
            document.ChangeLayer(index, [&](CEMLayer& moved) { moved = baked; });
        }
    }
    if (!isDone || record.layers.empty()) {
        m_step.Cancel();
        return isDone ? Outcome::Unmoved : Outcome::Failed;
    }
    m_step.Commit(record);
    return Outcome::Recorded;
}

} // namespace orv
