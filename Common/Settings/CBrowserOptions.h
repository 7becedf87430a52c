// CBrowserOptions: the Manage window and what it shares with the rest: preview, title bar, folder tree, quick search,
// start folder, and what is embedded into files and removed from them.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CBrowserOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    // Window and folder tree
    Option<bool> showNoStartFolderWarning{this, "ShowNoStartFolderWarning", true};
    Option<bool> showLegacyFolderTreeIcons{this, "ShowLegacyFolderTreeIcons", false};
    Option<int> folderTreeLayout{this, "FolderTreeLayout", 2};
    Option<bool> clearHistoryOnExit{this, "ClearHistoryOnExit", false};
    Option<bool> showArchivesInTree{this, "ShowArchivesInTree", false};
    Option<bool> startInLastDir{this, "StartInLastDir", false};
    Option<bool> showFullPathInTitle{this, "ShowFullPathInTitle", false};
    Option<bool> showDBFileInTitle{this, "ShowDBFileInTitle", false};
    Option<int> statusbarDateType{this, "StatusbarDateType", 4, OnReset::Keep};
    Option<ItemId> defaultFolder{this, "DefaultFolderPIDL", {}, OnReset::Keep};
    Option<ItemId> scanningFolder{this, "ScanningFolderPIDL", {}, OnReset::Keep};
    Option<QString> defaultUploader{this, "DefaultUploader", {}, OnReset::Keep};
    Option<bool> hotTracking{this, "HotTracking", true};
    Option<bool> informAboutPhotoDiscs{this, "InformAboutPhotoDiscs", true, OnReset::Keep};
    Option<bool> informAboutRemoveableDrives{this, "InformAboutRemoveableDrives", true, OnReset::Keep};
    Option<bool> informAboutFolderExclusion{this, "InformAboutFolderExclusion", true, OnReset::Keep};
    Option<bool> imageBasketDeleteFromFileSystem{this, "ImageBasketDeleteFromFileSystem", false, OnReset::Keep};
    Option<bool> autoOpenPX{this, "AutoOpenPX", false, OnReset::Keep}; // new panes of plug-ins; only read

    // Preview pane
    Option<int> previewMode{this, "PreviewMode", 4};
    Option<bool> previewMedia{this, "PreviewMCI", false};
    Option<int> previewDelay{this, "PreviewDelay", 10};
    Option<bool> showPreviewPlaceHolder{this, "ShowPreviewPlaceHolder", true};
    Option<int> previewInfoPosition{this, "PreviewInfoPosition", 1};
    Option<int> previewShowInfoImage{this, "PreviewShowInfoImage", 1, OnReset::Keep}; // a set of bits
    Option<bool> previewHistRed{this, "PreviewHistRed", true};
    Option<bool> previewHistGreen{this, "PreviewHistGreen", true};
    Option<bool> previewHistBlue{this, "PreviewHistBlue", true};
    Option<bool> previewHistGrey{this, "PreviewHistGrey", false};

    // Quick search
    Option<bool> showSimpleSearch{this, "ShowSimpleSearch", true};
    Option<int> simpleSearchScopes{this, "SimpleSearch", 29}; // bits 1, 4, 8 and 16
    Option<bool> simpleSearchDBOnly{this, "SimpleSearchDBOnly", true, OnReset::Keep};
    Option<QStringList> simpleSearchHistory{this, "SimpleSearchHistory", {}, OnReset::Keep};

    // Embedding into files, and removing from them
    Option<bool> dontShowEmbedORVInfo{this, "DontShowEmbedORVInfo", true};
    Option<bool> includeNetworkFiles{this, "IncludeNetworkFiles", true};
    Option<bool> writeSidecarFiles{this, "WriteSidecarFiles", true};
    Option<bool> embedFaceData{this, "EmbedFaceData", true};
    Option<bool> embedORVMetadata{this, "EmbedORVMetadata", true};
    Option<int> metadataEmbedTimeInterval{this, "MetadataEmbedTimeInterval", 0};
    Option<bool> removeExifandIPTC{this, "RemoveExifandIPTC", true};
    Option<bool> removeORVMetadata{this, "RemoveORVMetadata", true};
    Option<bool> removeORVMetadataFromDB{this, "RemoveORVMetadataFromDB", true};
    Option<bool> clearMetadataPendingFlag{this, "ClearMetadataPendingFlag", true};
    Option<bool> removeORVFaceData{this, "RemoveORVFaceData", false};
    Option<bool> removeORVFaceDataFromDB{this, "RemoveORVFaceDataFromDB", false};
    Option<bool> clearFaceDataPendingFlag{this, "ClearFaceDataPendingFlag", true};

    Option<bool> outputCustomFormatSelected{this, "OutputCustomFormatSelected", true};

    // Formats of dates in texts that the program writes; either may be empty.
    QString outputCustomDateFormat, outputCustomTimeFormat;

    // The properties that lie over the preview picture.
    std::vector<int> previewPhotoInfo;

    void Load() override;
    void Save() override;
    void SetDefaults() override;

private:
    OwnValues m_dateFormat{this, outputCustomDateFormat}, m_timeFormat{this, outputCustomTimeFormat};
    OwnValues m_photoInfo{this, previewPhotoInfo};
};

} // namespace orv
