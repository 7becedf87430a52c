// Records follow files that were moved or renamed.
#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/Private/CDBFolderPath.h"
#include "Common/Catalog/Records/WaitingName.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"

#include <algorithm>

using enum CatalogResult;

namespace {

constexpr AssetField::Mask s_facts = AssetField::SIZE | AssetField::FTMODIFIED | AssetField::FTCREATED;
constexpr int s_mostRows = 48; // of one time or name: an unpacked archive may have thousands

// Sticks and many servers keep dates in steps, rounded down.
bool IsRoundedSameTime(FileTime one, FileTime other)
{
    const uint64_t earlier = std::min(Milliseconds(one), Milliseconds(other));
    const uint64_t later = std::max(Milliseconds(one), Milliseconds(other));
    return earlier == later / 10 * 10 || earlier == later / 1000 * 1000 || earlier == later / 2000 * 2000;
}

// A move keeps the name, a new name keeps the time of birth, and both keep the contents. For a record that waits under
// another name these have to agree: files that were copied together may be born in one millisecond. Some tools that
// give a picture a new name also set its time of change: then its size has to do. When it was edited as well, the
// moment in which it was taken tells.
bool IsLike(const CDBAssetRec& file, const CDBAssetRec& asset, bool sameName)
{
    const bool sameContents
        = file.SIZE > 0 && file.SIZE == asset.SIZE && SameTimeInMilliseconds(file.FTMODIFIED, asset.FTMODIFIED);
    const bool sameBirth = SameTimeInMilliseconds(file.FTCREATED, asset.FTCREATED)
        && (sameContents || !IsFileTimeEmpty(file.FTCREATED)); // some disks don't tell it
    if (sameBirth && file.SIZE > 0 && file.SIZE == asset.SIZE)
        return true;
    if (!IsFileTimeEmpty(file.EXIFDATE) && SameTimeInMilliseconds(file.EXIFDATE, asset.EXIFDATE))
        return true;
    return sameContents + sameBirth + sameName >= 2 && (sameContents || file.NAME == asset.NAME);
}

} // namespace

CatalogResult CDBAssetInterface::MoveAsset(CDBAssetRec& record)
{
    if (record.NAME.isEmpty())
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    using namespace AssetField;
    record.ISORPHAN = TriState::No;
    if (!(record.ChangedFields & ISREMOTE))
        record.ISREMOTE = TriState::No; // it may have waited for its file
    record.ChangedFields |= FOLDER_ID | NAME | FILE_TP_ID | ISORPHAN | ISREMOTE;
    return Tables().Get<CDBAssetTable>().MoveRecord(record);
}

CatalogResult CDBAssetInterface::FindAssetsLike(
    const std::vector<CDBAssetRec>& files, std::vector<std::vector<CDBAssetRec>>& alike)
{
    using namespace AssetField;
    auto& assets = Tables().Get<CDBAssetTable>();
    CDBFolderPath paths(Tables());
    alike.assign(files.size(), {});
    CDBAssetRec asset;
    for (size_t i = 0; i < files.size(); ++i) {
        const QString name = GetFileName(files[i]);
        int rows = 0;
        const auto look = [&] {
            assets.ReadAssetFields(asset, s_facts | NAME | EXIFDATE);
            const bool sameName = name == GetFileName(asset);
            if (sameName && IsRoundedSameTime(files[i].FTMODIFIED, asset.FTMODIFIED))
                asset.FTMODIFIED = files[i].FTMODIFIED;
            const auto isIt = [&](const CDBAssetRec& found) { return found.ASSET_ID == asset.ASSET_ID; };
            if (IsLike(files[i], asset, sameName) && std::ranges::none_of(alike[i], isIt)) {
                constexpr Mask fields = s_facts | NAME | FolderPath | EXIFDATE | WIDTH | HEIGHT | ORVDBUPOFF | TAGGED
                    | FACEEBDPD | IMGEDITED | DEVELOPED;
                CDBAssetRec& found = alike[i].emplace_back();
                assets.ReadAssetFields(found, fields);
                found.FTMODIFIED = asset.FTMODIFIED;
            }
            return ++rows < s_mostRows ? Success : NotFound;
        };
        if (!IsFileTimeEmpty(files[i].FTMODIFIED))
            CATALOG_TRY(IgnoreNotFound(assets.VisitModifiedAt(files[i].FTMODIFIED, look)));
        rows = 0;
        if (!IsFileTimeEmpty(files[i].FTCREATED))
            CATALOG_TRY(IgnoreNotFound(assets.VisitBornAt(files[i].FTCREATED, look)));
        rows = 0;
        if (!IsFileTimeEmpty(files[i].EXIFDATE))
            CATALOG_TRY(IgnoreNotFound(assets.VisitTakenAt(files[i].EXIFDATE, look)));
        for (const QString& beginning : {name, name.left(name.lastIndexOf(u'.')) + u'~'}) {
            rows = 0;
            CATALOG_TRY(IgnoreNotFound(assets.VisitNames(beginning, look)));
        }
        for (CDBAssetRec& found : alike[i])
            CATALOG_TRY(paths.Complete(found, FolderPath));
    }
    return Success;
}
