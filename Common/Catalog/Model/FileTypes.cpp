#include "Common/Catalog/Model/FileTypes.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Records/CDBQueryPhraseRec.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Utils/FileFormats.h"

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

constexpr std::pair<QLatin1StringView, FormatFlag> s_groups[]
    = {{AllCameraFormats, FormatRaw}, {AllFilmFormats, FormatVideo}};

class CTypeUpdate {
public:
    CTypeUpdate(CDatabaseAccess& database, CMetadataHandler& fields)
        : m_database(database)
        , m_fields(fields)
    {
    }

    void Run()
    {
        CollectionClass<CDBFileTypeRec> types;
        if (!m_database.Do(Request::GetFileTypeList, QString(), types))
            return;
        for (const auto& [name, flag] : s_groups)
            AddGroup(name);
        for (const orv::ID_PlugIn* const plugIn : orv::PlugInManager::GetInstance().GetDecoderList())
            for (const orv::PlugInFormat& format : plugIn->GetFormats())
                AddFormat(format, types);
        for (const CDBFileTypeRec& type : types)
            if (!m_formats.contains(type.NAME))
                TakeOver(type);
    }

private:
    // These were formats once, and rules of collections and searches have them.
    void AddGroup(const QString& name)
    {
        auto item = m_fields.ObtainLookupItem(MDSF_IMAGE_TYPE, name);
        if (!item || item->KEY == name)
            return;
        item->KEY = name;
        m_fields.EditLookupListItem(MDSF_IMAGE_TYPE, *item);
    }

    void AddFormat(const orv::PlugInFormat& format, const CollectionClass<CDBFileTypeRec>& types)
    {
        if (!m_formats.insert(format.name).second)
            return;
        CDBFileTypeRec type;
        for (const CDBFileTypeRec& known : types)
            if (known.NAME == format.name)
                type = known;
        QStringList extensions = type.EXT_LIST.split(u',', Qt::SkipEmptyParts);
        const qsizetype known = extensions.size();
        for (const QString& extension : format.extensions)
            if (!extensions.contains(extension, Qt::CaseInsensitive))
                extensions << extension.toUpper();
        if (extensions.size() > known) { // another version may read more of them
            type.EXT_LIST = extensions.join(u',');
            type.NAME = format.name;
            const bool isNew = type.FILE_TP_ID == 0;
            if (!(isNew ? m_database.Do(Request::AddFileType, type) : m_database.Do(Request::EditFileType, type)))
                return;
            if (isNew)
                m_database.LinkToAssetType(type.FILE_TP_ID, format.extensions.value(0));
        }
        const auto imageType = ObtainImageType(format.name, QString::number(format.code));
        for (const QString& extension : format.extensions)
            m_changes.try_emplace(extension.toUpper(),
                CDBFileTypeChange{
                    .newFileTypeID = type.FILE_TP_ID, .imageTypeID = imageType ? imageType->LLITEM_ID : 0});
    }

    // Another version may have given the format another name, or another code: its pictures keep their item.
    std::optional<CDBLookupListItemRec> ObtainImageType(const QString& name, const QString& key)
    {
        const CMetadataFieldDefn& field = m_fields.GetFieldDefinition(MDSF_IMAGE_TYPE);
        const auto named = field.FindLookupItemByValue(name), keyed = field.FindLookupItemByKey(key);
        if (named.has_value() == keyed.has_value())
            return m_fields.ObtainLookupItem(MDSF_IMAGE_TYPE, name, key);
        CDBLookupListItemRec item = named ? *named : *keyed;
        item.KEY = key;
        item.VALUE = name;
        m_fields.EditLookupListItem(MDSF_IMAGE_TYPE, item);
        return item;
    }

    // The old type loses an extension only when all its files have their new type: a start that was interrupted here
    // is made good by the next one.
    void TakeOver(CDBFileTypeRec type)
    {
        for (auto& [extension, change] : m_changes)
            change.onlyRead = type.NAME != CDatabaseAccess::GetProvisionalTypeName(type.EXT_LIST);
        QStringList left = type.EXT_LIST.split(u',', Qt::SkipEmptyParts);
        if (left.removeIf([&](const QString& extension) { return m_changes.contains(extension.toUpper()); }) == 0
            || !m_database.Do(
                Request::UpdateFileAndImageTypes, CDBUpdateFileAndImageTypeRec{{type.FILE_TP_ID, m_changes}}))
            return;
        type.EXT_LIST = left.join(u',');
        if (m_database.Do(Request::EditFileType, type) && left.isEmpty())
            m_database.Do(Request::DeleteFileType, type.FILE_TP_ID); // it stays while something has it
    }

    CDatabaseAccess& m_database;
    CMetadataHandler& m_fields;
    std::set<QString> m_formats; // by name
    CDBFileTypeChanges m_changes;
};

} // namespace

void UpdateFileTypes(CDatabaseAccess& database, CMetadataHandler& fields)
{
    CTypeUpdate(database, fields).Run();
}

void ExpandImageTypes(CDBQueryPhraseRec& rule, const CMetadataHandler& fields)
{
    if (rule.FieldName != std::to_string(fields.GetCatalogFieldID(MDSF_IMAGE_TYPE)))
        return;
    const std::vector<CDBLookupListItemRec> items = fields.GetFieldDefinition(MDSF_IMAGE_TYPE).GetLookupItems();
    const QStringList chosen = rule.GetValues();
    for (const auto& [name, flag] : s_groups) {
        const auto group = std::ranges::find(items, QString(name), &CDBLookupListItemRec::KEY);
        if (group == items.end() || !chosen.contains(QString::number(group->LLITEM_ID)))
            continue;
        for (const CDBLookupListItemRec& item : items) // a format's name is its usual extension
            if (GetFormatFlags(u"x."_s + item.VALUE) & flag)
                rule.AddValue(QString::number(item.LLITEM_ID));
    }
}
