// Lists of assets, and changes of many at once.
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/XBase/Relate4.h"

#include <algorithm>
#include <cmath>

using enum CatalogResult;

namespace {

constexpr size_t s_browsePlaces = 11;

} // namespace

CatalogResult CDBAssetTable::VisitFolder(int64_t folderID, const Visitor& visit)
{
    return VisitRows("F_ID_TAG", folderID, visit);
}

CatalogResult CDBAssetTable::VisitFileType(int64_t fileTypeID, const Visitor& visit)
{
    return VisitRows("FTYPID_TAG", fileTypeID, visit);
}

CatalogResult CDBAssetTable::VisitTagged(const Visitor& visit)
{
    return VisitRows("TAGGEDTAG", 1, visit);
}

CatalogResult CDBAssetTable::VisitQueued(const Visitor& visit)
{
    return VisitRows("QUEUED_TAG", 1, visit);
}

CatalogResult CDBAssetTable::VisitOfflineEdits(bool pending, const Visitor& visit)
{
    return VisitRows("DBUPOFFTAG", pending ? 1 : -1, visit);
}

CatalogResult CDBAssetTable::VisitNames(const QString& beginning, const Visitor& visit)
{
    return VisitRows("NAME_TAG", UpperUtf8(beginning), visit);
}

CatalogResult CDBAssetTable::VisitFilter(const std::string& filter, const std::set<int64_t>& subTableIDs,
    xbase::IdSet& assetIDs, xbase::IdSet& folderIDs, const Visitor& visit)
{
    xbase::Relate4 relation(Data());
    for (const int64_t tableID : subTableIDs) {
        xbase::Data4& table = m_subTables.at(tableID)->Data();
        if (!relation.createSlave(table, "ASSET_ID", table.tag("ID_ND_TAG")))
            return m_core.CheckKitError();
    }
    for (const auto& [set, column] : {std::pair(&assetIDs, "ASSET_ID"), std::pair(&folderIDs, "FOLDER_ID")}) {
        if (set->all)
            continue;
        xbase::Relate4* ids = relation.createSlave(*set, column);
        if (!ids)
            return m_core.CheckKitError();
        ids->errorAction(xbase::SkipMaster);
    }
    return VisitRelation(relation, filter, visit);
}

CatalogResult CDBAssetTable::GetAssetIDsForEmbedPending(CDBIDVector& catalogData, CDBIDVector& faces, CDBIDVector& both)
{
    // Two short tags in place of a walk over the whole table
    CATALOG_TRY(VisitRows("DBUPOFFTAG", 1, [&] {
        if (Get<int64_t>("FILE_TP_ID") != FolderItemType)
            (Get<TriState>("FACEEBDPD") == TriState::Yes ? both : catalogData).Add(CurrentID());
    }));
    return VisitRows("FACEEPTAG", 1, [&] {
        if (Get<int64_t>("FILE_TP_ID") != FolderItemType && Get<TriState>("ORVDBUPOFF") != TriState::Yes)
            faces.Add(CurrentID());
    });
}

CatalogResult CDBAssetTable::GetRatingStatusList(const CDBIDVector& assetIDs, std::map<int32_t, int32_t>& status)
{
    std::map<int32_t, size_t> count;
    for (const int64_t assetID : assetIDs) {
        CATALOG_TRY(SeekID(assetID));
        ++count[Get<int32_t>("RATING")];
    }
    for (const auto& [rating, assets] : count)
        status[rating] = assets == assetIDs.GetCount() ? 2 : 1;
    return Success;
}

