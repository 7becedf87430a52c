#include "Common/ZozuDez/Session/Commands/CEditLayers.h"

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"

#include <QFontInfo>

namespace orv {

namespace {

using Job = CPreviewWorker::Job;
using DocumentPtr = std::shared_ptr<CEMMultiLayerManager>;

// Long work has a document of its own.
CDocumentWork::Change OnCopy(std::function<bool(const DocumentPtr&, Job&)> change, const QString& workFolder = {})
{
    return [change = std::move(change), workFolder](EditState& state, Job& job) {
        const auto copy = std::make_shared<CEMMultiLayerManager>(workFolder);
        copy->SetState(state.document);
        const bool isDone = change(copy, job);
        state.document = copy->GetState();
        return isDone;
    };
}

bool IsEmptyText(const std::optional<CEMLayer>& layer)
{
    return layer && layer->IsTextLayer() && layer->GetProperties().text->GetText().isEmpty();
}

bool Combine(CEMMultiLayerManager& document, const LayerCombination& how, BlendStyle& added, Job& job)
{
    if (how.takesAllLayers)
        document.SelectAllLayers();
    const std::vector<int> sources = document.GetSelectedImageLayers();
    const int parts = bool(how.align) + bool(how.blend);
    if (how.align) {
        const std::vector<CDIBPtr> aligned
            = how.align(document.CollectSelectedLayerImages(), job.GetProgress(0, parts));
        if (aligned.size() != sources.size() || std::ranges::any_of(aligned, &CDIBPtr::IsEmpty))
            return false;
        for (size_t i = 0; i < sources.size(); ++i)
            document.SetLayerImage(aligned[i], sources[i], EditTarget::Image);
    }
    if (!how.blend)
        return true;
    CDIBPtr blended = how.blend(document.CollectSelectedLayerImages(), job.GetProgress(parts - 1, parts));
    if (blended && how.addStyle)
        if (const CDIBPtr styled = how.addStyle(blended, job.GetProgress(parts - 1, parts))) {
            blended = styled;
            added = how.style;
        }
    if (!blended || document.InsertLayer(blended, document.GetLayerCount()) < 0)
        return false;
    if (!how.keepsSources)
        for (const int source : sources)
            document.DeleteLayer(source);
    document.SelectTopLayer();
    return true;
}

} // namespace

CEditLayers::CEditLayers(CEditedPicture& picture, CEditHistory& history, CDocumentWork& work, IEditMessages& messages)
    : m_picture(picture)
    , m_document(picture.Document())
    , m_history(history)
    , m_work(work)
    , m_messages(messages)
{
}

bool CEditLayers::SelectLayers(const std::vector<int>& indices, EditTarget target)
{
    const auto exists = [&](int index) { return index >= 0 && index < m_document.GetLayerCount(); };
    if (!std::ranges::any_of(indices, exists) || !m_history.PrepareStep())
        return false;
    const int top = std::ranges::max(indices);
    if (m_document.IsAdjustmentLayerAt(top))
        target = EditTarget::Mask;
    m_document.SelectLayers(indices, m_document.HasLayerMask(top) ? target : EditTarget::Image);
    return true;
}

void CEditLayers::DeleteIfEmptyText(uint64_t id)
{
    const int index = m_document.IndexOfLayer(id);
    if (IsEmptyText(m_document.GetLayer(index)))
        m_document.DeleteLayer(index);
}

bool CEditLayers::AddLayer(CUndoRedoParamAddLayer record, const std::function<int()>& insert)
{
    if (m_document.GetLayerCount() == 0)
        return false;
    return m_history.Record(record, [&] {
        const uint64_t before = m_document.GetSelectedLayer().value_or(CEMLayer()).GetId();
        const int index = insert();
        if (index < 0)
            return false;
        const uint64_t id = m_document.GetLayer(index)->GetId();
        DeleteIfEmptyText(before);
        record.layer = m_document.IndexOfLayer(id);
        m_document.SelectLayerByIndex(
            record.layer, m_document.IsAdjustmentLayerAt(record.layer) ? EditTarget::Mask : EditTarget::Image);
        record.newLayer = *m_document.GetLayer(record.layer);
        record.canvasSize = m_document.GetCanvasSize();
        return true;
    });
}

bool CEditLayers::AddEmptyLayer()
{
    return AddLayer(CUndoRedoParamAddLayer(Str(28200, "Add layer")), [&] { return m_document.AddEmptyLayer(); });
}

bool CEditLayers::AddAdjustmentLayer(std::shared_ptr<const CAdjustmentLayerSettings> settings)
{
    if (!settings)
        return AddEmptyLayer();
    CUndoRedoParamAddLayer record(
        Str(411, "Add %1 (%2)").arg(Str(412, "adjustment layer"), settings->GetDisplayName()));
    record.maskFromSelection = bool(m_picture.GetSelection());
    return AddLayer(record, [&] {
        const int index = m_document.InsertAdjustmentLayer(settings);
        if (const SelectionPtr selection = m_picture.GetSelection(); selection && index >= 0) {
            m_document.RemoveLayerMask(index);
            m_picture.RestoreSelection({});
            return m_document.SetLayerMask(index, selection->GetMask(), true) ? index : -1;
        }
        return index;
    });
}

bool CEditLayers::AddTextLayer(std::shared_ptr<const CTextLayerSettings> settings)
{
    return settings && AddLayer(CUndoRedoParamAddLayer(Str(45404, "Add text layer")), [&] {
        return m_document.InsertTextLayer(settings);
    });
}

bool CEditLayers::AddTextLayerAt(QPoint topLeft, const QString& text)
{
    const auto settings
        = std::make_shared<CTextLayerSettings>(text, 0.08F * float(m_document.GetCanvasSize().height()));
    settings->SetFont(QFontInfo(QFont(settings->GetFormatAt(0).fontFamily)).family(), // one that is there
        {0, int(text.size())});
    settings->SetTransform(settings->GetTransform() * QTransform::fromTranslate(topLeft.x(), topLeft.y()));
    return AddTextLayer(settings);
}

bool CEditLayers::InsertImagesAsLayers(std::vector<NewLayerImage> pictures)
{
    if (pictures.empty() || m_document.GetLayerCount() == 0)
        return false;
    // Each is let go as soon as it is a layer.
    const auto left = std::make_shared<std::vector<NewLayerImage>>(std::move(pictures));
    const auto insert = [left](const DocumentPtr& copy, Job& job) {
        for (int done = 0; NewLayerImage & picture : *left) {
            if (copy->InsertLayer(std::exchange(picture.image, {}), 0, {.cameraSettings = picture.cameraSettings}) < 0
                || !copy->BakeLayerTransforms() || !job.GetProgress()(++done, int(left->size())))
                return false;
            copy->SetLayerName(0, picture.name);
        }
        copy->SelectTopLayer();
        return true;
    };
    return m_work.Run(
        IUndoRedoParams(Str(29541, "Add pictures as layers")), OnCopy(insert, m_document.GetArchiveFolder()));
}

bool CEditLayers::InsertImageLayer(const NewLayerImage& picture, int index)
{
    if (!picture.image || index > m_document.GetLayerCount() || !m_history.PrepareStep())
        return false;
    CUndoRedoParamAddLayer record(
        picture.name.isEmpty() ? Str(28200, "Add layer") : Str(29541, "Add pictures as layers"));
    record.picture = picture.image;
    if (const SelectionPtr selection = m_picture.GetSelection(); selection && picture.intoSelection) {
        const QSize size = picture.image->GetSize();
        record.corner = size == m_document.GetCanvasSize() // what was copied here comes back to its place
            ? QPoint()
            : selection->GetBounds().center() - QRect({}, size).center();
    }
    return AddLayer(record, [&] {
        const int inserted = m_document.InsertLayer(picture.image, index, {.cameraSettings = picture.cameraSettings});
        m_document.SetLayerName(inserted, picture.name);
        if (record.corner) {
            m_document.SetLayerTransform(inserted, QTransform::fromTranslate(record.corner->x(), record.corner->y()));
            m_picture.RestoreSelection({});
        }
        return m_document.BakeLayerTransforms() ? inserted : -1;
    });
}

bool CEditLayers::DuplicateLayer(int index)
{
    const std::optional<CEMLayer> source = m_document.GetLayer(index);
    return source && m_history.Record(CUndoRedoParamDuplicateLayer(Str(28202, "Duplicate layer"), index), [&] {
        if (!m_document.SelectLayerByIndex(m_document.DuplicateLayer(index)))
            return false;
        DeleteIfEmptyText(source->GetId());
        return true;
    });
}

bool CEditLayers::DeleteLayers(std::vector<int> indices)
{
    std::erase_if(indices, [&](int index) { return index < 0 || index >= m_document.GetLayerCount(); });
    std::ranges::sort(indices, std::greater());
    indices.erase(std::unique(indices.begin(), indices.end()), indices.end());
    if (indices.empty() || m_document.AreUnlistedLayersAdjustmentOrText(indices))
        return false;
    if (const auto layer = m_document.GetLayer(indices[0]); IsEmptyText(layer) && layer->GetId() == m_lastText.first) {
        // Without the step that emptied it, a single undo will do.
        if (m_history.GetStateId() == m_emptiedState && m_history.Step(-1))
            m_history.ClearRedo();
        SetTextSettings(indices[0], *std::exchange(m_lastText, {}).second);
    }

    CUndoRedoParamDeleteLayer record(
        indices.size() > 1 ? Str(45361, "Delete layers") : Str(28201, "Delete layer"), indices.back());
    record.indices = indices;
    return m_history.Record(record, [&] {
        for (const int index : indices)
            m_document.DeleteLayer(index);
        return true;
    });
}

bool CEditLayers::DeleteSelectedLayers()
{
    return DeleteLayers(m_document.GetSelectedLayerIndices());
}

bool CEditLayers::MoveLayer(int from, int to)
{
    CUndoRedoParamLayerOrder record(Str(138003, "Change the order of layers"), to);
    record.source = from;
    record.destination = to;
    return from != to && m_document.GetLayer(from) && ChangeLayer(record, [&] { m_document.MoveLayer(from, to); });
}

bool CEditLayers::MergeDown(int index)
{
    const std::optional<CEMLayer> lower = m_document.GetLayer(index - 1);
    if (!lower || !lower->IsImageLayer() || !m_document.GetLayer(index))
        return false;
    const auto merge = [index](const DocumentPtr& copy, Job& job) {
        CEMLayerRenderer renderer(copy);
        const std::optional<LayerContent> whole = renderer.MergeAroundCanvas(index, index - 1);
        const CDIBPtr merged = renderer.MergeLayerDown(index, index - 1, job.GetProgress());
        if (!merged || copy->MergeLayerDown(index, merged) != index - 1)
            return false;
        if (whole)
            copy->ChangeLayer(index - 1, [&](CEMLayer& layer) {
                const auto archive = std::make_shared<const CEMLayerArchive>(copy->GetArchiveFolder(), *whole);
                layer.SetArchive(
                    std::make_shared<const CEMLayerArchive>(archive, EditTarget::Image, ChangedSince::Parts));
            });
        return true;
    };
    return m_work.Run(
        CUndoRedoParamMergeLayer(Str(28203, "Merge layers"), index), OnCopy(merge, m_document.GetArchiveFolder()));
}

bool CEditLayers::FlattenImage()
{
    if (m_document.GetLayerCount() == 0)
        return false;
    return m_work.Run(CUndoRedoParamFlattenImage(Str(28205, "Flatten picture")), [](EditState& state, Job& job) {
        DocumentState& document = state.document;
        const CDIBPtr flat = FlattenDocument(document, {}, job.GetProgress());
        if (!flat)
            return false;
        CEMLayer layer(flat);
        layer.Properties().name = document.layers.front().GetDisplayName();
        layer.Properties().cameraSettings = document.cameraSettings;
        layer.SetSelected(true);
        document.layers = {layer};
        document.editTarget = EditTarget::Image;
        return true;
    });
}

bool CEditLayers::RasterizeTextLayers(std::optional<bool> withEffects)
{
    CUndoRedoParamRasterizeLayer record(Str(45382, "Turn into pixel layer"), m_document.GetSelectedLayerIndex());
    record.indices = m_document.GetSelectedLayerIndices();
    std::erase_if(record.indices, [&](int index) { return !m_document.IsTextLayerAt(index); });
    if (record.indices.empty())
        return false;
    const bool hasEffects = std::ranges::any_of(
        record.indices, [&](int index) { return m_document.GetLayerEffects(index).HasActiveEffect(); });
    record.withEffects = hasEffects && (withEffects ? *withEffects : m_messages.AskKeepLayerEffects());
    return m_work.Run(record, OnCopy([record](const DocumentPtr& copy, Job& job) {
        return std::ranges::all_of(record.indices, [&](int index) {
            const CDIBPtr pixels = CEMLayerRenderer(copy).RasterizeTextLayer(index, record.withEffects);
            if (pixels)
                copy->RasterizeTextLayer(index, pixels, record.withEffects);
            return pixels && !job.IsStopped();
        });
    }));
}

bool CEditLayers::SplitFrequencies(int index, float radius, bool selectsLowPass, CDocumentWork::Ended ended)
{
    if (const std::optional<CEMLayer> layer = m_document.GetLayer(index); !layer || !layer->IsImageLayer())
        return false;
    CUndoRedoParamFreqSplit record(Str(45117, "Separate frequencies"), index);
    record.radius = radius;
    const auto split = [=](const DocumentPtr& copy, Job&) {
        return copy->SplitFrequencies(index, radius) && copy->SelectLayerByIndex(selectsLowPass ? index : index + 1);
    };
    const QString folder = m_document.HasLayerArchive(index) ? m_document.GetArchiveFolder() : QString();
    return m_work.Run(record, OnCopy(split, folder), std::move(ended));
}

bool CEditLayers::CombineLayers(const LayerCombination& how)
{
    const std::vector<CEMLayer> layers = m_document.GetState().layers;
    const auto takesPart = [&](const CEMLayer& layer) {
        return (how.takesAllLayers || layer.IsSelected()) && layer.IsImageLayer() && layer.GetProperties().visible;
    };
    if ((!how.align && !how.blend) || std::ranges::count_if(layers, takesPart) < 2)
        return false;
    CUndoRedoParamCombineLayers record(
        how.blend ? Str(32603, "Blend layers") : Str(32599, "Align layers"), m_document.GetSelectedLayerIndex());
    if (!how.takesAllLayers && m_document.GetSelectedLayerCount() < int(layers.size()))
        record.indices = m_document.GetSelectedLayerIndices();
    record.aligns = bool(how.align);
    record.blending = how.blending;
    record.blended = int(layers.size());
    for (size_t index = 0; index < layers.size(); ++index)
        if (!how.keepsSources && takesPart(layers[index]))
            record.dropped.push_back(int(index));
    return m_work.Run(record, OnCopy([how, added = record.style](const DocumentPtr& copy, Job& job) {
        return Combine(*copy, how, *added, job);
    }));
}

bool CEditLayers::ChangeLayer(const IUndoRedoParams& record, const std::function<void()>& change)
{
    return m_document.GetLayer(record.layer) && m_history.Record(record, [&] {
        change();
        return true;
    });
}

bool CEditLayers::RenameLayer(int index, const QString& name)
{
    return !name.isEmpty() && ChangeLayer(CUndoRedoParamLayerName(Str(28037, "Rename layer"), index, name), [&] {
        m_document.SetLayerName(index, name);
        m_document.SetTextLayerOwnName(index, true);
    });
}

bool CEditLayers::SetLayerOpacity(int index, int percent)
{
    percent = std::clamp(percent, 0, 100);
    return percent != m_document.GetLayerOpacity(index)
        && ChangeLayer(CUndoRedoParamLayerOpacity(Str(26906, "Opacity"), index, percent),
            [&] { m_document.SetLayerOpacity(index, percent); });
}

bool CEditLayers::SetLayerBlendMode(int index, BlendMode mode)
{
    return ChangeLayer(CUndoRedoParamLayerBlendMode(Str(26248, "Blend mode"), index, mode),
        [&] { m_document.SetLayerBlendMode(index, mode); });
}

bool CEditLayers::SetLayerVisibility(int index, bool visible)
{
    return ChangeLayer(
        CUndoRedoParamLayerVisibility(visible ? Str(28210, "Show layer") : Str(28211, "Hide layer"), index, visible),
        [&] { m_document.SetLayerVisibility(index, visible); });
}

bool CEditLayers::SetAllLayersVisibility(bool visible)
{
    return m_history.Record(CUndoRedoParamAllLayerVisibility(
                                visible ? Str(45409, "Show all layers") : Str(45408, "Hide all layers"), -1, visible),
        [&] {
            m_document.SetAllLayersVisible(visible);
            return true;
        });
}

bool CEditLayers::SetLayerClipping(int index, bool clipped)
{
    return ChangeLayer(CUndoRedoParamLayerClipping(
                           clipped ? Str(28212, "Clip layer to the layer below") : Str(28213, "Release clipped layer"),
                           index, clipped),
        [&] { m_document.SetLayerClipped(index, clipped); });
}

bool CEditLayers::SetLayerEffect(int index, const CLayerEffect& effect)
{
    constexpr int names[]
        = {TextId(41066, "Change inner glow"), TextId(41067, "Change inner shadow"), TextId(41064, "Change bevel"),
            TextId(41069, "Change outline"), TextId(41065, "Change blur"), TextId(41068, "Change drop shadow")};
    CUndoRedoParamLayerEffect record(Str(names[effect.index()]), index, effect);
    record.canvasSize = m_document.GetCanvasSize();
    return ChangeLayer(record, [&] { m_document.SetLayerEffect(index, effect); });
}

bool CEditLayers::SetLayerEffectActive(int index, LayerEffectType effect, bool active)
{
    const int firstName = active ? TextId(41070, "Switch on inner glow")
                                 : TextId(41076, "Switch off inner glow"); // those of the other effects follow
    CUndoRedoParamLayerEffectActive record(Str(firstName + int(effect)), index);
    record.effect = effect;
    record.isActive = active;
    CLayerEffectStack effects = m_document.GetLayerEffects(index);
    effects.SetActive(effect, active);
    return ChangeLayer(record, [&] { m_document.SetLayerEffects(index, effects); });
}

bool CEditLayers::SetLayerEffects(int index, const CLayerEffectStack& effects)
{
    const bool isReset = effects == CLayerEffectStack();
    CUndoRedoParamLayerEffectStack record(
        isReset ? Str(26380, "Clear layer effects") : Str(26374, "Paste layer effects"), index);
    record.effects = effects;
    record.canvasSize = m_document.GetCanvasSize();
    record.isReset = isReset;
    return ChangeLayer(record, [&] { m_document.SetLayerEffects(index, effects); });
}

bool CEditLayers::ClearLayerEffects(int index)
{
    return m_document.GetLayerEffects(index) != CLayerEffectStack() && SetLayerEffects(index, {});
}

bool CEditLayers::SetAdjustmentSettings(int index, const CAdjustmentLayerSettings& settings)
{
    const auto present = m_document.GetAdjustmentLayerSettings(index);
    if (!present || present->IsEqual(settings))
        return false;
    const CUndoRedoParamEditAdjustmentLayer record(
        Str(25576, "Edit %1 (%2)").arg(Str(25577, "adjustment layer"), settings.GetDisplayName()), index,
        settings.Clone());
    return ChangeLayer(record, [&] { m_document.SetAdjustmentLayerSettings(index, record.value); });
}

bool CEditLayers::SetTextSettings(int index, const CTextLayerSettings& settings, bool standsAlone)
{
    const auto present = m_document.GetTextLayerSettings(index);
    if (!present)
        return false;
    const auto text = settings.Clone();
    text->SetRenamed(present->IsRenamed()); // the tool's own object doesn't hear of that
    if (present->IsEqual(*text))
        return false;
    const uint64_t id = m_document.GetLayer(index)->GetId();
    const bool wasErasing = std::exchange(m_isErasing, text->GetText().size() < present->GetText().size());
    if (m_isErasing && !(wasErasing && m_lastText.first == id))
        m_lastText = {id, present};
    CUndoRedoParamEditTextLayer record(Str(45381, "Edit text"), index, text);
    record.canvasSize = m_document.GetCanvasSize();
    record.standsAlone = standsAlone;
    const bool isChanged = ChangeLayer(record, [&] { m_document.SetTextLayerSettings(index, record.value); });
    m_emptiedState = text->GetText().isEmpty() ? m_history.GetStateId() : 0;
    return isChanged;
}

} // namespace orv
