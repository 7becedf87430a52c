#include "Products/Mirell/PictureView/CReadAhead.h"

#include <numeric>

using namespace orv;

CReadAhead::CReadAhead(const UiPort& ui, size_t memoryLimit)
    : m_ui(ui)
    , m_memoryLimit(memoryLimit)
{
}

size_t CReadAhead::Bytes() const
{
    return std::accumulate(
        m_ready.begin(), m_ready.end(), size_t(0), [](size_t sum, const Picture& p) { return sum + p.page.Bytes(); });
}

void CReadAhead::Want(const CDirRefTable& entries, const PageOrder& like)
{
    if (like.box != m_like.box || like.colours != m_like.colours || like.useRawPreview != m_like.useRawPreview)
        Clear();
    m_like = like;
    m_like.animate = false; // the first frame
    std::erase_if(m_ready, [&](const Picture& picture) { return entries.Find(picture.entry) < 0; });
    m_wanted.clear();
    for (const auto& entry : entries)
        if (entry != m_loading.entry
            && std::ranges::none_of(m_ready, [&](const Picture& picture) { return picture.entry == entry; }))
            m_wanted.push_back(entry);
    if (m_loading.entry && entries.Find(m_loading.entry) < 0) {
        m_loader->Stop();
        m_loading = {};
    }
    if (!m_loading.entry)
        LoadNext();
}

void CReadAhead::LoadNext()
{
    m_loading = {};
    if (m_wanted.empty() || Bytes() >= m_memoryLimit)
        return;
    m_loading.entry = m_wanted.front();
    m_wanted.pop_front();
    m_loading.image = OpenImageShared(m_loading.entry->GetPath());
    PageOrder order = m_like;
    order.image = m_loading.image;
    if (!m_loader)
        m_loader = std::make_unique<CPageLoader>(m_ui, [this](const ViewPage& page) { OnLoaded(page); });
    m_loader->Load(std::move(order));
}

void CReadAhead::OnLoaded(const ViewPage& page)
{
    if (!m_loading.entry)
        return;
    if (Bytes() + page.Bytes() > m_memoryLimit)
        return Stop(); // the more wanted ones are there
    if (!page.isComplete)
        return;
    if (page.error == 0) {
        m_loading.page = page;
        m_ready.push_back(std::move(m_loading));
    }
    LoadNext();
}

void CReadAhead::Stop()
{
    if (m_loader)
        m_loader->Stop();
    m_wanted.clear();
    m_loading = {};
}

std::optional<CReadAhead::Picture> CReadAhead::Take(const DirEntryRefCountPtr& entry)
{
    const auto found = std::ranges::find(m_ready, entry, &Picture::entry);
    if (found == m_ready.end())
        return {};
    Picture picture = std::move(*found);
    m_ready.erase(found);
    return picture;
}

EarlyPage CReadAhead::TakeUnfinished(const DirEntryRefCountPtr& entry)
{
    if (!entry || entry != m_loading.entry || entry->IsAnimatedFormat()) // of those only one frame would come
        return {};
    m_wanted.clear();
    return {std::exchange(m_loading, {}).image, m_like.box, std::move(m_loader)};
}

void CReadAhead::Keep(Picture picture)
{
    if (picture.page.isComplete && picture.page.error == 0 && picture.page.HasPixels() && !picture.page.isAnimated
        && picture.page.page == 0 && Bytes() + picture.page.Bytes() <= m_memoryLimit)
        m_ready.push_back(std::move(picture));
}

void CReadAhead::Forget(const DirEntryRefCountPtr& entry)
{
    std::erase_if(m_ready, [&](const Picture& picture) { return picture.entry == entry; });
    if (entry && entry == m_loading.entry)
        Stop();
}

void CReadAhead::Clear()
{
    Stop();
    m_ready.clear();
}