bool CDBAssetTable::HasFieldValue(const CDBFieldSetFieldRec& field)
{
    switch (field.DATA_TYPE) {
    case FieldKind::Integer:
    case FieldKind::ID:
    case FieldKind::Double:
    case FieldKind::SingleLookupList:
        return std::abs(Get<double>(field.COL_NAME)) > 0.000005;
    case FieldKind::DateTime:
        return !IsFileTimeEmpty(Get<FileTime>(field.COL_NAME));
    case FieldKind::String:
    case FieldKind::Memo:
        return !Get<QString>(field.COL_NAME).isEmpty();
    case FieldKind::MultiLookupList:
    case FieldKind::MultiStringList: {
        CDBIDVector items;
        return Succeeded(Tables().Get<CDBLookupValueItemTable>().GetValues(CurrentID(), field.FLD_SET_ID, items))
            && !items.IsEmpty();
    }
    case FieldKind::Boolean:
    case FieldKind::BinaryMemo:
    case FieldKind::Rational:
        return false; // they always hold something
    }
    return false;
}

void CDBAssetTable::ReadBrowseFields(CDBAssetBasicRec& record, const std::vector<std::string>& columns)
{
    using namespace AssetField;
    ReadAssetFields(record, FOLDER_ID | FILE_TP_ID | NAME | SORT_ORDER);
    for (size_t place = 0; place < columns.size(); ++place) {
        if (columns[place].empty())
            continue;
        xbase::Field4& field = Field(columns[place]);
        if (place == 0)
            ReadField(field, record.BrowseNumber);
        else if (place < 3)
            ReadField(field, record.BrowseDates[place - 1]);
        else if (place == 3)
            ReadField(field, record.BrowseText);
        else
            ReadField(field, record.BrowseIntegers[place - 4]);
    }
}

CatalogResult CDBAssetTable::GetBrowseColumns(const CDBIDVector& fieldIDs, std::vector<std::string>& columns)
{
    for (size_t place = 0; place < std::min(fieldIDs.GetCount(), s_browsePlaces); ++place) {
        const int64_t fieldID = fieldIDs.GetAt(place);
        const CDBFieldSetFieldRec* field = fieldID ? Tables().Get<CDBFieldSetFieldTable>().Find(fieldID) : nullptr;
        if (fieldID && !field)
            return NotFound;
        if (field && (field->FS_TABL_ID != FieldInAsset || field->DATA_TYPE >= FieldKind::BinaryMemo))
            return BadArgument;
        columns.push_back(field ? field->COL_NAME : std::string());
    }
    return Success;
}

CatalogResult CDBAssetTable::GetBrowseInfo(
    int64_t assetID, const std::vector<std::string>& columns, CDBAssetBasicRec& record)
{
    CATALOG_TRY(SeekID(assetID));
    ReadBrowseFields(record, columns);
    return Success;
}

QString CDBAssetTable::GetText(const CDBFieldSetFieldRec& field, int64_t assetID)
{
    if (field.FS_TABL_ID == FieldInAsset)
        return Get<QString>(field.COL_NAME);
    CDBSubTableBase* table = GetSubTable(field.FS_TABL_ID);
    return table ? table->GetText(field, assetID) : QString();
}

CatalogResult CDBAssetTable::GetAutoCategoryItems(const CDBFieldSetFieldRec& field, QStringList& values)
{
    std::map<std::string, QString> texts; // by the text in capitals, which is also their order
    std::map<double, QString> numbers;    // 0 is what nobody knows
    const auto collect = [&](xbase::Data4& data) {
        xbase::Field4& column = *data.field(field.COL_NAME);
        if (field.DATA_TYPE == FieldKind::Integer) {
            if (const int number = column.asInt(); number != 0 && !numbers.contains(number))
                numbers.emplace(number, QString::number(number));
        } else if (field.DATA_TYPE == FieldKind::Rational) {
            if (const double number = column.asDouble(); number > 0 && !numbers.contains(number))
                numbers.emplace(number,
                    QStringLiteral("%1/%2")
                        .arg(data.field(field.COL_NAME + "-N")->asInt())
                        .arg(data.field(field.COL_NAME + "-D")->asInt()));
        } else if (const QString value = ReadText(column); !value.trimmed().isEmpty()) {
            texts.try_emplace(UpperUtf8(value), value);
        }
    };
    if (field.FS_TABL_ID == FieldInAsset) {
        CATALOG_TRY(VisitAll("ID_ND_TAG", [&] { collect(Data()); }));
    } else if (CDBSubTableBase* table = GetSubTable(field.FS_TABL_ID)) {
        xbase::Data4& data = table->Data();
        data.tagSelect(data.tag("ID_ND_TAG"));
        int status = data.top();
        for (; status == xbase::Done; status = data.skip())
            collect(data);
        CATALOG_TRY(Map(status));
    }
    for (const auto& [upper, value] : texts)
        values.append(value);
    for (const auto& [number, value] : numbers)
        values.append(value);
    return Success;
}

