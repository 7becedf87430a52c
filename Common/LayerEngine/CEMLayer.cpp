#include "Common/LayerEngine/CEMLayer.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Geometry/CTransform.h"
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
    if (transform.isIdentity() && !goesOnBeyondEdges)
        return CopyPart(source, {{}, canvas});

    CTransformParams params;
    params.m_matrix
        = QTransform::fromScale(double(size.width()) / reduced.width(), double(size.height()) / reduced.height())
        * transform;
    params.m_outputSize = canvas;
    params.m_interpolation = Interpolation::Bicubic;
    params.m_goesOnBeyondEdges = goesOnBeyondEdges;
    return CTransform().Apply(source, params);
}

// Whether what lies beyond the canvas can stay when the layer has changed there.
bool Outlives(const CEMLayerArchive& archive, EditTarget target, const CDIBPtr& image, const QRect& changed)
{
    const QTransform& place = archive.GetTransform();
    if (target == EditTarget::Mask) // an enlarged layer has too few pixels for a new one
        return std::abs(place.determinant()) < 1.01;
    const QPoint corner = place.map(QPoint());
    if (place != QTransform::fromTranslate(corner.x(), corner.y()) || changed.isEmpty())
        return false;
    const QRect own(corner, archive.GetSize()), area = changed & image->GetRect();
    return own.contains(area) // else an eraser may have gone over the edge, which draws nothing there
        || (own | IP_GetContentBounds(CopyPart(image, area)).translated(area.topLeft())) == own;
}

// What is seen on the canvas, into the picture that goes on beyond it.
bool PutInto(LayerContent& whole, const CDIBPtr& seen)
{
    whole.image.SetImage(IP_ConvertPixelFormat(whole.image.GetVersion(), seen->GetPixelFormat()));
    const QPoint corner = whole.transform.map(QPoint());
    const QRect shared = QRect(corner, whole.image.GetSize()) & seen->GetRect();
    return whole.image.WritePatch(CopyPart(seen, shared), shared.topLeft() - corner);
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
    if (m_pArchive && (IsRestored() || !IsImageLayer() || !Outlives(*m_pArchive, target, GetImage(), changed)))
        m_pArchive.reset();
    else if (m_pArchive && !m_pArchive->IsOlderThan(target))
        m_pArchive = std::make_shared<CEMLayerArchive>(m_pArchive, target);
    m_baked.reset();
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
    m_previews[size_t(target)] = {CDIBAndCachedVersions(pixels), pixels ? covers : QRect()};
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
    LayerContent baked;
    baked.image.SetImage(IsImageLayer() ? Transformed(m_content.image, GetTransform(), canvas, false)
                                        : GetBlankPixels(canvas, FormatGray1, Blank::Clear));
    if (HasMask()) // where the layer had no pixels, people may paint some later
        baked.mask.SetImage(Transformed(m_content.mask, GetTransform(), canvas, true, !IsAdjustmentLayer()));
    if (baked.image.IsEmpty() || baked.mask.IsEmpty() == HasMask())
        return false;

    if (IsTextLayer()) { // a text loses nothing, so there is nothing to come back to
        const auto text = m_properties.text->Clone();
        text->SetTransform(text->GetTransform() * GetTransform());
        m_properties.text = text;
        m_pArchive.reset();
    } else
        m_pArchive = std::make_shared<CEMLayerArchive>(archiveFolder, m_content);
    m_content = baked;
    m_baked.reset();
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
    if (!content || (m_pArchive->IsOlderThan(EditTarget::Image) && !PutInto(*content, GetImage())))
        return {};
    if (!m_pArchive->IsOlderThan(EditTarget::Mask))
        return content;
    content->mask = {};
    if (!HasMask())
        return content;
    CTransformParams back;
    back.m_matrix = content->transform.inverted();
    back.m_outputSize = content->image.GetSize();
    back.m_interpolation = Interpolation::Bicubic;
    back.m_goesOnBeyondEdges = true;
    content->mask.SetImage(CTransform().Apply(GetMask(), back));
    return content->mask.IsEmpty() ? std::nullopt : content;
}

bool CEMLayer::RestoreFromArchive()
{
    std::optional<LayerContent> content = IsRestored() ? std::nullopt : GetArchivedContent();
    if (content)
        m_baked = std::exchange(m_content, *content);
    return content.has_value();
}

bool CEMLayer::DiscardRestoredArchive()
{
    if (!m_baked)
        return false;
    m_content = *std::exchange(m_baked, std::nullopt);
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
