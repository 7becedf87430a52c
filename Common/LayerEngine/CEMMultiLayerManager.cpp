// The document as a whole, its stack, which layers are selected, and their names.
#include "Common/LayerEngine/CEMMultiLayerManager.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/Private/DocumentChange.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Colour/CSubtractExplicit.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QTemporaryDir>

#include <cmath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

template<typename Test>
std::vector<int> IndicesOf(const DocumentState& state, const Test& test)
{
    std::vector<int> indices;
    for (int index = 0; index < state.GetLayerCount(); ++index)
        if (std::invoke(test, *state.Find(index)))
            indices.push_back(index);
    return indices;
}

// Into the soft shapes and the detail, which give the picture back under Linear Light.
std::optional<std::pair<LayerContent, LayerContent>> SplitContent(const LayerContent& content, float radius)
{
    CGaussianBlurParams blur;
    blur.m_radius = radius;
    CSubtractExplicitParams subtract;
    subtract.m_pSubtracted = CGaussianBlur().Apply(content.image.GetVersion(), blur);
    std::pair parts(content, content);
    parts.first.image.SetImage(subtract.m_pSubtracted);
    parts.second.image.SetImage(
        CSubtractExplicit().Apply(IP_ConvertToAlphaFormat(content.image.GetVersion()), subtract));
    return parts.second.image.IsEmpty() ? std::nullopt : std::optional(parts);
}

} // namespace

CEMMultiLayerManager::CEMMultiLayerManager(const QString& workFolder)
    : m_workFolder(workFolder)
{
}

CEMMultiLayerManager::~CEMMultiLayerManager()
{
    m_state = {};
    ReleaseUnusedBlankPixels();
    if (!m_archiveFolder.isEmpty())
        QDir().rmdir(m_archiveFolder); // stays while somebody keeps a layer with an archive
}

QString CEMMultiLayerManager::GetArchiveFolder()
{
    const std::lock_guard guard(m_lock);
    if (m_archiveFolder.isEmpty() && !m_workFolder.isEmpty() && QDir(m_workFolder).mkpath(u"LayerArchive"_s)) {
        QTemporaryDir folder(QDir(m_workFolder).filePath(u"LayerArchive/ORVXXXXXX"_s));
        folder.setAutoRemove(false);
        m_archiveFolder = folder.path();
    }
    return m_archiveFolder;
}

DocumentState CEMMultiLayerManager::GetState() const
{
    const std::lock_guard guard(m_lock);
    return m_state;
}

void CEMMultiLayerManager::SetState(DocumentState state)
{
    const CChange change(this);
    std::swap(m_state, state);
}

void CEMMultiLayerManager::Reset()
{
    const CChange change(this);
    m_state = {.canvasFromFirstLayer = m_state.canvasFromFirstLayer};
    m_auxiliaryImage = {};
    m_visibleBeforeSolo.clear();
    m_temporaryLayer = {};
    ReleaseUnusedBlankPixels();
}

std::shared_ptr<CEMMultiLayerManager> CEMMultiLayerManager::CreateScaledCopy(QSize most) const
{
    auto copy = std::make_shared<CEMMultiLayerManager>(m_workFolder);
    const std::lock_guard guard(m_lock);
    const QSize canvas = m_state.GetCanvasSize();
    if (canvas.isEmpty())
        return copy;
    const QSize size = canvas.scaled(most, Qt::KeepAspectRatio).expandedTo({1, 1});
    copy->m_state = {.canvasSize = size, .pixelFormat = m_state.pixelFormat, .editTarget = m_state.editTarget};
    for (const CEMLayer& layer : m_state.layers)
        copy->m_state.layers.push_back(
            layer.CreateScaledCopy(double(size.width()) / canvas.width(), double(size.height()) / canvas.height()));
    copy->m_auxiliaryImage = CDIBAndCachedVersions(m_auxiliaryImage).GetScaled(size);
    copy->m_temporaryLayer = m_temporaryLayer;
    return copy;
}

