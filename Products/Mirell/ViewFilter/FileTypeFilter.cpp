#include "Products/Mirell/ViewFilter/FileTypeFilter.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"

#include <unordered_set>

FileTypeFilter::FileTypeFilter(orv::COptions& options)
{
    const auto list = options.Get<orv::CFileListOptions>().Lock();
    m_allFiles = list->showAllFiles;
    m_images = list->showImageFiles;
    m_documents = list->showDocumentFiles;
    m_pdf = list->showPdfFiles;
    m_media = list->showMediaFiles;
    m_archives = list->showArchiveFiles;
    m_folders = list->showFolders;
    m_hidden = list->showHiddenFiles;
    m_thm = list->showThmFiles;
    m_xmp = list->showXmpFiles;
    m_orphans = list->showOrphanFiles;
    m_viewBy = list->viewByRating;
    if (m_viewBy == static_cast<int>(ViewBy::Category))
        m_category = list->viewByCategoryID;
    if (m_viewBy == static_cast<int>(ViewBy::Collection))
        m_collection = list->viewByCollectionID;
    m_label = CColorLabelMapper::GetLabelName(m_viewBy - static_cast<int>(ViewBy::FirstLabel) + 1);
}

void FileTypeFilter::ShowAllOfTheseKinds()
{
    m_viewBy = static_cast<int>(ViewBy::Everything);
    m_category = m_collection = 0;
    m_label.clear();
    m_orphans = true;
}

bool FileTypeFilter::Shows(const IDirEntry& entry) const
{
    if ((!m_hidden && entry.IsHidden()) || (!m_orphans && entry.IsOrphan()) || !FitsViewBy(entry))
        return false;
    if (entry.IsFolder())
        return !m_picturesAndFilms && (m_allFiles || m_folders);

    const QString name = entry.GetName();
    const auto dot = name.lastIndexOf(u'.');
    const QString extension = dot < 0 ? QString() : name.mid(dot + 1).toLower();
    if ((!m_thm && extension == u"thm") || (!m_xmp && extension == u"xmp"))
        return false;
    if (m_picturesAndFilms)
        return !entry.IsArchive() && !entry.IsDocumentFormat() && (entry.IsImage() || entry.IsMedia());
    return m_allFiles || ShowsType(entry, extension);
}

bool FileTypeFilter::ShowsType(const IDirEntry& entry, const QString& extension) const
{
    if (entry.IsArchive())
        return m_archives;
    if (entry.IsMedia())
        return m_media;
    if (entry.IsDocumentFormat())
        return extension == u"pdf" ? m_pdf : m_documents;
    return (m_images && entry.IsImage()) || extension == u"xmp";
}

bool FileTypeFilter::FitsViewBy(const IDirEntry& entry) const
{
    if (m_viewBy == static_cast<int>(ViewBy::Everything))
        return true;
    if (entry.IsFolder())
        return false;
    if (m_viewBy >= 0 && m_viewBy <= 5)
        return entry.GetRating() == m_viewBy;
    if (!m_label.isEmpty())
        return entry.GetLabel().compare(m_label, Qt::CaseInsensitive) == 0;
    switch (static_cast<ViewBy>(m_viewBy)) {
    case ViewBy::Rated:
        return entry.GetRating() > 0;
    case ViewBy::Tagged:
        return entry.IsTagged();
    case ViewBy::NotTagged:
        return !entry.IsTagged();
    case ViewBy::Uncategorized:
        return !entry.IsCategorized();
    case ViewBy::NoLabel:
        return entry.GetLabel().isEmpty();
    case ViewBy::AnyLabel:
        return !entry.GetLabel().isEmpty();
    case ViewBy::NoKeywords:
        return !entry.HasKeywords();
    case ViewBy::InNoCollection:
        return !entry.IsInCollection();
    default:
        return true;
    }
}

CDirRefTable FileTypeFilter::Filter(const CDirRefTable& entries) const
{
    if (AsksCatalog() && !entries.IsEmpty() && entries[0]->GetDataManager()->GetDatabase()) {
        using namespace AssetField;
        if (!CDirRefTable(entries).LoadRecords(
                *entries[0]->GetDataManager(), RATING | LABEL | TAGGED | Memberships | ISORPHAN))
            qWarning("the catalog doesn't tell ratings and labels: the filter goes by what is known");
    }
    const CDirRefTable shown = entries.Filter([this](const IDirEntry& entry) { return Shows(entry); });
    if ((m_category <= 0 && m_collection <= 0) || shown.IsEmpty())
        return shown;

    CatalogQuery query;
    if (m_category > 0)
        query.categories = {m_category};
    else
        query.collections = {m_collection};
    std::unordered_set<uint32_t> members;
    const CatalogResult result
        = RunCatalogQuery(*shown[0]->GetDataManager(), query, {}, [&](const CDirRefTable& found) {
              for (const DirEntryRefCountPtr& entry : found)
                  members.insert(entry->GetUniqueID());
              return true;
          });
    if (result != CatalogResult::Done)
        CCatalogAnswers::NoteMissing(); // so that the list says why it lacks some
    return shown.Filter([&](const IDirEntry& entry) { return members.contains(entry.GetUniqueID()); });
}
