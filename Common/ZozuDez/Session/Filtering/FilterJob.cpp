#include "Common/ZozuDez/Session/Filtering/FilterJob.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Geometry/CTransform.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ZozuDez/Session/Commands/CEditGeometry.h"
#include "Common/ZozuDez/Session/Filtering/SingleChannel.h"

namespace orv {

namespace {

using Subject = FilterRenderInfo::Subject;

// Colours between those of a palette are what most filters make.
CDIBPtr WithoutPalette(const CDIBPtr& source)
{
    const PixelFormat format = source->GetPixelFormat();
    const bool isPlain = source->GetBitCount() >= 24 || format == FormatGray8 || format == FormatGray16;
    return isPlain ? source : IP_ConvertPixelFormat(source, FormatBGR24);
}

CDIBPtr ClearLike(const CDIB& source)
{
    return GetBlankPixels(source.GetSize(), source.Is16BitPerChannel() ? FormatRGBA64 : FormatBGRA32, Blank::Clear);
}

CDIBPtr LayOver(const FilterJob& job, const CDIBPtr& source, const CDIBPtr& rendered, const CDIBPtr& mask)
{
    const FilterOptions& options = job.limits.options;
    if (job.newLayer) // its mode and opacity are the layer's
        return mask ? CompositeImages(ClearLike(*source), mask, rendered, {}, {AlphaChannelBlend::Over}) : rendered;
    if (!mask && !options.IsBlending())
        return rendered;
    const CDIBPtr base = WithoutPalette(source);
    if (!base || !base->IsSameSize(rendered))
        return {};
    return CompositeImages(base, mask, rendered, {}, {.blendMode = options.blendMode, .opacity = options.opacity});
}

// Coarsely: grain and resampled edges never agree to the pixel.
bool LookAlike(const CDIBPtr& a, const CDIBPtr& b)
{
    const auto impression = [](const CDIBPtr& pixels) {
        const QSize size = pixels->GetSize().scaled(64, 64, Qt::KeepAspectRatio).expandedTo({1, 1});
        const QImage small = ToQImage(IP_Resize(pixels, size, ResizeKind::Average));
        return small.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    };
    const QImage first = impression(a), second = impression(b);
    const std::span some(first.constBits(), size_t(first.sizeInBytes()));
    const std::span others(second.constBits(), size_t(second.sizeInBytes()));
    return !some.empty()
        && std::ranges::equal(some, others, [](int one, int other) { return std::abs(one - other) < 32; });
}

// What lies beyond the canvas gets the filter too, so that it fits when the layer is moved again.
// Null when that can't be done, or would move what the filter has drawn: the layer then keeps only what is seen.
std::shared_ptr<const CEMLayerArchive> FilterArchive(
    const FilterJob& job, const CEMLayer& layer, const CDIBPtr& result, const FilterRenderInfo& seen)
{
    std::optional<LayerContent> content = layer.GetArchivedContent();
    if (!content || !content->transform.isInvertible())
        return nullptr;
    FilterLimits limits = job.limits;
    limits.targeting = {};
    limits.options.channel = ChannelMode::None;
    const std::optional<CDIBPtr> drawn = limits.BuildFilterMask(layer.GetImage(), seen);
    if (!drawn)
        return nullptr;

    const CDIBPtr source = content->image.GetVersion();
    limits = {.options = job.limits.options, .targeting = job.limits.targeting};
    if (*drawn) {
        CTransformParams back;
        back.m_matrix = content->transform.inverted();
        back.m_outputSize = source->GetSize();
        limits.brush.SetImage(CTransform().Apply(*drawn, back));
        if (limits.brush.IsEmpty())
            return nullptr;
    }
    FilterJob own = job;
    own.limits = limits;
    FilterRenderInfo info = seen;
    info.renderSize = source->GetSize();
    // As large as it is on the canvas: a blur is as strong as the one that was seen.
    const double scale = std::sqrt(std::abs(content->transform.determinant()));
    info.fullSize = (QSizeF(info.renderSize) * scale).toSize().expandedTo({1, 1});
    info.region = source->GetRect();
    const CDIBPtr filtered = own.Blend(source, own.Render(source, info), info);
    CTransformParams onto;
    onto.m_matrix = content->transform;
    onto.m_outputSize = result->GetSize();
    const CDIBPtr again = filtered ? CTransform().Apply(filtered, onto) : CDIBPtr();
    if (!again || !LookAlike(result, again))
        return nullptr;
    content->image.SetImage(filtered);
    return std::make_shared<CEMLayerArchive>(job.archiveFolder, *content);
}

bool AddResultLayer(DocumentState& state, const CDIBPtr& pixels, const NewLayerResult& how)
{
    CEMMultiLayerManager document;
    document.SetState(state);
    const int index = document.InsertLayer(pixels);
    document.SetLayerBlendMode(index, how.blendMode);
    document.SetLayerOpacity(index, how.opacity);
    document.SelectLayerByIndex(index);
    state = document.GetState();
    return index >= 0;
}

} // namespace

CDIBAndCachedVersions FilterJob::GetSource(const EditState& state) const
{
    if (traits.filtersSelection)
        return CDIBAndCachedVersions(state.selection ? state.selection->GetMask() : CDIBPtr());
    if (newLayer && !state.document.layers.empty()) {
        const PixelFormat format = state.document.HasLayerWith16BitChannels() ? FormatRGBA64 : FormatBGRA32;
        return CDIBAndCachedVersions(GetBlankPixels(state.document.GetCanvasSize(), format, Blank::Clear));
    }
    return state.GetTargetPixels();
}

Subject FilterJob::GetSubject(const EditState& state) const
{
    if (traits.filtersSelection)
        return Subject::Selection;
    return !newLayer && state.GetTarget() == EditTarget::Mask ? Subject::Mask : Subject::Layer;
}

CDIBPtr FilterJob::Render(const CDIBPtr& source, const FilterRenderInfo& info) const
{
    const CDIBPtr plain = source && run.render ? WithoutPalette(source) : CDIBPtr();
    if (!plain)
        return {};
    const ChannelMode channel = traits.hasChannels ? limits.options.channel : ChannelMode::None;
    const bool isOneChannel = IsSingleChannel(channel) && plain->GetBitCount() >= 24;
    const CDIBPtr input = isOneChannel ? GetChannelImage(plain, channel) : plain;
    CDIBPtr result = input ? run.render(input, info) : input;
    if (result && (isOneChannel || info.subject != Subject::Layer))
        result = IP_ConvertPixelFormat(result, plain->GetPixelFormat());
    return result && isOneChannel ? RecombineChannel(plain, result, channel) : result;
}

CDIBPtr FilterJob::Blend(const CDIBPtr& source, const CDIBPtr& rendered, const FilterRenderInfo& info) const
{
    if (!rendered || traits.ignoresSelection || traits.filtersSelection)
        return rendered;
    const std::optional<CDIBPtr> mask = limits.BuildFilterMask(source, info);
    return mask ? LayOver(*this, source, rendered, *mask) : CDIBPtr();
}

bool FilterJob::Apply(EditState& state, FilterRenderInfo info) const
{
    if (traits.changesAllLayers)
        return run.render && ApplyFilterToAllLayers(state, run, info);
    const CDIBPtr source = GetSource(state).GetVersion();
    if (!source)
        return false;
    info.subject = GetSubject(state);
    info.renderSize = source->GetSize();
    info.region = source->GetRect();
    const CDIBPtr result = Blend(source, Render(source, info), info);
    if (!source->IsSameSize(result)) // one layer alone can't change its size
        return false;

    if (traits.filtersSelection) {
        state.selection = MakeSelection(result);
        return true;
    }
    if (newLayer)
        return AddResultLayer(state.document, result, *newLayer);
    CEMLayer& layer = *state.document.Find(state.document.GetSelectedLayerIndex());
    if (info.subject == Subject::Mask) {
        layer.SetMask(result);
        return true;
    }
    const bool keepsArchive = traits.filtersArchive && layer.HasArchive() && !info.isPreview;
    const auto archive = keepsArchive ? FilterArchive(*this, layer, result, info) : nullptr;
    CEMMultiLayerManager document; // keeps a grey picture grey
    document.SetState(state.document);
    const int index = document.GetSelectedLayerIndex();
    document.SetLayerImage(result, index, EditTarget::Image, false);
    document.ChangeLayer(index, [&](CEMLayer& changed) { changed.SetArchive(archive); });
    state.document = document.GetState();
    if (state.document.layers.size() == 1) // else what is on the others has stayed
        state.geometry = GeometryOf(run, info.fullSize, info.renderSize, info.renderSize);
    return true;
}

} // namespace orv
