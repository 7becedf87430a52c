// CModuleItems: entries as plug-in modules get them. The records point into this object.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Codecs/orv_sharing.h"
#include "Common/Platform/FileName.h"
#include "Common/PlugIns/PlugInManager.h"

class CModuleItems {
public:
    explicit CModuleItems(const CDirRefTable& items)
    {
        for (const DirEntryRefCountPtr& item : items)
            if (!item->IsOrphan()) {
                m_paths.push_back(orv::ToFileBytes(item->GetPath()));
                uint32_t flags = item->IsFolder() ? ORV_I_FOLDER : ORV_I_FILE;
                flags |= item->IsImage() ? ORV_I_IMAGE : 0;
                flags |= item->IsMedia() ? ORV_I_MEDIA : 0;
                flags |= item->IsArchive() ? ORV_I_ARCHIVE : 0;
                m_records.push_back(
                    {flags, orv::PlugInManager::GetInstance().GetFormatIdForPath(item->GetPath()), nullptr});
            }
        for (size_t i = 0; i < m_paths.size(); ++i)
            m_records[i].path = m_paths[i].c_str();
    }
    CModuleItems(const CModuleItems&) = delete;
    CModuleItems& operator=(const CModuleItems&) = delete;

    [[nodiscard]] const std::vector<std::string>& Paths() const { return m_paths; }
    [[nodiscard]] const std::vector<orv_item>& Records() const { return m_records; }

private:
    std::vector<std::string> m_paths;
    std::vector<orv_item> m_records;
};
