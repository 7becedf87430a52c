#include "Common/LayerEngine/CLiveStroke.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"

namespace orv {

CLiveStroke::CLiveStroke(std::shared_ptr<CEMMultiLayerManager> document, int index, EditTarget target)
    : m_pDocument(std::move(document))
    , m_target(target)
{
    const std::optional<CEMLayer> layer = m_pDocument->GetLayer(index);
    if (!layer || (target == EditTarget::Image && !layer->IsImageLayer()))
        return;
    m_layerId = layer->GetId();
    m_size = layer->GetPixels(target).GetSize();
    m_pArchive = layer->GetArchive();
}

CLiveStroke::~CLiveStroke()
{
    TakeBack();
}

int CLiveStroke::LayerIndex() const
{
    return m_pDocument->IndexOfLayer(m_layerId);
}

CDIBPtr CLiveStroke::GetCurrent(const QRect& area) const
{
    return CopyPart(m_pDocument->GetLayerImage(LayerIndex(), m_target), area);
}

CDIBPtr CLiveStroke::GetOriginal(const QRect& area) const
{
    CDIBPtr pixels = GetCurrent(area);
    if (pixels)
        m_original.CopyTo(pixels, area);
    return pixels;
}

bool CLiveStroke::Put(const CDIBPtr& patch, QPoint at)
{
    if (!patch)
        return false;
    const QRect area = QRect(at, patch->GetSize()) & GetRect();
    if (area.isEmpty())
        return true;
    const bool isKept = m_original.Keep(m_pDocument->GetLayerImage(LayerIndex(), m_target), area);
    if (!isKept || !m_pDocument->WriteLayerPatch(LayerIndex(), m_target, patch, at)) // which copies shared pixels
        return false;
    m_touched |= area;
    return true;
}

void CLiveStroke::TakeBack()
{
    if (m_touched.isEmpty())
        return;
    m_pDocument->ChangeLayer(LayerIndex(), [this](CEMLayer& layer) {
        layer.ChangePixels(m_target, m_touched, [this](const CDIBPtr& pixels) {
            m_original.CopyTo(pixels, pixels->GetRect());
            return true;
        });
        layer.SetArchive(m_pArchive);
    });
    m_original = {};
    m_touched = {};
}

CPixelSquares CLiveStroke::Finish()
{
    if (std::exchange(m_touched, {}).isEmpty())
        return {};
    m_pArchive.reset();
    return std::exchange(m_original, {});
}

} // namespace orv
