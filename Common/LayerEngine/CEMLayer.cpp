#include "Common/LayerEngine/CEMLayer.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Geometry/CTransform.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Measure.h"

namespace orv {

namespace {

uint64_t NewId()
{
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

QSize Scaled(QSize size, double scaleX, double scaleY)
{
    return QSize(qRound(size.width() * scaleX), qRound(size.height() * scaleY)).expandedTo({1, 1});
}

CDIBPtr Transformed(const CDIBAndCachedVersions& pixels, const QTransform& transform, QSize canvas, bool isMask,
    bool goesOnBeyondEdges = false)
{
    // Interpolation alone would skip pixels of what is made much smaller.
    const auto reduction = [](double x, double y) { return std::hypot(x, y) < 0.75 ? std::hypot(x, y) : 1; };
    const QSize size = pixels.GetSize();
    const QSize reduced
        = Scaled(size, reduction(transform.m11(), transform.m12()), reduction(transform.m21(), transform.m22()));
    const CDIBPtr source = isMask ? pixels.GetScaled(reduced) : IP_ConvertToAlphaFormat(pixels.GetScaled(reduced));
    const QPointF way(std::round(transform.dx()), std::round(transform.dy()));
    constexpr double Farthest = 1e9; // a damaged action may tell any number
    if (transform == QTransform::fromTranslate(way.x(), way.y()) && way.manhattanLength() < Farthest
        && !goesOnBeyondEdges)
        return CopyPart(source, {-way.toPoint(), canvas});

    CTransformParams params;
    params.m_matrix
        = QTransform::fromScale(double(size.width()) / reduced.width(), double(size.height()) / reduced.height())
        * transform;
    params.m_outputSize = canvas;
    params.m_interpolation = Interpolation::Bicubic;
    params.m_goesOnBeyondEdges = goesOnBeyondEdges;
    return CTransform().Apply(source, params);
}

// What a layer with this content shows here, in the pixels of the canvas.
std::optional<LayerContent> Baked(const CEMLayer& layer, const LayerContent& content, const QRect& area)
{
    const QTransform place = content.transform * QTransform::fromTranslate(-area.x(), -area.y());
    LayerContent baked{.transform = QTransform::fromTranslate(area.x(), area.y())};
    baked.image.SetImage(layer.IsImageLayer() ? Transformed(content.image, place, area.size(), false)
                                              : GetBlankPixels(area.size(), FormatGray1, Blank::Clear));
    if (!content.mask.IsEmpty()) // where the layer had no pixels, people may paint some later
        baked.mask.SetImage(Transformed(content.mask, place, area.size(), true, !layer.IsAdjustmentLayer()));
    return baked.image.IsEmpty() || baked.mask.IsEmpty() != content.mask.IsEmpty() ? std::nullopt
                                                                                   : std::optional(baked);
}

// On the canvas and around it. The corners of what is turned are rarely exact.
QRect AreaOf(const CEMLayerArchive& archive)
{
    const QRectF area = archive.GetTransform().mapRect(QRectF({}, archive.GetSize()));
    return area.adjusted(0.01, 0.01, -0.01, -0.01).toAlignedRect();
}

// With what was drawn since. What was enlarged a lot, or moved far away, would need any amount of memory.
QRect AreaOf(const CEMLayer& layer)
{
    const QRect canvas({}, layer.GetSize());
    const QRect area
        = AreaOf(*layer.GetArchive()) | (layer.IsImageLayer() ? IP_GetContentBounds(layer.GetImage()) : canvas);
    const auto pixels = [](QSize size) { return double(size.width()) * size.height(); };
    return pixels(area.size()) <= 4 * (pixels(layer.GetArchive()->GetSize()) + pixels(canvas.size()))
        ? area
        : area & canvas.marginsAdded({canvas.width(), canvas.height(), canvas.width(), canvas.height()});
}

// Whether the change of a layer is finer than the pixels that it had before it was moved.
bool NeedsPixelsOfCanvas(const CEMLayer& layer, const CEMLayerArchive& archive, EditTarget changed)
{
    const QTransform& place = archive.GetTransform();
    return changed == EditTarget::Image || layer.IsAdjustmentLayer()
        || std::max(std::hypot(place.m11(), place.m12()), std::hypot(place.m21(), place.m22())) > 1.01;
}

// What is seen on the canvas, into the picture that goes on beyond it.
bool PutImageInto(LayerContent& whole, const CDIBPtr& seen)
{
    whole.image.SetImage(IP_ConvertPixelFormat(whole.image.GetVersion(), seen->GetPixelFormat()));
    const QPoint corner = whole.transform.map(QPoint());
    const QRect shared = QRect(corner, whole.image.GetSize()) & seen->GetRect();
    return shared.isEmpty() ? !whole.image.IsEmpty() // it lies beside the canvas
                            : whole.image.WritePatch(CopyPart(seen, shared), shared.topLeft() - corner);
}

// The same of a mask. A new one goes on as at the edges of the canvas.
bool PutMaskInto(LayerContent& whole, const CDIBPtr& seen)
{
    CTransformParams back;
    back.m_matrix = whole.transform.inverted();
    back.m_outputSize = whole.image.GetSize();
    back.m_interpolation = Interpolation::Bicubic;
    back.m_goesOnBeyondEdges = true;
    CDIBPtr mask = CTransform().Apply(seen, back);
    if (!whole.mask.IsEmpty()) {
        back.m_goesOnBeyondEdges = false;
        const CDIBPtr canvas = CTransform().Apply(GetBlankPixels(seen->GetSize(), FormatGray8, Blank::White), back);
        const CDIBPtr all = CDIBFactory::GetInstance()->Clone(whole.mask.GetVersion());
        mask = mask && canvas && all && IP_CopyMasked(all, mask, canvas) ? all : CDIBPtr();
    }
    whole.mask.SetImage(mask);
    return !whole.mask.IsEmpty();
}

} // namespace

void LayerProperties::ScaleLengths(double factor)
{
    maskFeathering = qRound(maskFeathering * factor);
    // A bevel's weight is its height.
    for (float* const length : {&effects.innerGlow.blur, &effects.innerGlow.thickness, &effects.innerShadow.radius,
             &effects.innerShadow.distance, &effects.bevel.weight, &effects.bevel.radius, &effects.outline.thickness,
             &effects.outline.blur, &effects.blur.strength, &effects.dropShadow.radius, &effects.dropShadow.distance})
        *length *= float(factor);
}

CEMLayer::CEMLayer()
    : m_id(NewId())
{
}

CEMLayer::CEMLayer(const CDIBPtr& image)
    : CEMLayer()
{
    SetImage(image);
}

CEMLayer CEMLayer::MakeTextLayer(QSize size, std::shared_ptr<const CTextLayerSettings> text)
{
    CEMLayer layer(GetBlankPixels(size, FormatGray1, Blank::Clear));
    layer.m_properties.text = std::move(text);
    return layer;
}

CEMLayer CEMLayer::MakeAdjustmentLayer(QSize size, std::shared_ptr<const CAdjustmentLayerSettings> adjustment)
{
    CEMLayer layer(GetBlankPixels(size, FormatGray1, Blank::Clear));
    layer.m_properties.adjustment = std::move(adjustment);
    return layer;
}

CEMLayer CEMLayer::Duplicate() const
{
    CEMLayer copy = *this;
    copy.m_id = NewId();
    copy.m_isSelected = copy.m_isEditingMask = false;
    copy.m_previews = {};
    copy.m_pAttached.reset();
    return copy;
}

CEMLayer CEMLayer::CreateScaledCopy(double scaleX, double scaleY) const
{
    CEMLayer copy = *this;
    for (const EditTarget target : {EditTarget::Image, EditTarget::Mask}) {
        const CDIBAndCachedVersions& pixels = GetPixels(target);
        copy.Pixels(target).SetImage(pixels.GetScaled(Scaled(pixels.GetSize(), scaleX, scaleY)));
        copy.EndArchiveAndPreview(target);
    }
    const QTransform scale = QTransform::fromScale(scaleX, scaleY);
    copy.SetTransform(scale.inverted() * GetTransform() * scale);
    copy.m_properties.ScaleLengths(scaleX);
    if (IsTextLayer()) {
        const auto text = m_properties.text->Clone();
        text->Resize(GetSize(), copy.GetSize());
        copy.m_properties.text = text;
    }
    if (m_pAttached)
        copy.m_pAttached = std::make_shared<CEMLayer>(m_pAttached->CreateScaledCopy(scaleX, scaleY));
    return copy;
}

QString CEMLayer::GetDisplayName() const
{
    return IsTextLayer() && !m_properties.text->IsRenamed() ? m_properties.text->GetSingleLineText() : GetName();
}

int CEMLayer::GetKind() const
{
    if (IsAdjustmentLayer())
        return int(m_properties.adjustment->GetAdjustmentLayerType());
    return IsTextLayer() ? TextLayerKind : ImageLayerKind;
}

void CEMLayer::SetTextLayerSettings(std::shared_ptr<const CTextLayerSettings> text)
{
    m_properties.text = std::move(text);
    LetGoOfImage();
}

void CEMLayer::SetAdjustmentLayerSettings(std::shared_ptr<const CAdjustmentLayerSettings> adjustment)
{
    m_properties.adjustment = std::move(adjustment);
    LetGoOfImage();
}

void CEMLayer::LetGoOfImage()
{
    if (IsImageLayer() || m_content.image.IsEmpty() || GetImage()->GetBitCount() == 1)
        return;
    if (const CDIBPtr blank = GetBlankPixels(GetSize(), FormatGray1, Blank::Clear))
        m_content.image.SetImage(blank);
}

const CDIBAndCachedVersions& CEMLayer::GetPixels(EditTarget target) const
{
    return target == EditTarget::Mask ? m_content.mask : m_content.image;
}

CDIBAndCachedVersions& CEMLayer::Pixels(EditTarget target)
{
    return target == EditTarget::Mask ? m_content.mask : m_content.image;
}

bool CEMLayer::Is16BitPerChannel() const
{
    const CDIBPtr pixels = IsImageLayer() ? GetImage() : GetMask();
    return pixels && pixels->Is16BitPerChannel();
}

void CEMLayer::EndArchiveAndPreview(EditTarget target, const QRect& changed)
{
    const ChangedSince what = changed.isEmpty() ? ChangedSince::All : ChangedSince::Parts;
    const bool isAnother = what == ChangedSince::All && (target == EditTarget::Image || !IsImageLayer());
    if (m_pArchive
        && (IsRestored() || isAnother
            || (NeedsPixelsOfCanvas(*this, *m_pArchive, target) && QRect({}, GetSize()).contains(AreaOf(*m_pArchive)))))
        m_pArchive.reset();
    else if (m_pArchive && m_pArchive->GetChange(target) < what)
        m_pArchive = std::make_shared<CEMLayerArchive>(m_pArchive, target, what);
    m_restored.reset();
    m_previews[size_t(target)] = {};
}

void CEMLayer::SetImage(const CDIBPtr& image)
{
    m_content.image.SetImage(image);
    EndArchiveAndPreview(EditTarget::Image);
    LetGoOfImage();
}

void CEMLayer::SetMask(const CDIBPtr& mask)
{
    if (!mask || !HasMask())
        m_properties.maskEnabled = true;
    if (!mask) {
        m_properties.maskFeathering = 0;
        m_properties.maskShown = m_isEditingMask = false;
    }
    m_content.mask.SetImage(mask);
    EndArchiveAndPreview(EditTarget::Mask);
}

bool CEMLayer::ChangePixels(EditTarget target, const QRect& area, const std::function<bool(const CDIBPtr&)>& change)
{
    if ((target == EditTarget::Image && !IsImageLayer()) || !Pixels(target).Change(area, change))
        return false;
    EndArchiveAndPreview(target, area);
    return true;
}

bool CEMLayer::WritePatch(EditTarget target, const CDIBPtr& patch, QPoint at)
{
    if ((target == EditTarget::Image && !IsImageLayer()) || !Pixels(target).WritePatch(patch, at))
        return false;
    EndArchiveAndPreview(target, {at, patch->GetSize()});
    return true;
}

bool CEMLayer::InvertMask()
{
    const CDIBPtr mask = GetMask();
    const std::optional<Blank> blank = WhichBlank(mask);
    const CDIBPtr inverted = blank
        ? GetBlankPixels(mask->GetSize(), mask->GetPixelFormat(), blank == Blank::White ? Blank::Clear : Blank::White)
        : CNegative().Apply(mask, CNegativeParams());
    if (inverted)
        SetMask(inverted);
    return bool(inverted);
}

void CEMLayer::ReplacePixels(EditTarget target, CDIBAndCachedVersions pixels)
{
    Pixels(target) = std::move(pixels);
}

void CEMLayer::SetPreview(EditTarget target, const CDIBPtr& pixels, const QRect& covers)
{
    LayerPreview& preview = m_previews[size_t(target)];
    preview
        = {CDIBAndCachedVersions(pixels), pixels ? covers : QRect(), pixels ? preview.whole : CDIBAndCachedVersions()};
}

void CEMLayer::SetWholePreview(EditTarget target, const CDIBPtr& pixels)
{
    if (LayerPreview& preview = m_previews[size_t(target)]; !preview.pixels.IsEmpty())
        preview.whole = CDIBAndCachedVersions(pixels);
}

void CEMLayer::UseWholePreviews()
{
    for (LayerPreview& preview : m_previews)
        if (!preview.whole.IsEmpty() && !preview.covers.isEmpty() && preview.covers.size() != GetSize())
            preview = {preview.whole, {}, {}};
}

bool CEMLayer::BakeTransform(QSize canvas, const QString& archiveFolder)
{
    if (GetTransform().isIdentity() && !IsOversized()) {
        if (IsRestored()) // it was moved back to where it came from
            EndArchiveAndPreview(EditTarget::Image);
        return true;
    }
    if (!GetTransform().isInvertible())
        return false;
    const std::optional<LayerContent> baked = Baked(*this, m_content, {{}, canvas});
    if (!baked)
        return false;

    if (IsTextLayer()) { // a text loses nothing, so there is nothing to come back to
        const auto text = m_properties.text->Clone();
        text->SetTransform(text->GetTransform() * GetTransform());
        m_properties.text = text;
        m_pArchive.reset();
    } else
        m_pArchive = std::make_shared<CEMLayerArchive>(archiveFolder, m_content);
    m_content = *baked;
    m_restored.reset();
    m_previews = {};
    return true;
}

void CEMLayer::SetArchive(std::shared_ptr<const CEMLayerArchive> archive)
{
    DiscardRestoredArchive();
    m_pArchive = std::move(archive);
}

std::optional<LayerContent> CEMLayer::GetArchivedContent() const
{
    if (IsRestored())
        return m_content;
    std::optional<LayerContent> content = m_pArchive ? m_pArchive->Restore() : std::nullopt;
    if (!content)
        return {};
    const bool hasOtherImage = m_pArchive->GetChange(EditTarget::Image) != ChangedSince::Nothing;
    const bool hasOtherMask = m_pArchive->GetChange(EditTarget::Mask) != ChangedSince::Nothing;
    if (hasOtherImage || (hasOtherMask && NeedsPixelsOfCanvas(*this, *m_pArchive, EditTarget::Mask))) {
        const QRect area = AreaOf(*this);
        content = Baked(*this, *content, area);
        if (!content || (hasOtherImage && !PutImageInto(*content, GetImage())))
            return {};
        content->oversized = area != QRect({}, GetSize());
    }
    if (hasOtherMask && !HasMask())
        content->mask = {};
    return hasOtherMask && HasMask() && !PutMaskInto(*content, GetMask()) ? std::nullopt : content;
}

bool CEMLayer::RestoreFromArchive()
{
    std::optional<LayerContent> content = IsRestored() ? std::nullopt : GetArchivedContent();
    if (content)
        m_restored = {std::exchange(m_content, *content), content->transform};
    return content.has_value();
}

bool CEMLayer::DiscardRestoredArchive()
{
    if (!m_restored)
        return false;
    m_content = std::exchange(m_restored, std::nullopt)->baked;
    return true;
}

QTransform CEMLayer::GetAttachedLayerTransform() const
{
    return m_pAttached ? m_pAttached->GetTransform() : QTransform();
}

void CEMLayer::SetAttachedLayerTransform(const QTransform& transform)
{
    if (!m_pAttached)
        return;
    const auto moved = std::make_shared<CEMLayer>(*m_pAttached);
    moved->SetTransform(transform);
    m_pAttached = moved;
}

} // namespace orv
