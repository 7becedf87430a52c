#include "Products/Mirell/Media/MediaFolders.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Products/Mirell/Trees/PictureFolders.h"

using Request = CDatabaseRequestManager;

bool ReadMediaFolders(const CDatabaseAccess& database, bool withMissing, const std::function<bool()>& cancelled,
    CollectionClass<CDBFolderRec>& folders)
{
    CollectionClass<CDBAssetTypeRec> types;
    if (!InsistUntil(cancelled, database, Request::GetAssetTypeList, types))
        return false;
    CDBIDSet wanted;
    for (const CDBAssetTypeRec& type : types)
        if (type.NAME == u"Image" || type.NAME == u"Media")
            wanted.insert(type.ASST_TP_ID);
    return InsistUntil(cancelled, database, Request::GetFolderListContainingAssetTypes, wanted, !withMissing, folders);
}

bool MarkLostFolders(CDataManager& data, const std::stop_token& quit)
{
    const CDatabaseAccess* const database = data.GetDatabase();
    CollectionClass<CDBFolderRec> folders;
    if (!database
        || !ReadMediaFolders(
            *database, false, [&] { return quit.stop_requested(); }, folders))
        return false;
    CDBSearchCriteria inLost{.masks = QStringLiteral(""),
        .flags = SearchFlag::SkipFolders,
        .resultFields = AssetField::NAME | AssetField::FolderPath | AssetField::ISORPHAN};
    for (const CDBFolderRec& folder : folders) {
        if (quit.stop_requested())
            return false;
        if (const DirEntryRefCountPtr entry = data.GetEntryForFolderId(folder.FOLDER_ID); entry && IsLost(*entry))
            inLost.folderIDs.Add(folder.FOLDER_ID);
    }
    if (inLost.folderIDs.IsEmpty())
        return false;
    CDirRefTable files;
    CRecordEntries entries(data);
    const bool isRead
        = database->Do(Request::StreamAssetList, inLost, [&](const CollectionClass<CDBAssetRec>& records) {
              for (const CDBAssetRec& record : records)
                  if (record.ISORPHAN != TriState::Yes)
                      files.Add(entries.GetEntry(record));
              return !quit.stop_requested();
          });
    return isRead && !MarkOrphans(files, quit).IsEmpty();
}
