// CBurnBasketOptions: collecting files and burning them to disc.
#pragma once

#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"

namespace orv {

class CBurnBasketOptions : public COptionsTemplate {
public:
    explicit CBurnBasketOptions(COptions& options);

    Option<int> photoDiscIdMode{
        this, "PhotoDiscIdMode", 1}; // how a catalogued disc is recognised: 0 by label, 1 by serial number, 2 by both
    Option<bool> burnBasketShowWelcomePage{this, "BurnBasketShowWelcomePage", true};
    Option<QString> burnBasketTempFolder{this, "BurnBasketTempFolder", DefaultTempFolder()};
    Option<QString> burnBasketLoadSaveFolder{this, "BurnBasketLoadSaveFolder", DefaultDocumentsFolder()};
    Option<bool> viewerWarning{this, "ViewerWarning", true};
    Option<bool> showMultiSessionWarning{this, "ShowMultiSessionWarning", true};
    Option<bool> includeCatalog{this, "IncludeCatalog", true};
    std::array<int32_t, 2> paneSizeRatio{2, 8};

    // The basket's own list, stored beside its other settings.
    [[nodiscard]] LockedRefPtr<CFileListOptions> GetFileListOptions();

    void Load() override;
    void Save() override;

private:
    static QString DefaultTempFolder();
    static QString DefaultDocumentsFolder();

    LockedRefPtr<CFileListOptions> m_fileList;
    OwnValues m_ratio{this, paneSizeRatio};
};

} // namespace orv
