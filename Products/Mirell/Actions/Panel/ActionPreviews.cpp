#include "Products/Mirell/Actions/Panel/ActionPreviews.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Scaling.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/Commands/CEditGeometry.h"
#include "Products/Mirell/Actions/RunScript.h"
#include "Products/Mirell/Edit/EditSource.h"

using namespace orv;

namespace {

QSize FitInto(QSize size, QSize box)
{
    return size.width() <= box.width() && size.height() <= box.height()
        ? size
        : size.scaled(box, Qt::KeepAspectRatio).expandedTo({1, 1});
}

std::vector<int> GetLayerKinds(const DocumentState& document)
{
    std::vector<int> kinds;
    for (const CEMLayer& layer : document.layers)
        kinds.push_back(layer.GetKind());
    return kinds;
}

// With all its layers, masks and texts.
bool Reduce(EditState& state, QSize box)
{
    const QSize full = state.document.GetCanvasSize(), size = FitInto(full, box);
    if (full.isEmpty() || size == full)
        return !full.isEmpty();
    const FilterRun run{.render = [size](const CDIBPtr& pixels, const FilterRenderInfo& info) {
        return IP_Resize(pixels, size, ResizeKind::Average, info.progress);
    }};
    return ApplyFilterToAllLayers(state, run, {.isPreview = true, .fullSize = full});
}

} // namespace

ActionSourcePtr ActionSource::Reduced(QSize box) const
{
    auto reduced = std::make_shared<ActionSource>(*this);
    return Reduce(reduced->state, box) ? reduced : nullptr;
}

ActionSourcePtr MakeActionSource(
    const EditState& state, const DirEntryRefCountPtr& entry, const QByteArray& profile, QSize box)
{
    auto source = std::make_shared<ActionSource>(
        ActionSource{state, state.document.GetCanvasSize(), profile, entry, true, GetLayerKinds(state.document)});
    return Reduce(source->state, box) ? source : nullptr;
}

ActionSourcePtr LoadActionSource(const DirEntryRefCountPtr& link, QSize box, const Progress& progress)
{
    const DirEntryRefCountPtr entry = FollowLink(link);
    if (!entry || !IsEditable(*entry))
        return nullptr;
    auto source = std::make_shared<ActionSource>();
    source->entry = entry;
    const std::shared_ptr<Image> image = entry->GetImage();
    if (!image || !image->CanOpen())
        return nullptr;
    if (image->IsLayeredDocument()) {
        auto loaded = LoadDocument(*entry, 0, {}, progress);
        if (!loaded)
            return nullptr;
        source->state.document = std::move(loaded->document);
        source->fullSize = source->state.document.GetCanvasSize();
        source->layerKinds = GetLayerKinds(source->state.document);
        source->profile = loaded->source.profile;
        return Reduce(source->state, box) ? source : nullptr;
    }
    const DecodeParams params{.width = box.width(),
        .height = box.height(),
        .keepAlpha = true,
        .mode = DecodeMode::Display,
        .progress = progress};
    if (!image->Decode(params))
        return nullptr;
    source->fullSize = {image->GetNativeWidth(), image->GetNativeHeight()};
    source->profile = image->GetColorProfile();
    source->layerKinds = {ImageLayerKind};
    CEMMultiLayerManager document;
    document.SetCameraSettings(GetShootingInfo(image->GetExifMetadata()));
    const CDIBPtr pixels = IP_ConvertToAlphaFormat(image->GetDisplayDIB());
    if (!pixels || document.InsertLayer(pixels, -1, {}) != 0)
        return nullptr;
    source->state.document = document.GetState();
    return source;
}

ActionPreview PreviewScript(const CActionScript& script, const ActionSource& source, const Progress& progress)
{
    if (script.GetAnalysis().GetKind() == ScriptAnalysis::Kind::Layers)
        if (QStringList problems = DescribeObstacles(script, source.layerKinds); !problems.isEmpty())
            return {{}, problems};
    ScriptRun run = ScriptRun::For(script, source.isOpenInEdit);
    run.render = {.isPreview = true, .fullSize = source.fullSize};
    run.progress = progress;
    if (source.entry)
        run.formatMetadata = [&](const QString& text) { return ExpandFieldPlaceholders(text, *source.entry); };
    EditState state = source.state;
    const RunResult result = RunOnDocument(script, state, run);
    if (result.outcome != RunResult::Done)
        return {{}, result.reason.isEmpty() ? QStringList() : QStringList(result.reason)};
    const CDIBPtr picture = FlattenDocument(state.document, {.depth = PixelDepth::Low}, progress);
    return {picture, picture ? QStringList() : QStringList(Str(TextOfPlugInError(PlugInNoMemory)))};
}

ActionPreview PreviewInBox(const CActionScript& script, const ActionSource& source, QSize box, const Progress& progress)
{
    constexpr double Enough = 0.9;
    ActionSourcePtr reduced = source.Reduced(box);
    if (!reduced)
        return {};
    ActionPreview preview = PreviewScript(script, *reduced, progress);
    const double part = !preview.picture ? 1
                                         : std::max(double(preview.picture->GetWidth()) / box.width(),
                                             double(preview.picture->GetHeight()) / box.height());
    if (part > Enough || reduced->state.document.GetCanvasSize() == source.state.document.GetCanvasSize())
        return preview;
    reduced = source.Reduced(box / part);
    return reduced ? PreviewScript(script, *reduced, progress) : preview;
}
