// The assets of another catalog: the same is what has the same name in the same folder.
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Utils/ResourceLibrary.h"

using enum CatalogResult;

namespace {

constexpr AssetField::Mask s_said = AssetField::RATING | AssetField::TAGGED | AssetField::LABEL | AssetField::CAPTION
    | AssetField::AUTHOR | AssetField::NOTES;
constexpr AssetField::Mask s_ofOurFile = AssetField::NAME | AssetField::HASORVDBSC | AssetField::ISORPHAN;
constexpr AssetField::Mask s_development
    = AssetField::RPP | AssetField::RPPUSED | AssetField::RAWDATE | AssetField::DEVELOPED;

void ForgetDevelopment(CDBAssetRec& record)
{
    record.RPPUSED = TriState::No;
    record.RAWDATE = FileTime::None;
}

// Items of lists have other ids here.
void TranslateItems(CDBFieldValueBase& value, const CDBTableBase& items)
{
    const auto here = [&](int64_t id) { return std::max<int64_t>(items.GetMergedID(id), 0); };
    const auto translateAll = [&](auto& list) {
        CDBIDVector ids;
        for (const int64_t id : list.GetValue())
            if (here(id) != 0)
                ids.Add(here(id));
        list.SetValue(std::move(ids));
    };
    if (auto* one = dynamic_cast<CDBFieldValueSingleLookupList*>(&value))
        one->SetValue(here(one->GetValue()));
    else if (auto* several = dynamic_cast<CDBFieldValueMultiLookupList*>(&value))
        translateAll(*several);
    else if (auto* texts = dynamic_cast<CDBFieldValueMultiStringList*>(&value))
        translateAll(*texts);
}

// The ratings, marks and texts that only the other catalog has. Its silence replaces nothing.
AssetField::Mask FindNews(const CDBAssetRec& theirs, const CDBAssetRec& ours)
{
    using namespace AssetField;
    const auto text = [&](Mask field, QString CDBAssetRec::*member) {
        return (theirs.*member).isEmpty() || theirs.*member == ours.*member ? 0 : field;
    };
    return (theirs.RATING > 0 && theirs.RATING != ours.RATING ? RATING : 0)
        | (theirs.TAGGED == TriState::Yes && ours.TAGGED != TriState::Yes ? TAGGED : 0)
        | text(LABEL, &CDBAssetRec::LABEL) | text(CAPTION, &CDBAssetRec::CAPTION) | text(AUTHOR, &CDBAssetRec::AUTHOR)
        | text(NOTES, &CDBAssetRec::NOTES);
}

} // namespace

CDBIDVector CDBAssetTable::TakeReScanList()
{
    return std::exchange(m_reScanIDs, {});
}

auto CDBAssetTable::GetReferences() const -> std::vector<Reference>
{
    return {{"FOLDER_ID", &Tables().Get<CDBFolderTable>()}, {"FILE_TP_ID", &Tables().Get<CDBFileTypeTable>()},
        {.column = "IMAGE_TYPE", .table = &Tables().Get<CDBLookupListItemTable>(), .optional = true}};
}

CatalogResult CDBAssetTable::AcceptMergeRecord(CDBTableBase&, uint32_t flags)
{
    m_mergeFlags = flags;
    return Success;
}

CatalogResult CDBAssetTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    auto& folders = Tables().Get<CDBFolderTable>();
    const QString name = Of<QString>(source, "NAME");
    CDBFolderRec folder;
    CATALOG_TRY(folders.GetRecord(Translated(source, "FOLDER_ID"), folder));
    if (Of<int64_t>(source, "FILE_TP_ID") == FolderItemType) {
        // A folder that has become another one here has its item there.
        int64_t theirs = 0;
        CDBFolderRec ours;
        CATALOG_TRY(IgnoreNotFound(
            TablesOf(source).Get<CDBFolderTable>().FindChildFolder(Of<int64_t>(source, "FOLDER_ID"), name, theirs)));
        if (const int64_t here = folders.GetMergedID(theirs); here > 0)
            CATALOG_TRY(folders.GetRecord(here, ours));
        if (ours.FOLDER_ID != 0 && (ours.PRNT_ID != folder.FOLDER_ID || ours.NAME != name))
            return NoSuchRecord;
    }
    CATALOG_TRY(IgnoreNotFound(FindAssetByFolderAndName(folder.FOLDER_ID, name, id)));
    return id == 0 && folder.IS_EXCLUDE == TriState::Yes ? MergeRefused : Success;
}

int64_t CDBAssetTable::GetImageTypeOf(int64_t fileTypeID) const
{
    CDBFileTypeRec type;
    int64_t itemID = 0;
    if (fileTypeID > FolderItemType && Succeeded(Tables().Get<CDBFileTypeTable>().GetRecord(fileTypeID, type)))
        (void)Tables().Get<CDBLookupListItemTable>().FindItemByValue(GetImageTypeList(), type.NAME, itemID);
    return itemID;
}

int64_t CDBAssetTable::GetImageTypeList() const
{
    const CDBFieldSetFieldRec* const field
        = Tables().Get<CDBFieldSetFieldTable>().FindByText(orv::TextId(40155, "Picture type"));
    return field ? field->LUL_ID : 0;
}

