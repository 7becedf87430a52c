#include "Common/Catalog/Model/FileTypes.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/PlugIns/PlugInManager.h"

using Request = CDatabaseRequestManager;

namespace {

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
        m_types.assign(types.begin(), types.end());
        for (const orv::ID_PlugIn* const plugIn : orv::PlugInManager::GetInstance().GetDecoderList())
            for (const orv::PlugInFormat& format : plugIn->GetFormats())
                if (!IsKnown(format.name))
                    AddFormat(format);
        if (!m_changes.empty() && m_database.Do(Request::UpdateFileAndImageTypes, m_changes))
            for (const int64_t id : m_merged)
                m_database.Do(Request::DeleteFileType, id); // it stays while something has it
    }

private:
    bool IsKnown(const QString& name) const
    {
        return std::any_of(
            m_types.begin(), m_types.end(), [&](const CDBFileTypeRec& type) { return type.NAME == name; });
    }

    void AddFormat(const orv::PlugInFormat& format)
    {
        const QString extensions = format.extensions.join(u',').toUpper();
        std::vector<int64_t> taken; // the first one becomes the format's
        for (CDBFileTypeRec& type : m_types) {
            const bool isProvisional = type.NAME == CDatabaseAccess::GetProvisionalTypeName(type.EXT_LIST)
                && format.extensions.contains(type.EXT_LIST, Qt::CaseInsensitive);
            if (!isProvisional)
                continue;
            if (taken.empty()) {
                type.NAME = format.name;
                type.EXT_LIST = extensions;
                m_database.Do(Request::EditFileType, type);
            } else {
                m_merged.push_back(type.FILE_TP_ID);
            }
            taken.push_back(type.FILE_TP_ID);
        }
        int64_t fileTypeID = taken.empty() ? 0 : taken.front();
        if (fileTypeID == 0) {
            CDBFileTypeRec type;
            type.NAME = format.name;
            type.EXT_LIST = extensions;
            if (!m_database.Do(Request::AddFileType, type))
                return;
            fileTypeID = type.FILE_TP_ID;
            m_types.push_back(type);
        }
        m_database.LinkToAssetType(fileTypeID, format.extensions.value(0));

        const auto imageType = m_fields.ObtainLookupItem(MDSF_IMAGE_TYPE, format.name, QString::number(format.code));
        for (const int64_t old : taken)
            m_changes[old] = {
                .oldFileTypeID = old, .newFileTypeID = fileTypeID, .imageTypeID = imageType ? imageType->LLITEM_ID : 0};
    }

    CDatabaseAccess& m_database;
    CMetadataHandler& m_fields;
    std::vector<CDBFileTypeRec> m_types;
    CDBUpdateFileAndImageTypeRec m_changes;
    std::vector<int64_t> m_merged;
};

} // namespace

void UpdateFileTypes(CDatabaseAccess& database, CMetadataHandler& fields)
{
    CTypeUpdate(database, fields).Run();
}