CatalogResult CDBAssetTable::UpdateFileAndImageTypes(const CDBUpdateFileAndImageTypeRec& changes)
{
    for (const auto& [fileTypeID, byExtension] : changes) {
        CATALOG_TRY(ChangeRows("FTYPID_TAG", fileTypeID, [&] {
            const QString name = CurrentName();
            const auto change = byExtension.find(name.mid(name.lastIndexOf(u'.') + 1).toUpper());
            if (change == byExtension.end())
                return;
            if (!change->second.onlyRead && Get<int64_t>("IMAGE_TYPE") == 0 && Get<int32_t>("WIDTH") == 0) {
                Set("LMTSCNCMPL", FileTime::None); // nothing could read it until now: the next scan does,
                Set("LMTFACESCN", FileTime::None); // and looks for faces
            }
            if (!change->second.onlyRead || Get<int64_t>("IMAGE_TYPE") != 0)
                Set("IMAGE_TYPE", change->second.imageTypeID);
            Set("FILE_TP_ID", change->second.newFileTypeID);
        }));
    }
    return Success;
}

CatalogResult CDBAssetTable::ExpandAssetSelection(const CDBIDVector& assetIDs, CDBIDVector& expanded)
{
    expanded.Clear();
    CDBIDSet seen;
    const auto take = [&] {
        if (seen.insert(CurrentID()).second)
            expanded.Add(CurrentID());
        return Success;
    };
    auto& folders = Tables().Get<CDBFolderTable>();
    CDBIDVector folderIDs;
    for (const int64_t assetID : assetIDs) {
        CATALOG_TRY(VisitRows("ID_ND_TAG", assetID, [&] {
            int64_t folderID = 0;
            if (IsFolderItem()) {
                CATALOG_TRY(IgnoreNotFound(folders.FindChildFolder(CurrentFolderID(), CurrentName(), folderID)));
            }
            if (folderID != 0)
                CATALOG_TRY(folders.GetSubtreeFolderIDs(folderID, folderIDs));
            return take();
        }));
    }
    for (const int64_t folderID : folderIDs)
        CATALOG_TRY(VisitFolder(folderID, take));
    return Success;
}

// --- Changes of all

CatalogResult CDBAssetTable::ChangeAll(
    const std::string& filter, const std::function<void()>& change, uint32_t& changed)
{
    changed = 0;
    CDBIDVector assetIDs;
    CATALOG_TRY(FindIDs(filter, assetIDs));
    for (const int64_t assetID : assetIDs) {
        CATALOG_TRY(ChangeRows("ID_ND_TAG", assetID, [&] {
            change();
            ++changed;
        }));
    }
    return Success;
}

CatalogResult CDBAssetTable::ClearFaceEmbedPending()
{
    return ChangeRows("FACEEPTAG", 1, [&] { Set("FACEEBDPD", 0); });
}

CatalogResult CDBAssetTable::ResetFaceScanState()
{
    const auto reset = [&] {
        Set("RSVDBOOL1", 0);
        Set("LMTFACESCN", FileTime::None);
    };
    uint32_t changed = 0;
    return ChangeAll("RSVDBOOL1 <> 0 .OR. LMTFACESCN > DATETIME(0,0,0,0,0,0,0)", reset, changed);
}

CatalogResult CDBAssetTable::ResetRipInfo(uint32_t& changed)
{
    const auto reset = [&] {
        Set("RAWDATE", FileTime::None);
        Set("RPPUSED", TriState::No);
    };
    return ChangeAll("RPPUSED = 1 .OR. RAWDATE > DATETIME(0,0,0,0,0,0,0)", reset, changed);
}
