// The document's way to one layer: its properties, pixels, mask and transform.
#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/Private/DocumentChange.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Convert.h"

namespace orv {

std::optional<CEMLayer> CEMMultiLayerManager::GetLayer(int index) const
{
    return Ask(index, std::optional<CEMLayer>(), std::identity());
}

bool CEMMultiLayerManager::ChangeLayer(int index, const std::function<void(CEMLayer&)>& change)
{
    const CChange open(this);
    CEMLayer* layer = m_state.Find(index);
    if (layer)
        change(*layer);
    return layer;
}

QString CEMMultiLayerManager::GetLayerDisplayName(int index) const
{
    return Ask(index, QString(), &CEMLayer::GetDisplayName);
}

void CEMMultiLayerManager::SetLayerName(int index, const QString& name)
{
    if (!name.isEmpty())
        ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().name = name; });
}

bool CEMMultiLayerManager::HasTextLayerOwnName(int index) const
{
    const auto text = GetTextLayerSettings(index);
    return text && text->IsRenamed();
}

void CEMMultiLayerManager::SetTextLayerOwnName(int index, bool hasOwnName)
{
    ChangeLayer(index, [&](CEMLayer& layer) {
        if (!layer.IsTextLayer() || layer.GetProperties().text->IsRenamed() == hasOwnName)
            return;
        const auto text = layer.GetProperties().text->Clone();
        text->SetRenamed(hasOwnName);
        layer.SetTextLayerSettings(text);
    });
}

LayerProperties CEMMultiLayerManager::GetLayerProperties(int index) const
{
    return Ask(index, LayerProperties(), &CEMLayer::GetProperties);
}

bool CEMMultiLayerManager::IsLayerVisible(int index) const
{
    return Ask(index, false, [](const CEMLayer& layer) { return layer.GetProperties().visible; });
}

bool CEMMultiLayerManager::IsLayerMaskEnabled(int index) const
{
    return Ask(index, false, &CEMLayer::IsMaskEnabled);
}

std::shared_ptr<const CTextLayerSettings> CEMMultiLayerManager::GetTextLayerSettings(int index) const
{
    return GetLayerProperties(index).text;
}

std::shared_ptr<const CAdjustmentLayerSettings> CEMMultiLayerManager::GetAdjustmentLayerSettings(int index) const
{
    return GetLayerProperties(index).adjustment;
}

void CEMMultiLayerManager::SetLayerOpacity(int index, int percent)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().opacity = std::clamp(percent, 0, 100); });
}

void CEMMultiLayerManager::SetLayerBlendMode(int index, BlendMode mode)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().blendMode = mode; });
}

void CEMMultiLayerManager::SetLayerVisibility(int index, bool visible)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().visible = visible; });
}

void CEMMultiLayerManager::SetLayerClipped(int index, bool clipped)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().clipped = clipped; });
}

void CEMMultiLayerManager::SetLayerMaskFeathering(int index, int pixels)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().maskFeathering = std::max(pixels, 0); });
}

void CEMMultiLayerManager::SetLayerMaskEnabled(int index, bool enabled)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().maskEnabled = enabled || !layer.HasMask(); });
}

void CEMMultiLayerManager::SetLayerMaskShown(int index, bool shown)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().maskShown = shown && layer.HasMask(); });
}

void CEMMultiLayerManager::SetLayerEffect(int index, const CLayerEffect& effect)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().effects.SetEffect(effect); });
}

void CEMMultiLayerManager::SetLayerEffects(int index, const CLayerEffectStack& effects)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().effects = effects; });
}

void CEMMultiLayerManager::SetLayerCameraSettings(int index, const std::optional<CameraSettings>& settings)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.Properties().cameraSettings = settings; });
}

void CEMMultiLayerManager::SetTextLayerSettings(int index, std::shared_ptr<const CTextLayerSettings> settings)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.SetTextLayerSettings(std::move(settings)); });
}

