#include "Common/LayerEngine/CLiveStroke.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Fill.h"

namespace orv {

namespace {

constexpr int SquareSide = 128;

template<typename Visit>
void ForEachSquare(const QRect& area, const Visit& visit)
{
    for (int y = area.top() / SquareSide * SquareSide; !area.isEmpty() && y <= area.bottom(); y += SquareSide)
        for (int x = area.left() / SquareSide * SquareSide; x <= area.right(); x += SquareSide)
            visit(x, y);
}

} // namespace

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
    ForEachSquare(area & m_touched, [&](int x, int y) {
        if (const auto square = m_original.find({x, y}); square != m_original.end())
            IP_CopyRect(square->second, square->second->GetRect(), pixels, QPoint(x, y) - area.topLeft());
    });
    return pixels;
}

bool CLiveStroke::KeepOriginal(const QRect& area)
{
    bool isKept = true;
    ForEachSquare(area, [&](int x, int y) {
        if (m_original.contains({x, y}))
            return;
        if (const CDIBPtr square = GetCurrent(QRect(x, y, SquareSide, SquareSide) & GetRect()))
            m_original[{x, y}] = square;
        else
            isKept = false;
    });
    return isKept;
}

bool CLiveStroke::Put(const CDIBPtr& patch, QPoint at)
{
    if (!patch)
        return false;
    const QRect area = QRect(at, patch->GetSize()) & GetRect();
    if (area.isEmpty())
        return true;
    if (!KeepOriginal(area) || !m_pDocument->WriteLayerPatch(LayerIndex(), m_target, patch, at))
        return false;
    m_touched |= area;
    return true;
}

void CLiveStroke::TakeBack()
{
    if (m_touched.isEmpty())
        return;
    m_pDocument->ChangeLayer(LayerIndex(), [this](CEMLayer& layer) {
        for (const auto& [corner, square] : m_original)
            layer.WritePatch(m_target, square, {corner.first, corner.second});
        layer.SetArchive(m_pArchive);
    });
    m_original.clear();
    m_touched = {};
}

std::optional<StrokePatches> CLiveStroke::Finish()
{
    StrokePatches patches{m_touched, GetOriginal(m_touched), GetCurrent(m_touched)};
    if (!m_touched.isEmpty() && (!patches.before || !patches.after)) {
        TakeBack();
        return {};
    }
    if (!m_touched.isEmpty())
        m_pArchive.reset();
    m_original.clear();
    m_touched = {};
    return patches;
}

} // namespace orv
