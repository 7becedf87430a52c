// Options of file handling in Manage mode: deleting and saving, the dialog for moving and copying, the folder tree.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CFileOperationOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> showOpenPreview{this, "ShowOpenPreview", true};
    Option<int> openDefFilter{this, "OpenDefFilter", 0};
    Option<QString> openFolder{this, "OpenFolder"};
    Option<bool> confirmDelete{this, "ConfirmDelete", true};
    Option<bool> useRecycleBin{this, "UseRecycleBin", true};
    Option<bool> confirmDirectoryDelete{this, "ConfirmDirectoryDelete", true};
    Option<bool> confirmReadOnly{this, "ConfirmReadOnly", true};
    Option<char16_t> renameSeparator{this, "RenameSeparator", u'_'};
    Option<int> saveClipFormatID{this, "SaveClipFormatID", 0};
    Option<bool> saveAsEmbedColorProfile{this, "SASEmbedColorProfile", true};
    Option<bool> showMoveToPrivateFolderWarning{this, "ShowMoveToPrivateFolderWarning", true};
    Option<bool> saveAsPreserveDBInfo{this, "SaveAsPreserveDBInfo", true};
    Option<bool> copyPreserveDBInfo{this, "CopyPreserveDBInfo", true};
    Option<bool> saveAsPreserveMetadata{this, "SaveAsPreserveMetadata", true};
    Option<bool> saveOriginals{this, "SaveOriginals", true}; // keeps the unedited file when an edited one is saved
};

class CMoveCopyOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<int> moveCopyCollideAction{this, "MoveCopyCollideAction", 0}; // when the target has a file of that name
    Option<bool> moveCopyShowImages{this, "MoveCopyShowImages", true};

    void SetDefaults() override { }
};

class CFolderTreeOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    // Boxes to choose several folders at once. Most people look at one, and a calm tree helps them more.
    Option<bool> showFolderTreeEasySelect{this, "ShowFolderTreeEasySelect", false};
    Option<bool> enableFolderTreeEasySelectTooltip{this, "EnableFolderTreeEasySelectTooltip", true};
    Option<bool> folderTreeConfirmMove{this, "FolderTreeConfirmMove", false};
    Option<bool> folderTreeShowExcludedOverlay{this, "FolderTreeShowExcludedOverlay", true};
};

} // namespace orv