void CEMMultiLayerManager::SetAdjustmentLayerSettings(
    int index, std::shared_ptr<const CAdjustmentLayerSettings> settings)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.SetAdjustmentLayerSettings(std::move(settings)); });
}

std::vector<bool> CEMMultiLayerManager::GetLayerVisibilities() const
{
    const std::lock_guard guard(m_lock);
    std::vector<bool> visible;
    for (const CEMLayer& layer : m_state.layers)
        visible.push_back(layer.GetProperties().visible);
    return visible;
}

void CEMMultiLayerManager::SetLayerVisibilities(const std::vector<bool>& visible)
{
    const CChange change(this);
    for (size_t index = 0; index < visible.size(); ++index)
        SetLayerVisibility(int(index), visible[index]);
}

void CEMMultiLayerManager::SetAllLayersVisible(bool visible)
{
    const CChange change(this);
    SetLayerVisibilities(std::vector(m_state.layers.size(), visible));
}

int CEMMultiLayerManager::GetVisibleLayerCount() const
{
    const std::vector<bool> visible = GetLayerVisibilities();
    return int(std::count(visible.begin(), visible.end(), true));
}

bool CEMMultiLayerManager::IsAnyOtherLayerVisible(int index) const
{
    const std::lock_guard guard(m_lock);
    return GetVisibleLayerCount() > int(IsLayerVisible(index));
}

CDIBAndCachedVersions CEMMultiLayerManager::GetLayerPixels(int index, EditTarget target) const
{
    return Ask(index, CDIBAndCachedVersions(), [&](const CEMLayer& layer) { return layer.GetPixels(target); });
}

CDIBAndCachedVersions CEMMultiLayerManager::GetSelectedLayerPixels() const
{
    const std::lock_guard guard(m_lock);
    const int index = GetSelectedLayerIndex();
    // An adjustment has nothing but its mask, however it came to be selected.
    const bool isMask = HasLayerMask(index) && (IsAdjustmentLayerAt(index) || m_state.editTarget == EditTarget::Mask);
    return GetLayerPixels(index, isMask ? EditTarget::Mask : EditTarget::Image);
}

void CEMMultiLayerManager::SetLayerImage(const CDIBPtr& image, int index, EditTarget target, bool updateCanvas)
{
    ChangeLayer(index, [&](CEMLayer& layer) {
        if (target == EditTarget::Mask)
            layer.SetMask(!image || image->GetPixelFormat() == FormatGray8 || image->GetPixelFormat() == FormatGray16
                    ? image
                    : IP_ConvertPixelFormat(image, MaskFormatOf(layer)));
        else {
            const CDIBPtr pixels = InDocumentColours(image), before = layer.GetImage();
            const bool leavesRest = !updateCanvas && layer.HasArchive() && pixels && before->IsSameSize(pixels)
                && before->GetPixelFormat() == pixels->GetPixelFormat();
            if (!leavesRest || !layer.WritePatch(target, pixels, {}))
                layer.SetImage(pixels);
        }
        if (updateCanvas)
            RecomputeCanvasSize();
        layer.SetOversized(!layer.GetSize().isEmpty() && layer.GetSize() != GetCanvasSize());
    });
}

void CEMMultiLayerManager::SetSelectedLayerImage(const CDIBPtr& image)
{
    const CChange change(this);
    if (m_state.layers.empty())
        SelectLayerByIndex(InsertLayer(image));
    else
        SetLayerImage(image, GetSelectedLayerIndex(), m_state.editTarget);
}

bool CEMMultiLayerManager::WriteLayerPatch(int index, EditTarget target, const CDIBPtr& patch, QPoint at)
{
    bool isWritten = false;
    ChangeLayer(index, [&](CEMLayer& layer) { isWritten = layer.WritePatch(target, InDocumentColours(patch), at); });
    return isWritten;
}