QSize CEMMultiLayerManager::GetCanvasSize() const
{
    const std::lock_guard guard(m_lock);
    return m_state.GetCanvasSize();
}

QSize CEMMultiLayerManager::ComputeCanvasSize() const
{
    const std::lock_guard guard(m_lock);
    return m_state.ComputeCanvasSize();
}

void CEMMultiLayerManager::SetCanvasSize(QSize size)
{
    const CChange change(this);
    m_state.canvasSize = size;
}

void CEMMultiLayerManager::RecomputeCanvasSize()
{
    const CChange change(this);
    if (!m_state.layers.empty())
        m_state.canvasSize = m_state.ComputeCanvasSize();
}

void CEMMultiLayerManager::SetCanvasFromFirstLayer(bool fromFirst)
{
    const CChange change(this);
    m_state.canvasFromFirstLayer = fromFirst;
}

PixelFormat CEMMultiLayerManager::GetPixelFormat() const
{
    const std::lock_guard guard(m_lock);
    return m_state.pixelFormat;
}

void CEMMultiLayerManager::SetPixelFormat(PixelFormat format)
{
    const CChange change(this);
    m_state.pixelFormat = format;
}

bool CEMMultiLayerManager::IsGrayscaleDocument() const
{
    const PixelFormat format = GetPixelFormat();
    return format == FormatGray8 || format == FormatGray16;
}

bool CEMMultiLayerManager::HasLayerWith16BitChannels() const
{
    const std::lock_guard guard(m_lock);
    return m_state.HasLayerWith16BitChannels();
}

void CEMMultiLayerManager::SetCameraSettings(const std::optional<CameraSettings>& settings)
{
    const CChange change(this);
    m_state.cameraSettings = settings;
}

std::vector<Guideline> CEMMultiLayerManager::GetGuidelines() const
{
    const std::lock_guard guard(m_lock);
    return m_state.guidelines;
}

void CEMMultiLayerManager::SetGuidelines(std::vector<Guideline> guidelines)
{
    const CChange change(this);
    m_state.guidelines = std::move(guidelines);
}

CDIBPtr CEMMultiLayerManager::GetAuxiliaryImage() const
{
    const std::lock_guard guard(m_lock);
    return m_auxiliaryImage;
}

void CEMMultiLayerManager::SetAuxiliaryImage(const CDIBPtr& image)
{
    const CChange change(this);
    m_auxiliaryImage = image;
}

// At least as large as the canvas and as deep as the other layers, with an alpha channel for what is added.
CDIBPtr CEMMultiLayerManager::Conformed(const CDIBPtr& image) const
{
    if (m_state.layers.empty())
        return image;
    const QSize size = image->GetSize().expandedTo(m_state.GetCanvasSize());
    const PixelFormat format = m_state.HasLayerWith16BitChannels() ? FormatRGBA64 : FormatBGRA32;
    if (WhichBlank(image) == Blank::Clear && (image->HasAlpha() || image->GetBitCount() == 1))
        return GetBlankPixels(size, format, Blank::Clear);
    const CDIBPtr converted = IP_ConvertPixelFormat(image, format);
    return size == image->GetSize() ? converted : CopyPart(converted, {{}, size});
}

CDIBPtr CEMMultiLayerManager::InDocumentColours(const CDIBPtr& image) const
{
    if (!image || !image->HasAlpha() || !IsGrayscaleDocument() || WhichBlank(image))
        return image;
    CDIBPtr grey = CDIBFactory::GetInstance()->Clone(image); // others may hold the image
    return IP_ConvertToGrayInPlace(grey) ? grey : image;
}

