// CImageCache: the thumbnails that windows show. Made on worker threads, kept in memory within a budget.
//
//     m_cache.Want(visibleThenNear, box);                          // whenever the view scrolls: replaces the last wish
//     if (const auto picture = m_cache.Lookup(entry, box)) ...     // while painting: never waits
//     OnMsg<ThumbnailsReadyMsg>([this](auto&) { paint m_cache.TakeReady() again; });
//
// A thumbnail comes from the catalog when it has a current one, else from the file, and then goes into the catalog.
#pragma once

#include "Common/Catalog/Browse/BrowseListener.h"
#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QImage>

namespace orv {
class CColorManager;
}

struct ThumbnailsReadyMsg { };

class CImageCache {
public:
    // Budget 0: a share of the machine's memory. Of what was wanted last, all stays.
    explicit CImageCache(BrowseListener listener, size_t budgetInBytes = 0);
    ~CImageCache(); // stops the work

    void Want(const CDirRefTable& entries, QSize box);
    void SetColours(std::shared_ptr<orv::CColorManager> colours); // of the screen they are for; without: sRGB

    struct Thumbnail {
        QImage image;         // fits into the box; null: there is none, show the icon
        bool isFinal = false; // false: a smaller one, shown until the right one comes
    };
    // Nothing: not known yet.
    [[nodiscard]] std::optional<Thumbnail> Lookup(const DirEntryRefCountPtr& entry, QSize box) const;

    // What got ready since the last call. One message announces all of it.
    CDirRefTable TakeReady();

    // For workers that need one picture: makes it when there is none. Null when the entry can't have one.
    QImage GetThumbnail(const DirEntryRefCountPtr& entry, QSize box, const std::stop_token& quit = {});

    void RemoveEntry(const DirEntryRefCountPtr& entry); // its file changed: the old one shows until the next is made
    void RemoveBelow(const QString& folder);            // the same for all in it
    void Clear();

private:
    class Private;
    std::shared_ptr<Private> m_pPrivate;
};
