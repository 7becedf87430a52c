#include "Common/Catalog/Model/CMetadataHandler.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QStringDecoder>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

// What a catalog keeps of the value of a list.
QString CutLikeCatalog(const QString& value)
{
    constexpr qsizetype mostBytes = 255;
    QStringDecoder decoder(QStringDecoder::Utf8); // an unfinished letter at the end isn't given out
    QString kept = decoder(value.toUtf8().left(mostBytes));
    while (kept.endsWith(u' '))
        kept.chop(1);
    return kept;
}

} // namespace

std::vector<METADATA_TAG> GetSourceTags(METADATA_TAG tag)
{
    switch (tag) {
    case MDSF_FILE_SIZETEXT:
        return {MDSF_FILE_SIZE};
    case MDSF_IMAGE_UNCOMPRESSED_SIZE:
    case MDSF_IMAGE_PROPERTIES:
        return {MDSF_IMAGE_HEIGHT, MDSF_IMAGE_WIDTH, MDSF_IMAGE_BPP, MDSF_IMAGE_NUM_PAGES};
    case MDSF_IMAGE_ORIENTATION:
    case MDSF_IMAGE_DIMENSIONS:
        return {MDSF_IMAGE_HEIGHT, MDSF_IMAGE_WIDTH};
    default:
        return {};
    }
}

CMetadataHandler::CMetadataHandler(CDatabaseAccess& database)
    : m_database(database)
{
    for (METADATA_TAG tag = 0; tag < MetadataTagCount; ++tag)
        m_fields[static_cast<size_t>(tag)] = std::make_unique<CMetadataFieldDefn>(GetFieldInfo(tag));
    ReadFieldSet();
}

void CMetadataHandler::ReadFieldSet()
{
    ClientID2DBFSFMap fields;
    vClientID2LookupListID lists;
    const CatalogResult result = m_database.Insist(Request::GetFieldSetFieldIDsOrderByClientID, fields, lists);
    if (result != CatalogResult::Done) {
        m_isCutShort = IsBusy(result);
        qWarning("the catalog's fields can't be read; only the built-in ones are known");
        return;
    }
    for (const auto& [client, field] : fields)
        if (client >= 0 && client < MetadataTagCount) {
            CMetadataFieldDefn& definition = *m_fields[static_cast<size_t>(client)];
            definition.catalogFieldID = field.fieldID;
            definition.SetKind(field.kind);
            m_tags[field.fieldID] = client;
        }
    for (const auto& [client, listID] : lists) {
        if (client < 0 || client >= MetadataTagCount)
            continue;
        m_fields[static_cast<size_t>(client)]->SetLookupListID(listID);
        if (!m_isCutShort) // else each would wait as long again
            m_isCutShort = !ReadLookupItems(*m_fields[static_cast<size_t>(client)]);
    }
}

bool CMetadataHandler::ReadLookupItems(CMetadataFieldDefn& definition)
{
    if (!IsLookupKind(definition.GetKind()))
        return true;
    CollectionClass<CDBLookupListItemRec> items;
    const CatalogResult result = m_database.Insist(Request::GetLookupListItemList, definition.GetLookupListID(), items);
    if (result != CatalogResult::Done)
        return !IsBusy(result);
    std::vector<CDBLookupListItemRec> values;
    for (const CDBLookupListItemRec& item : items)
        values.push_back(item);
    definition.SetLookupItems(std::move(values));
    return true;
}

METADATA_TAG CMetadataHandler::TagFromCatalogFieldID(int64_t fieldID) const
{
    const auto found = m_tags.find(fieldID);
    return found == m_tags.end() ? -1 : found->second;
}

METADATA_TAG CMetadataHandler::FindTagByDisplayName(const QString& group, const QString& field)
{
    const auto groups = GetMetadataGroups();
    for (const FieldInfo& info : GetMetadataFields()) {
        if (info.group < 0 || info.text == 0 || orv::Str(info.text) != field)
            continue;
        const auto place = std::find_if(
            groups.begin(), groups.end(), [&](const FieldGroupInfo& one) { return one.group == info.group; });
        if (place != groups.end() && orv::Str(place->text) == group)
            return info.tag;
    }
    return -1;
}

void CMetadataHandler::AddToLoadRequest(METADATA_TAG tag, LoadRequest& request) const
{
    if (tag < 0 || tag >= MetadataTagCount)
        return;
    if (const auto sources = GetSourceTags(tag); !sources.empty()) {
        for (const METADATA_TAG source : sources)
            AddToLoadRequest(source, request);
        return;
    }
    const CMetadataFieldDefn& definition = GetFieldDefinition(tag);
    if (const uint64_t bit = definition.GetInfo().assetBit)
        request.fields |= bit;
    else if (definition.catalogFieldID > 0
        && std::find(request.fieldIDs.begin(), request.fieldIDs.end(), definition.catalogFieldID)
            == request.fieldIDs.end())
        request.fieldIDs.push_back(definition.catalogFieldID);
}

// ---- lists of values

std::optional<CDBLookupListItemRec> CMetadataHandler::FindLookupItem(METADATA_TAG tag, const QString& value)
{
    if (auto known = GetFieldDefinition(tag).FindLookupItemByValue(value))
        return known;
    const QString kept = CutLikeCatalog(value);
    CollectionClass<CDBLookupListItemRec> items; // another program may have added it
    if (m_database.Do(Request::GetLookupListItemList, GetFieldDefinition(tag).GetLookupListID(), items))
        for (CDBLookupListItemRec& item : items)
            if (item.VALUE == kept) {
                item.VALUE = value; // files get all of it
                m_fields.at(static_cast<size_t>(tag))->AddLookupItem(item);
                return item;
            }
    return {};
}

std::optional<CDBLookupListItemRec> CMetadataHandler::ObtainLookupItem(
    METADATA_TAG tag, const QString& value, const QString& key)
{
    if (auto known = FindLookupItem(tag, value))
        return known;
    CDBLookupListItemRec item;
    item.LUL_ID = GetFieldDefinition(tag).GetLookupListID();
    item.KEY = key.isEmpty() ? value : key;
    item.VALUE = value;
    if (item.LUL_ID == 0 || !m_database.Do(Request::AddLookupListItem, item))
        return {};
    m_fields.at(static_cast<size_t>(tag))->AddLookupItem(item);
    return item;
}

bool CMetadataHandler::IsLookupListItemFree(int64_t itemID)
{
    return m_database.Insist(Request::CheckLookupListItemIsFree, itemID) == CatalogResult::Done;
}

bool CMetadataHandler::RenameLookupListItem(METADATA_TAG tag, int64_t itemID, const QString& value)
{
    CDBLookupListItemRec item;
    if (!IsLookupListItemFree(itemID) || !m_database.Do(Request::GetLookupListItemInfo, itemID, item))
        return false;
    item.VALUE = value;
    return EditLookupListItem(tag, item);
}

bool CMetadataHandler::EditLookupListItem(METADATA_TAG tag, CDBLookupListItemRec item)
{
    const bool done = m_database.Do(Request::EditLookupListItem, item);
    ReadLookupItems(*m_fields.at(static_cast<size_t>(tag)));
    return done;
}

bool CMetadataHandler::DeleteLookupListItem(METADATA_TAG tag, int64_t itemID)
{
    const bool done = IsLookupListItemFree(itemID) && m_database.Do(Request::DeleteLookupListItem, itemID);
    ReadLookupItems(*m_fields.at(static_cast<size_t>(tag)));
    return done;
}