int CEMMultiLayerManager::InsertLayer(CEMLayer layer, int index)
{
    const CChange change(this);
    if (index == -1)
        index = m_state.GetSelectedLayerIndex() + 1;
    if (index < 0 || index > m_state.GetLayerCount() || layer.GetSize().isEmpty())
        return -1;
    if (m_state.IndexOfLayer(layer.GetId()) >= 0)
        layer = layer.Duplicate();
    if (layer.GetName().isEmpty())
        layer.Properties().name = MakeUniqueLayerName({}, true);
    m_state.layers.insert(m_state.layers.begin() + index, std::move(layer));
    m_state.canvasSize = m_state.GetCanvasSize();
    return index;
}

int CEMMultiLayerManager::InsertLayer(const CDIBPtr& image, int index, const Insertion& how)
{
    if (!image)
        return -1;
    const CChange change(this);
    CEMLayer layer(InDocumentColours(how.keepAsIs ? image : Conformed(image)));
    layer.Properties().cameraSettings = how.cameraSettings;
    layer.SetOversized(!GetCanvasSize().isEmpty() && layer.GetSize() != GetCanvasSize());
    return InsertLayer(std::move(layer), index);
}

int CEMMultiLayerManager::InsertAdjustmentLayer(std::shared_ptr<const CAdjustmentLayerSettings> settings, int index)
{
    if (!settings)
        return -1;
    const CChange change(this);
    CEMLayer layer = CEMLayer::MakeAdjustmentLayer(GetCanvasSize(), settings);
    layer.Properties().name = MakeUniqueLayerName(settings->GetDisplayName(), false);
    layer.SetMask(GetBlankPixels(layer.GetSize(), MaskFormatOf(layer), Blank::White));
    return layer.HasMask() ? InsertLayer(std::move(layer), index) : -1;
}

int CEMMultiLayerManager::InsertTextLayer(std::shared_ptr<const CTextLayerSettings> settings, int index)
{
    const CChange change(this);
    return settings ? InsertLayer(CEMLayer::MakeTextLayer(GetCanvasSize(), std::move(settings)), index) : -1;
}

int CEMMultiLayerManager::AddEmptyLayer(int above)
{
    const CChange change(this);
    const QSize size = GetCanvasSize().isEmpty() ? QSize(100, 100) : GetCanvasSize();
    const PixelFormat format = HasLayerWith16BitChannels() ? FormatRGBA64 : FormatBGRA32;
    return InsertLayer(GetBlankPixels(size, format, Blank::Clear), above == -1 ? -1 : above + 1);
}

int CEMMultiLayerManager::DuplicateLayer(int index)
{
    const CChange change(this);
    if (!m_state.Find(index))
        return -1;
    CEMLayer copy = m_state.Find(index)->Duplicate();
    copy.Properties().name = MakeUniqueLayerName(copy.GetName(), true);
    return InsertLayer(std::move(copy), index + 1);
}

int CEMMultiLayerManager::DeleteLayer(int index)
{
    const CChange change(this);
    if (!m_state.Find(index))
        return -1;
    const int before = m_state.GetSelectedLayerIndex(), after = index <= before ? std::max(before - 1, 0) : before;
    m_state.layers.erase(m_state.layers.begin() + index);
    return SelectLayerByIndex(after) ? after : -1;
}

void CEMMultiLayerManager::DeleteAllLayers()
{
    const CChange change(this);
    m_state.layers.clear();
}

void CEMMultiLayerManager::MoveLayer(int from, int to)
{
    const CChange change(this);
    if (!m_state.Find(from) || !m_state.Find(to))
        return;
    CEMLayer layer = std::move(*m_state.Find(from));
    m_state.layers.erase(m_state.layers.begin() + from);
    m_state.layers.insert(m_state.layers.begin() + to, std::move(layer));
}

