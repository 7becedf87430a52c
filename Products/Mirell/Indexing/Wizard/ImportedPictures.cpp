#include "Products/Mirell/Indexing/Wizard/ImportedPictures.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Indexing/Wizard/CCatalogScan.h"
#include "Products/Mirell/Shell/IManageHost.h"

using namespace Qt::StringLiterals;

namespace {

orv::RegKey OpenWishes()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\ReadAgain"_s};
}

// Those with a picture that no scan has read since it was imported. Nothing: the catalog can't tell just now.
std::optional<CDirRefTable> FindTheirFolders(CDataManager& data)
{
    CDatabaseAccess* const database = data.GetDatabase();
    CDirRefTable folders;
    std::unordered_set<int64_t> known;
    CRecordEntries entries(data);
    const CDBSearchCriteria pictures{.masks = u""_s,
        .flags = SearchFlag::SkipFolders,
        .resultFields = AssetField::NAME | AssetField::FolderPath | AssetField::IMAGE_TYPE | AssetField::HASEXIFSCN};
    const auto take = [&](const CollectionClass<CDBAssetRec>& records) {
        for (const CDBAssetRec& record : records)
            if (record.IMAGE_TYPE > 0 && record.HASEXIFSCN != TriState::Yes && known.insert(record.FOLDER_ID).second)
                if (const DirEntryRefCountPtr picture = entries.GetEntry(record);
                    picture && picture->GetParent() && !picture->GetParent()->IsOnUnmountedVolume())
                    folders.Add(picture->GetParent());
        return true;
    };
    if (!database || !database->Do(CDatabaseRequestManager::StreamAssetList, pictures, take))
        return {};
    return folders;
}

} // namespace

void ReadImportedPicturesAgain(const QString& catalogPath)
{
    OpenWishes().SetDWORD(catalogPath, 1);
}

void GoOnReadingImportedPictures(IManageHost& host, QObject* owner)
{
    CDataManager& data = *host.GetDataManager();
    const QString catalog = data.GetCatalogPath();
    if (!OpenWishes().QueryValue(catalog))
        return;
    CModeFrameWnd* const frame = host.GetFrameWnd();
    frame->Workers().Start(
        u"Imported pictures"_s, [=, &host, &data, owner = QPointer(owner), port = frame->Port()](auto&) {
            const auto found = FindTheirFolders(data);
            if (!found)
                return; // the next start tries again
            CBrowseParam folders;
            folders.entries = *found;
            port.Post([=, &host, &data] {
                if (!owner)
                    return;
                auto* const scan = new CCatalogScan(*frame, data, {folders}, MakeScanParam(*host.GetOptions()));
                scan->SetNoted();
                scan->ShowInStatusBar();
                QObject::connect(scan, &CCatalogScan::Advanced, owner, [scan, catalog] {
                    if (scan->GetState().isComplete)
                        OpenWishes().DeleteValue(catalog);
                });
            });
        });
}
