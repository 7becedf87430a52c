// The file list of Online mode: what is its own, and what it takes over from the Manage file list.
#pragma once

#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CThumbnailOptions.h"

namespace orv {

class COnlineFileListOptions : public COptionsTemplate {
public:
    explicit COnlineFileListOptions(COptions& options)
        : COptionsTemplate(options.GetKeyPath())
        , m_fileList(options.Get<CFileListOptions>())
    {
    }

    Option<int> sortField{this, "OflSortField", 4};
    Option<bool> sortAscending{this, "OflSortOrder", true};
    Option<int> viewMode{this, "OflViewMode", 0};
    Option<bool> showDataTransferWarning{this, "OflShowDataTransferWarning", true};
    Option<int> imageHighlighting{this, "OflImageHighlighting", 0};

    struct Column {
        int tag = -1, group = -1, width = 0;
        bool operator==(const Column&) const = default;
    };
    std::vector<Column> columns;
    std::vector<int> columnOrder;

    [[nodiscard]] bool GetFullRowSelect() const { return m_fileList->fullRowSelect; }

    void Load() override;
    void Save() override;

private:
    LockedRefPtr<CFileListOptions> m_fileList;
    OwnValues m_ownValues{this, columns, columnOrder};
};

class COnlineThumbnailOptions : public COptionsTemplate {
public:
    explicit COnlineThumbnailOptions(COptions& options)
        : COptionsTemplate(options.GetKeyPath())
        , m_thumbnails(options.Get<CThumbnailOptions>())
    {
    }

    Option<int> onlineThumbWidth{this, "OnlineThumbWidth", 100};

    [[nodiscard]] QSize GetThumbCellSize() const
    {
        return ComputeThumbCellSize(onlineThumbWidth, m_thumbnails->ThumbAspect());
    }
    [[nodiscard]] int GetMaxDisplayThumbSize() const { return m_thumbnails->maxDisplayThumbSize; }
    [[nodiscard]] bool AnyOverlayShown() const { return m_thumbnails->AnyOverlayShown(); }

private:
    LockedRefPtr<CThumbnailOptions> m_thumbnails;
};

} // namespace orv