int CEMMultiLayerManager::MergeLayerDown(int index, const CDIBPtr& merged, const CDIBPtr& mergedMask)
{
    const CChange change(this);
    CEMLayer *upper = m_state.Find(index), *lower = m_state.Find(index - 1);
    if (!upper || !lower || !merged)
        return index;
    LayerProperties& properties = lower->Properties();
    properties.text.reset();
    properties.adjustment.reset();
    properties.visible |= upper->GetProperties().visible;
    if (index == 1)
        properties.cameraSettings = m_state.cameraSettings;
    else if (!upper->IsAdjustmentLayer() && properties.cameraSettings != upper->GetProperties().cameraSettings)
        properties.cameraSettings.reset();
    lower->SetImage(merged);
    lower->SetMask(mergedMask);
    lower->SetTransform({});
    lower->SetOversized(merged->GetSize() != GetCanvasSize());
    lower->SetAttachedLayer({});

    const bool wasSelected = m_state.GetSelectedLayerIndex() == index;
    m_state.layers.erase(m_state.layers.begin() + index);
    if (wasSelected)
        SelectLayerByIndex(index - 1);
    return index - 1;
}

void CEMMultiLayerManager::RasterizeTextLayer(int index, const CDIBPtr& image, bool dropEffects)
{
    const CChange change(this);
    CEMLayer* layer = m_state.Find(index);
    const CDIBPtr pixels = image ? InDocumentColours(Conformed(image)) : CDIBPtr();
    if (!layer || !layer->IsTextLayer() || !pixels)
        return;
    if (const QString name = layer->GetDisplayName(); !name.isEmpty())
        layer->Properties().name = name;
    layer->Properties().text.reset();
    if (dropEffects)
        layer->Properties().effects = {};
    layer->SetImage(pixels);
    if (index == m_state.GetSelectedLayerIndex())
        SelectLayerByIndex(index);
}

bool CEMMultiLayerManager::SplitFrequencies(int index, float radius)
{
    std::optional<CEMLayer> low = GetLayer(index);
    const auto parts = low && low->IsImageLayer() ? SplitContent(low->GetContent(), radius) : std::nullopt;
    if (!parts)
        return false;
    const auto archived = low->GetArchivedContent();
    // Its pixels are larger or smaller than those of the canvas.
    const double scale = archived ? std::sqrt(std::abs(archived->transform.determinant())) : 1;
    const auto archivedParts = archived ? SplitContent(*archived, float(radius / scale)) : std::nullopt;

    CEMLayer high = low->Duplicate();
    low->Properties().name += u" (LF)"_s;
    high.Properties().name += u" (HF)"_s;
    high.Properties().blendMode = BlendMode::LinearLight;
    high.Properties().effects = {};
    low->SetImage(parts->first.image.GetVersion());
    high.SetImage(parts->second.image.GetVersion());
    if (archivedParts) {
        low->SetArchive(std::make_shared<CEMLayerArchive>(GetArchiveFolder(), archivedParts->first));
        high.SetArchive(std::make_shared<CEMLayerArchive>(GetArchiveFolder(), archivedParts->second));
    }

    const CChange change(this);
    index = m_state.IndexOfLayer(low->GetId());
    return ChangeLayer(index, [&](CEMLayer& layer) { layer = *low; }) && InsertLayer(high, index + 1) >= 0;
}

int CEMMultiLayerManager::AddTemporaryTopLayer(const CDIBPtr& image, bool select)
{
    const CChange change(this);
    const int index = InsertLayer(image, GetLayerCount());
    if (index < 0)
        return -1;
    m_temporaryLayer = {
        m_state.Find(index)->GetId(), Ask(GetSelectedLayerIndex(), uint64_t(0), &CEMLayer::GetId), m_state.editTarget};
    if (select)
        SelectLayerByIndex(index);
    return index;
}

void CEMMultiLayerManager::RemoveTemporaryTopLayer()
{
    const CChange change(this);
    const auto temporary = std::exchange(m_temporaryLayer, {});
    DeleteLayer(IndexOfLayer(temporary.id));
    SelectLayerByIndex(IndexOfLayer(temporary.selectedBefore), temporary.targetBefore);
}