// All that the other catalog knows of its current asset, with the ids of this one.
CatalogResult CDBAssetTable::ReadMerged(CDBTableBase& source, CDBAssetRec& record)
{
    auto& theirs = static_cast<CDBAssetTable&>(source);
    theirs.ReadAssetFields(record, AssetField::ForAdding);
    record.FOLDER_ID = Translated(source, "FOLDER_ID");
    record.FILE_TP_ID = Translated(source, "FILE_TP_ID");
    record.IMAGE_TYPE = Translated(source, "IMAGE_TYPE");
    if (record.IMAGE_TYPE == 0)
        record.IMAGE_TYPE = GetImageTypeOf(record.FILE_TP_ID);
    record.ChangedFields = AssetField::ForAdding;

    CDBIDVector fieldIDs; // the same number may be another field here
    const auto& ourFields = Tables().Get<CDBFieldSetFieldTable>().GetFields();
    for (const CDBFieldSetFieldRec& field : TablesOf(source).Get<CDBFieldSetFieldTable>().GetFields())
        if (const CDBFieldSetFieldRec* const ours = ourFields.Find(field.FLD_SET_ID);
            ours && ours->DISP_NAME == field.DISP_NAME && ours->DATA_TYPE == field.DATA_TYPE && !IsFixedColumn(field))
            fieldIDs.Add(field.FLD_SET_ID);
    CATALOG_TRY(theirs.ReadFieldValues(record.FieldValues, fieldIDs, record.ASSET_ID));
    for (const auto& value : record.FieldValues) {
        TranslateItems(*value, Tables().Get<CDBLookupListItemTable>());
        value->modified = true;
    }
    if (m_mergeFlags & MergeFlag::ReScan)
        record.HASEXIFSCN = TriState::No; // so that the next look at its folder reads it
    return Success;
}

CatalogResult CDBAssetTable::MergeAddRecord(CDBTableBase& source, int64_t& id)
{
    CDBAssetRec record;
    CATALOG_TRY(ReadMerged(source, record));
    if (m_mergeFlags & MergeFlag::WithoutDevelopment)
        ForgetDevelopment(record);
    CATALOG_TRY(AddRecord(record));
    id = record.ASSET_ID;
    return NoteForReScan(record);
}

// The other catalog's links and faces come with their tables, beside ours.
CatalogResult CDBAssetTable::MergeUpdateRecord(CDBTableBase& source, int64_t id)
{
    CDBAssetRec record, ours;
    CATALOG_TRY(ReadMerged(source, record));
    CATALOG_TRY(GetAssetInfo(id, AssetField::ForReading, {}, ours));

    // These tell of our file, which doesn't know yet what only the other catalog says.
    const CDBTableManager &here = Tables(), &there = TablesOf(source);
    const auto lacks
        = [&]<class Links>(Links& links) { return links.LacksLinksOf(there.Get<Links>(), record.ASSET_ID, id); };
    const AssetField::Mask news = FindNews(record, ours);
    const bool waits = record.FILE_TP_ID != FolderItemType
        && (news != 0 || lacks(here.Get<CDBJoinKeywordAssetTable>()) || lacks(here.Get<CDBJoinCategoryAssetTable>())
            || lacks(here.Get<CDBCollectionAssetTable>()));
    const bool hasNewNames = here.Get<CDBFaceTable>().LacksNamesOf(there.Get<CDBFaceTable>(), record.ASSET_ID, id);
    record.ORVDBUPOFF = waits ? TriState::Yes : ours.ORVDBUPOFF;
    record.FACEEBDPD = hasNewNames ? TriState::Yes : ours.FACEEBDPD;

    record.ASSET_ID = id;
    record.ChangedFields &= ~(s_ofOurFile | s_said);
    record.ChangedFields |= news;
    if (IsFileTimeEmpty(record.ORVDATE))
        record.ChangedFields &= ~AssetField::ORVDATE;
    if (IsFileTimeEmpty(record.LMTFACESCN)) // else the search for faces begins again
        record.ChangedFields &= ~AssetField::LMTFACESCN;
    if (record.SORT_ORDER <= 0)
        record.ChangedFields &= ~AssetField::SORT_ORDER;
    if (record.RPP.isEmpty() || ours.RPP.compare(record.RPP, Qt::CaseInsensitive) == 0)
        record.ChangedFields &= ~s_development;
    else
        ForgetDevelopment(record);
    CATALOG_TRY(UpdateRecord(record, false));
    return NoteForReScan(record);
}

// Only pictures on built-in disks can be read again without asking for a medium.
CatalogResult CDBAssetTable::NoteForReScan(const CDBAssetRec& record)
{
    if (!(m_mergeFlags & MergeFlag::ReScan) || record.IMAGE_TYPE <= 0)
        return Success;
    CDBFolderRec folder;
    CDBFolderRootRec root;
    CATALOG_TRY(Tables().Get<CDBFolderTable>().GetRecord(record.FOLDER_ID, folder));
    CATALOG_TRY(Tables().Get<CDBFolderRootTable>().GetRecord(folder.FOLD_RT_ID, root));
    if (root.ROOT_TYPE.compare(QLatin1String("Local"), Qt::CaseInsensitive) == 0)
        m_reScanIDs.Add(record.ASSET_ID);
    return Success;
}
