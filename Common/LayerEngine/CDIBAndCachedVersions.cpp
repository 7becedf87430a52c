#include "Common/LayerEngine/CDIBAndCachedVersions.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/Private/Reduce.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Scaling.h"

namespace orv {

namespace {

constexpr size_t KeptSizes = 2;
constexpr size_t KeptChanges = 256; // more patches than fall between two frames

uint64_t NewStamp()
{
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

CDIBPtr AtDepth(const CDIBPtr& dib, PixelDepth depth)
{
    if (!dib || depth == PixelDepth::Full || !dib->Is16BitPerChannel())
        return dib;
    return IP_ConvertPixelFormat(dib, dib->HasAlpha() ? FormatBGRA32 : FormatGray8);
}

CDIBPtr Scale(const CDIBPtr& master, QSize size)
{
    if (const auto blank = WhichBlank(master))
        return GetBlankPixels(size, master->GetPixelFormat(), *blank);
    if (CanReduce(*master) && size.width() <= master->GetWidth() && size.height() <= master->GetHeight())
        return ReduceOnAllCores(*master, size);
    return IP_Resize(master, size, ResizeKind::Average);
}

} // namespace

struct CDIBAndCachedVersions::Shared {
    struct Change {
        uint64_t stampBefore;
        QRect area;
    };

    CDIBPtr master;
    uint64_t stamp = NewStamp();
    std::deque<Change> changes;

    std::mutex lock; // guards the three below
    CDIBPtr lowDepth, thumbnail;
    std::deque<CDIBPtr> scaled; // the last that was asked for comes first
};

CDIBAndCachedVersions::CDIBAndCachedVersions(CDIBPtr master)
{
    if (master) {
        m_pShared = std::make_shared<Shared>();
        m_pShared->master = std::move(master);
    }
}

QSize CDIBAndCachedVersions::GetSize() const
{
    return m_pShared ? m_pShared->master->GetSize() : QSize(0, 0);
}

uint64_t CDIBAndCachedVersions::GetStamp() const
{
    return m_pShared ? m_pShared->stamp : 0;
}

CDIBPtr CDIBAndCachedVersions::GetVersion(PixelDepth depth) const
{
    if (!m_pShared)
        return {};
    if (depth == PixelDepth::Full || !m_pShared->master->Is16BitPerChannel())
        return m_pShared->master;
    const std::lock_guard guard(m_pShared->lock);
    if (!m_pShared->lowDepth)
        m_pShared->lowDepth = AtDepth(m_pShared->master, depth);
    return m_pShared->lowDepth;
}

CDIBPtr CDIBAndCachedVersions::GetScaled(QSize size, PixelDepth depth) const
{
    if (!m_pShared || size.isEmpty())
        return {};
    if (size == GetSize())
        return GetVersion(depth);

    const std::lock_guard guard(m_pShared->lock);
    auto& kept = m_pShared->scaled;
    const bool isDeep = depth == PixelDepth::Full && m_pShared->master->Is16BitPerChannel();
    const auto found = std::ranges::find_if(
        kept, [&](const CDIBPtr& dib) { return dib->GetSize() == size && dib->Is16BitPerChannel() == isDeep; });
    CDIBPtr result = found != kept.end() ? *found : AtDepth(Scale(m_pShared->master, size), depth);
    if (result) {
        std::erase(kept, result);
        kept.push_front(result);
        kept.resize(std::min(kept.size(), KeptSizes));
    }
    return result;
}

CDIBPtr CDIBAndCachedVersions::GetRect(QSize size, const QRect& part, PixelDepth depth) const
{
    if (part.isEmpty())
        return {};
    if (part == QRect({}, size))
        return GetScaled(size, depth);
    return size == GetSize() ? AtDepth(CopyPart(GetVersion(), part), depth) : CopyPart(GetScaled(size, depth), part);
}

CDIBPtr CDIBAndCachedVersions::GetThumbnail(int longerSide) const
{
    if (!m_pShared || longerSide <= 0)
        return {};
    const QSize size
        = QSizeF(GetSize()).scaled(longerSide, longerSide, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    const std::lock_guard guard(m_pShared->lock);
    if (!m_pShared->thumbnail || m_pShared->thumbnail->GetSize() != size)
        m_pShared->thumbnail = Scale(m_pShared->master, size);
    return m_pShared->thumbnail;
}

bool CDIBAndCachedVersions::Change(const QRect& area, const std::function<bool(const CDIBPtr&)>& change)
{
    if (!m_pShared)
        return false;
    auto next = std::make_shared<Shared>();
    const bool isOurs = m_pShared.use_count() == 1 && !CDIBFactory::IsShared(m_pShared->master);
    const CDIBPtr& master = m_pShared->master;
    next->master = isOurs                    ? master
        : WhichBlank(master) == Blank::Clear ? MakeClearPixels(GetSize(), master->GetPixelFormat())
                                             : CDIBFactory::GetInstance()->Clone(master);
    if (!next->master || !change(next->master))
        return false;
    next->changes = m_pShared->changes;
    next->changes.push_back({m_pShared->stamp, area & master->GetRect()});
    if (next->changes.size() > KeptChanges)
        next->changes.pop_front();
    m_pShared = std::move(next);
    return true;
}

bool CDIBAndCachedVersions::WritePatch(const CDIBPtr& patch, QPoint at)
{
    return patch && Change({at, patch->GetSize()}, [&](const CDIBPtr& pixels) {
        return IP_CopyRect(patch, patch->GetRect(), pixels, at);
    });
}

std::optional<QRect> CDIBAndCachedVersions::GetChangeSince(uint64_t stamp) const
{
    QRect area;
    if (stamp == GetStamp())
        return area;
    for (size_t i = m_pShared ? m_pShared->changes.size() : 0; i-- > 0;) {
        area |= m_pShared->changes[i].area;
        if (m_pShared->changes[i].stampBefore == stamp)
            return area;
    }
    return {};
}

} // namespace orv