void CEMMultiLayerManager::BeginSoloVisibility()
{
    const CChange change(this);
    EndSoloVisibility();
    const CEMLayer* selected = m_state.Find(GetSelectedLayerIndex());
    for (CEMLayer& layer : m_state.layers)
        if (&layer != selected)
            m_visibleBeforeSolo.emplace_back(layer.GetId(), std::exchange(layer.Properties().visible, false));
}

void CEMMultiLayerManager::EndSoloVisibility()
{
    const CChange change(this);
    for (const auto& [id, visible] : std::exchange(m_visibleBeforeSolo, {}))
        SetLayerVisibility(IndexOfLayer(id), visible);
}

int CEMMultiLayerManager::GetLayerCount() const
{
    const std::lock_guard guard(m_lock);
    return m_state.GetLayerCount();
}

int CEMMultiLayerManager::IndexOfLayer(uint64_t id) const
{
    const std::lock_guard guard(m_lock);
    return m_state.IndexOfLayer(id);
}

int CEMMultiLayerManager::GetSelectedLayerIndex() const
{
    const std::lock_guard guard(m_lock);
    return m_state.GetSelectedLayerIndex();
}

std::optional<CEMLayer> CEMMultiLayerManager::GetSelectedLayer() const
{
    const std::lock_guard guard(m_lock);
    return GetLayer(GetSelectedLayerIndex());
}

std::vector<int> CEMMultiLayerManager::GetSelectedLayerIndices() const
{
    const std::lock_guard guard(m_lock);
    return IndicesOf(m_state, &CEMLayer::IsSelected);
}

EditTarget CEMMultiLayerManager::GetEditTarget() const
{
    const std::lock_guard guard(m_lock);
    return m_state.editTarget;
}

bool CEMMultiLayerManager::SelectLayerByIndex(int index, EditTarget target)
{
    const CChange change(this);
    if (m_state.Find(index))
        SelectLayers({index}, target);
    return m_state.Find(index);
}

void CEMMultiLayerManager::SelectLayers(const std::vector<int>& indices, EditTarget target)
{
    const CChange change(this);
    ClearLayerSelection();
    for (const int index : indices)
        if (CEMLayer* layer = m_state.Find(index))
            layer->SetSelected(true);
    if (CEMLayer* top = m_state.Find(GetSelectedLayerIndex())) // the others keep theirs
        top->SetEditingMask(target == EditTarget::Mask);
    m_state.editTarget = target;
}

void CEMMultiLayerManager::SelectAllLayers(EditTarget target)
{
    const CChange change(this);
    SelectLayers(IndicesOf(m_state, [](const CEMLayer&) { return true; }), target);
}

void CEMMultiLayerManager::ClearLayerSelection()
{
    const CChange change(this);
    for (CEMLayer& layer : m_state.layers)
        layer.SetSelected(false);
}

bool CEMMultiLayerManager::AreAllImageLayersSelected() const
{
    const std::lock_guard guard(m_lock);
    return AreUnlistedLayersAdjustmentOrText(GetSelectedLayerIndices());
}

bool CEMMultiLayerManager::AreUnlistedLayersAdjustmentOrText(const std::vector<int>& indices) const
{
    const std::lock_guard guard(m_lock);
    return std::ranges::all_of(
        IndicesOf(m_state, &CEMLayer::IsImageLayer), [&](int index) { return std::ranges::count(indices, index) > 0; });
}

std::vector<int> CEMMultiLayerManager::GetSelectedImageLayers() const
{
    const std::lock_guard guard(m_lock);
    std::vector<int> indices = IndicesOf(m_state, [](const CEMLayer& layer) {
        return layer.IsSelected() && layer.GetProperties().visible && layer.IsImageLayer();
    });
    std::ranges::reverse(indices);
    return indices;
}

std::vector<CDIBPtr> CEMMultiLayerManager::CollectSelectedLayerImages() const
{
    const std::lock_guard guard(m_lock);
    std::vector<CDIBPtr> images;
    for (const int index : GetSelectedImageLayers())
        images.push_back(GetLayerImage(index));
    return images;
}

