// CReadAhead: decodes the pictures around the one that is seen, so that the next key shows them at once.
//
// It works only when told to, one picture after the other, at the size of the view. User-interface thread only.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/RImage/View/CPageLoader.h"

#include <deque>

class CReadAhead {
public:
    struct Picture {
        DirEntryRefCountPtr entry;
        std::shared_ptr<orv::Image> image;
        orv::ViewPage page;
    };

    explicit CReadAhead(const orv::UiPort& ui, size_t memoryLimit = 256 << 20); // in bytes

    // Prepares these, the most wanted first, and forgets all others. `like` tells size and display.
    void Want(const CDirRefTable& entries, const orv::PageOrder& like);
    void Stop();

    // Hands a picture out; nothing when it isn't ready. Keep takes one back that is still wanted soon.
    [[nodiscard]] std::optional<Picture> Take(const DirEntryRefCountPtr& entry);
    // The one that is being decoded just now, for ImageView::Expect. Without a loader: it isn't this one.
    [[nodiscard]] orv::EarlyPage TakeUnfinished(const DirEntryRefCountPtr& entry);
    [[nodiscard]] bool IsLoading(const DirEntryRefCountPtr& entry) const { return entry && m_loading.entry == entry; }
    void Keep(Picture picture);
    void Forget(const DirEntryRefCountPtr& entry); // its file changed
    void Clear();

private:
    void LoadNext();
    void OnLoaded(const orv::ViewPage& page);
    [[nodiscard]] size_t Bytes() const;

    const orv::UiPort m_ui;
    const size_t m_memoryLimit;
    orv::PageOrder m_like;
    std::deque<DirEntryRefCountPtr> m_wanted;
    Picture m_loading;
    std::vector<Picture> m_ready;
    std::unique_ptr<orv::CPageLoader> m_loader; // made when it is needed. Last: its thread ends first
};
