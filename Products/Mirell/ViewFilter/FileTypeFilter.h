// FileTypeFilter: which kinds of files the file list shows, as CFileListOptions says.
//
// A value with a copy of the settings: browse threads take one along.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

namespace orv {
class COptions;
}

class FileTypeFilter {
public:
    explicit FileTypeFilter(orv::COptions& options);

    // For dates of the calendar: what it counts, whatever kinds of files the list shows elsewhere.
    void ShowPicturesAndFilms() { m_picturesAndFilms = true; }

    // Whatever the catalog says.
    void ShowAllOfTheseKinds();

    [[nodiscard]] bool Shows(const IDirEntry& entry) const;
    // Ratings, labels and the like only the catalog knows: then Filter waits for it.
    [[nodiscard]] bool AsksCatalog() const { return m_viewBy != -1 || !m_orphans; }
    [[nodiscard]] CDirRefTable Filter(const CDirRefTable& entries) const;

private:
    [[nodiscard]] bool ShowsType(const IDirEntry& entry, const QString& extension) const;
    [[nodiscard]] bool FitsViewBy(const IDirEntry& entry) const;

    bool m_allFiles, m_images, m_documents, m_pdf, m_media, m_archives;
    bool m_folders, m_hidden, m_thm, m_xmp, m_orphans;
    bool m_picturesAndFilms = false;
    int m_viewBy;
    int64_t m_category = 0, m_collection = 0;
    QString m_label; // when only pictures with this label are shown
};

// "ViewByRating" of CFileListOptions: only pictures of this kind are shown.
enum class ViewBy : int {
    Everything = -1,
    NotRated = 0, // 1 to 5: with this rating
    Rated = 6,
    Tagged = 7,
    NotTagged = 8,
    Uncategorized = 9,
    Category = 10, // "ViewByCategoryID"
    NoLabel = 11,
    FirstLabel = 12, // 12 to 16: with the labels 1 to 5
    AnyLabel = 17,
    NoKeywords = 18,
    InNoCollection = 19,
    Collection = 20, // "ViewByCollectionID"
};