QString CEMMultiLayerManager::MakeUniqueLayerName(const QString& base, bool isCopy) const
{
    QString pattern = base.isEmpty() ? Str(8833, "Layer") : base;
    if (isCopy && !base.isEmpty()) { // the copy of a copy goes on counting
        const QString marker = u' ' + Str(8838, "copy"), trimmed = base.trimmed();
        const qsizetype at = trimmed.lastIndexOf(marker);
        pattern = (at > 0 ? trimmed.left(at) : base) + marker;
    }
    const std::lock_guard guard(m_lock);
    int64_t highest = 0;
    for (const CEMLayer& layer : m_state.layers) {
        if (!layer.GetName().startsWith(pattern))
            continue;
        const QString suffix = layer.GetName().mid(pattern.size()).trimmed();
        if (suffix.isEmpty() || suffix == QString::number(suffix.toInt()))
            highest = std::max<int64_t>(highest, suffix.isEmpty() ? 1 : suffix.toInt());
    }
    return pattern + u' ' + QString::number(highest + 1);
}

void CEMMultiLayerManager::NameAdjustmentLayer(int index)
{
    ChangeLayer(index, [this](CEMLayer& layer) {
        if (!layer.IsAdjustmentLayer())
            return;
        layer.Properties().name.clear(); // its old name doesn't count
        layer.Properties().name = MakeUniqueLayerName(layer.GetProperties().adjustment->GetDisplayName(), false);
    });
}

std::vector<int> CEMMultiLayerManager::GetLayerKindCodes() const
{
    const std::lock_guard guard(m_lock);
    std::vector<int> codes;
    std::ranges::transform(m_state.layers, std::back_inserter(codes), &CEMLayer::GetKind);
    return codes;
}

int CEMMultiLayerManager::FindFirstVisibleImageLayer() const
{
    const std::lock_guard guard(m_lock);
    const auto found = IndicesOf(
        m_state, [](const CEMLayer& layer) { return layer.GetProperties().visible && !layer.IsAdjustmentLayer(); });
    return found.empty() ? -1 : found.front();
}

int CEMMultiLayerManager::FindFirstLayerWithSubLayer() const
{
    const std::lock_guard guard(m_lock);
    const auto found = IndicesOf(m_state, &CEMLayer::HasAttachedLayer);
    return found.empty() ? -1 : found.front();
}

int CEMMultiLayerManager::HitTestLayers(QPoint point) const
{
    const DocumentState state = GetState();
    const auto hits = IndicesOf(state, [&](const CEMLayer& layer) {
        const QPointF own = layer.GetTransform().inverted().map(QPointF(point) + QPointF(0.5, 0.5));
        if (!layer.GetProperties().visible || layer.IsAdjustmentLayer())
            return false;
        if (layer.IsTextLayer())
            return layer.GetProperties().text->HitTestPoint(own).has_value();
        return QRectF({}, QSizeF(layer.GetSize()) - QSizeF(0.001, 0.001)).contains(own)
            && layer.GetImage()->GetPixelBGRA(int(own.x()), int(own.y())).reserved != 0;
    });
    return hits.empty() ? -1 : hits.back();
}

int CEMMultiLayerManager::GetClippedLayerCount(int base) const
{
    const std::lock_guard guard(m_lock);
    return m_state.GetClippedLayerCount(base);
}

bool CEMMultiLayerManager::IsEquivalentToSelectedImage() const
{
    const std::lock_guard guard(m_lock);
    return m_state.IsEquivalentToSelectedImage();
}

bool CEMMultiLayerManager::IsCompositeNeededAbove(int index) const
{
    const std::lock_guard guard(m_lock);
    while (const auto settings = GetAdjustmentLayerSettings(++index))
        if (settings->HidesDepthBelow() || settings->NeedsFullDepthBelow())
            return !settings->HidesDepthBelow();
    return false;
}

} // namespace orv
