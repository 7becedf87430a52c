// CModuleItems: entries as plug-in modules get them. The records point into this object.
//
// A module opens files, also those in an archive or on a camera: for it they are copied. That takes a worker.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Codecs/orv_sharing.h"
#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/FileName.h"
#include "Common/PlugIns/PlugInManager.h"

class CModuleItems {
public:
    enum class Files { Named, Real };
    explicit CModuleItems(const CDirRefTable& items, Files files = Files::Named)
    {
        for (const DirEntryRefCountPtr& item : items)
            if (!item->IsOrphan()) {
                const QString path = item->GetPath();
                m_paths.push_back(orv::ToFileBytes(files == Files::Real && item->IsFile()
                        ? orv::CFileToTempFileManager::Get().GetFile(path).value_or(path)
                        : path));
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
