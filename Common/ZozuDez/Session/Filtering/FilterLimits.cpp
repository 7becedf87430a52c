#include "Common/ZozuDez/Session/Filtering/FilterLimits.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Curves.h"
#include "Common/PImage/Filters/Blur/CMaskBlur.h"
#include "Common/PImage/Masks.h"

namespace orv {

int FeatherRadius(QSize picture, int percent)
{
    return AmountToRadius((percent + 0.001) / 100, DiagonalFraction(picture, 0.25)); // 0.29 * 100 is less than 29
}

CDIBPtr CFeatheredMask::Get(QSize size, const Progress& progress)
{
    const bool isFull = size == m_mask.GetSize();
    if (const std::lock_guard guard(m_lock); m_made[isFull] && m_made[isFull]->GetSize() == size)
        return m_made[isFull];
    CDIBPtr mask = isFull ? m_mask.GetVersion() : m_mask.GetScaled(size);
    if (mask && m_radius > 0) {
        CMaskBlurParams params;
        params.m_radius = m_radius;
        params.m_pixelScale = float(size.width()) / float(m_mask.GetSize().width());
        params.m_progress = progress;
        mask = CMaskBlur().Apply(mask, params);
    }
    const std::lock_guard guard(m_lock);
    return m_made[isFull] = mask;
}

std::optional<CDIBPtr> FilterLimits::BuildFilterMask(const CDIBPtr& source, const FilterRenderInfo& info) const
{
    std::vector<CDIBPtr> masks;
    if (selection) {
        const CDIBPtr whole = selection->Get(info.renderSize, info.progress);
        masks.push_back(whole && info.IsPartial() ? CopyPart(whole, info.region) : whole);
    }
    if (!brush.IsEmpty())
        masks.push_back(brush.GetRect(info.renderSize, info.region));
    if (targeting.makeMask)
        masks.push_back(targeting.makeMask(source));
    if (options.channel == ChannelMode::Edges) {
        CChannelMapParams edges;
        edges.m_channel = ChannelMode::Edges;
        masks.push_back(CChannelMap().Apply(source, edges));
    }

    CDIBPtr all;
    for (const CDIBPtr& mask : masks) {
        if (!source->IsSameSize(mask))
            return {};
        all = all ? IP_MultiplyMasks(all, mask) : IP_ConvertPixelFormat(mask, FormatGray8);
        if (!all)
            return {};
    }
    return all;
}

} // namespace orv