PixelFormat CEMMultiLayerManager::MaskFormatOf(const CEMLayer& layer) const
{
    return (layer.IsImageLayer() ? layer.Is16BitPerChannel() : HasLayerWith16BitChannels()) ? FormatGray16
                                                                                            : FormatGray8;
}

bool CEMMultiLayerManager::AddLayerMask(int index, bool reveal, bool editMask)
{
    const CChange change(this);
    const CEMLayer* layer = m_state.Find(index);
    const Blank kind = reveal ? Blank::White : Blank::Clear;
    return layer && SetLayerMask(index, GetBlankPixels(layer->GetSize(), MaskFormatOf(*layer), kind), editMask);
}

bool CEMMultiLayerManager::SetLayerMask(int index, const CDIBPtr& mask, bool editMask)
{
    const CChange change(this);
    CEMLayer* layer = m_state.Find(index);
    const CDIBPtr converted
        = layer && mask && !layer->HasMask() ? IP_ConvertPixelFormat(mask, MaskFormatOf(*layer)) : CDIBPtr();
    if (!converted)
        return false;
    layer->SetMask(converted);
    return !editMask || SelectLayerByIndex(index, EditTarget::Mask);
}

void CEMMultiLayerManager::RemoveLayerMask(int index)
{
    ChangeLayer(index, [&](CEMLayer& layer) {
        if (!layer.HasMask())
            return;
        layer.SetMask({});
        if (index == GetSelectedLayerIndex() && m_state.editTarget == EditTarget::Mask)
            SelectLayerByIndex(index);
    });
}

void CEMMultiLayerManager::SetLayerProcessedImage(
    const CDIBPtr& image, int index, EditTarget target, const QRect& covers)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.SetPreview(target, image, covers); });
}

void CEMMultiLayerManager::SetLayerProcessedOverview(const CDIBPtr& image, int index, EditTarget target)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.SetWholePreview(target, image); });
}

CDIBPtr CEMMultiLayerManager::GetLayerProcessedImage(int index, EditTarget target) const
{
    return Ask(index, CDIBPtr(), [&](const CEMLayer& layer) { return layer.GetPreview(target).pixels.GetVersion(); });
}

void CEMMultiLayerManager::ApplyProcessedImages()
{
    const CChange change(this);
    for (int index = 0; index < GetLayerCount(); ++index)
        for (const EditTarget target : {EditTarget::Image, EditTarget::Mask}) {
            const LayerPreview preview = m_state.Find(index)->GetPreview(target);
            if (!preview.pixels.IsEmpty() && preview.covers.isEmpty())
                SetLayerImage(preview.pixels.GetVersion(), index, target, false);
        }
}

void CEMMultiLayerManager::DiscardProcessedImages()
{
    const CChange change(this);
    for (CEMLayer& layer : m_state.layers)
        for (const EditTarget target : {EditTarget::Image, EditTarget::Mask})
            layer.SetPreview(target, {});
}

QTransform CEMMultiLayerManager::GetLayerTransform(int index) const
{
    return Ask(index, QTransform(), &CEMLayer::GetTransform);
}

void CEMMultiLayerManager::SetLayerTransform(int index, const QTransform& transform)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.SetTransform(transform); });
}

void CEMMultiLayerManager::ResetAllLayerTransforms()
{
    const CChange change(this);
    for (CEMLayer& layer : m_state.layers) {
        layer.SetTransform({});
        layer.SetAttachedLayerTransform({});
    }
}

bool CEMMultiLayerManager::IsLayerOversized(int index) const
{
    return Ask(index, false, &CEMLayer::IsOversized);
}

bool CEMMultiLayerManager::IsLayerTransformed(int index, bool ignoreOversize) const
{
    return Ask(index, false, [&](const CEMLayer& layer) {
        const auto moves
            = [](const QTransform& transform) { return !transform.isIdentity() && transform.isInvertible(); };
        return moves(layer.GetTransform()) || moves(layer.GetAttachedLayerTransform())
            || (layer.IsOversized() && !ignoreOversize)
            || (layer.IsTextLayer() && layer.GetProperties().text->IsHistoryFrozen());
    });
}

