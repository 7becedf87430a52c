// What the catalog wants from the program around it: windows, settings, messages.
//
// The program fills the tables once at its start, before the first data manager. An empty slot gives a neutral
// answer. The callbacks come from any thread.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"

#include <functional>

class CGroupTable;
class QWidget;

struct BrowseHostCallbacks {
    // News for every open window.
    std::function<void(const CDirRefTable&)> OnDirEntriesAdded;
    std::function<void(const CDirRefTable&)> OnDirEntriesDeleted;
    std::function<void(const CDirRefTable&)> OnDirEntriesChanged;
    std::function<void(const DirEntryRefCountPtr& entry, const QString& oldPath)> OnDirEntryRenamed;

    std::function<void(uint32_t changes)> OnCatalogChanged; // bits of CatalogChange, by whatever thread or program

    // Opening a catalog.
    std::function<void(CDataManager&)> SetDefaultExcludedFolders; // once, when a catalog is made
    std::function<QString()> GetDefaultCatalogFolder;
    std::function<void(const QString& catalogPath)> SetCatalogPath;

    // Around file operations that a person started.
    std::function<void()> CancelAllBrowses;
    std::function<void()> RunPendingRescans;

    // Pictures that are developed in the background: none is while the answer lives. One that waits has been copied.
    std::function<std::shared_ptr<void>()> HoldBackgroundTasks;
    std::function<void(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy)> OnPictureCopied;

    // Settings.
    std::function<bool()> IsRemovableExcluded, IsOpticalExcluded; // from the catalog; yes when empty
    std::function<bool()> GetShowXmpFiles;
    std::function<std::optional<WrittenDateFormat>()> GetWrittenDateFormat; // none: as the language has it
    std::function<bool()> IsExifAutoRotateEnabled;                          // yes when empty
    std::function<bool()> GetSaveOriginals;
    // The original can't be kept, or not even its folder be made. Waits for the person; no when empty.
    std::function<bool(bool hasFolder)> AskToSaveWithoutOriginal;
    std::function<bool()> GetHighQualityThumbnails; // yes when empty
    std::function<bool()> GetUseEmbeddedThumbnails; // yes when empty
    std::function<bool()> GetUseRawEmbeddedPreview; // yes when empty
    std::function<bool()> GetStoreMaxThumbSize;     // no when empty
    std::function<bool()> GetEmbedPendingForTagged;
};

void InstallBrowseHostCallbacks(BrowseHostCallbacks callbacks);
[[nodiscard]] const BrowseHostCallbacks& BrowseHost();

// How the window's view filter takes part in a browse. Each browse manager has its own.
struct ViewFilterCallbacks {
    // Adds what the filter lets through to the groups; without it everything is added.
    std::function<void(CGroupTable&, const CDirRefTable&)> RegroupListing;
    // Of a folder: what it hides only because of ratings and the like. The files may say something else, so the scan
    // reads them, too.
    std::function<CDirRefTable(const CDirRefTable&)> FindDoubtful;
    std::function<void()> ClearBrowsePending;
    std::function<void(std::shared_ptr<CGroupTable>)> SetGroupTable;
};