bool CEMMultiLayerManager::IsAnyLayerTransformed(bool ignoreOversize) const
{
    const std::lock_guard guard(m_lock);
    for (int index = 0; index < GetLayerCount(); ++index)
        if (IsLayerTransformed(index, ignoreOversize))
            return true;
    return false;
}

bool CEMMultiLayerManager::BakeLayerTransforms()
{
    const CChange change(this);
    std::vector<CEMLayer> baked = m_state.layers;
    for (CEMLayer& layer : baked) {
        const bool needsArchive = layer.IsOversized() || !layer.GetTransform().isIdentity();
        if (!layer.BakeTransform(GetCanvasSize(), needsArchive ? GetArchiveFolder() : QString()))
            return false;
    }
    m_state.layers = std::move(baked);
    return true;
}

bool CEMMultiLayerManager::CropOversizedLayersToCanvas()
{
    const CChange change(this);
    const QRect canvas({}, GetCanvasSize());
    std::vector<CEMLayer> cut = m_state.layers;
    for (CEMLayer& layer : cut) {
        if (!layer.IsOversized())
            continue;
        const CDIBPtr image = CopyPart(layer.GetImage(), canvas), mask = CopyPart(layer.GetMask(), canvas);
        if (!image || bool(mask) != layer.HasMask())
            return false;
        layer.SetImage(image);
        layer.SetMask(mask);
        layer.SetOversized(false);
    }
    m_state.layers = std::move(cut);
    return true;
}

bool CEMMultiLayerManager::HasLayerArchive(int index) const
{
    return Ask(index, false, &CEMLayer::HasArchive);
}

bool CEMMultiLayerManager::RestoreLayerFromArchive(int index)
{
    bool isRestored = false;
    ChangeLayer(index, [&](CEMLayer& layer) { isRestored = layer.RestoreFromArchive(); });
    return isRestored;
}

bool CEMMultiLayerManager::DiscardRestoredArchives()
{
    const CChange change(this);
    bool wasAny = false;
    for (CEMLayer& layer : m_state.layers)
        wasAny |= layer.DiscardRestoredArchive();
    return wasAny;
}

void CEMMultiLayerManager::AddSubLayerToSelectedLayer(const CDIBPtr& image, const CDIBPtr& mask)
{
    const auto floating = std::make_shared<CEMLayer>(image);
    floating->SetMask(mask);
    const CChange change(this);
    ChangeLayer(GetSelectedLayerIndex(), [&](CEMLayer& layer) { layer.SetAttachedLayer(floating); });
}

bool CEMMultiLayerManager::HasSubLayer(int index) const
{
    return Ask(index, false, &CEMLayer::HasAttachedLayer);
}

CDIBPtr CEMMultiLayerManager::GetSubLayerImage(int index, EditTarget target) const
{
    const auto floating = Ask(index, std::shared_ptr<const CEMLayer>(), &CEMLayer::GetAttachedLayer);
    return floating ? floating->GetPixels(target).GetVersion() : CDIBPtr();
}

QTransform CEMMultiLayerManager::GetSubLayerTransform(int index) const
{
    return Ask(index, QTransform(), &CEMLayer::GetAttachedLayerTransform);
}

void CEMMultiLayerManager::SetSubLayerTransform(int index, const QTransform& transform)
{
    ChangeLayer(index, [&](CEMLayer& layer) { layer.SetAttachedLayerTransform(transform); });
}

bool CEMMultiLayerManager::RemoveSubLayer(int index)
{
    const CChange change(this);
    return HasSubLayer(index) && ChangeLayer(index, [](CEMLayer& layer) { layer.SetAttachedLayer({}); });
}

} // namespace orv
