// IFileList: the list of files of a window, for those who stand below it or don't care which kind it is.
//
// What only a window's main list does has a neutral answer here. User-interface thread only.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QImage>
#include <QObject>

class CGroupTable;
class IBrowser;

// "FLStyle" of CFileListOptions.
enum class FileListStyle : int { Thumbnails = 0, Details = 1, List = 2, Icons = 3, Tiles = 4, ThumbnailDetails = 5 };

class IFileList : public QObject {
    Q_OBJECT

public:
    [[nodiscard]] virtual const std::shared_ptr<CGroupTable>& GetGroups() const = 0;
    [[nodiscard]] virtual CDirRefTable GetEntries() const = 0; // all, each once
    // What is in view, for workers: good on any thread, and also when the list has gone.
    [[nodiscard]] virtual std::function<CDirRefTable()> VisibleEntries() const = 0;
    [[nodiscard]] virtual QImage FindThumbnail(const DirEntryRefCountPtr& entry) const = 0; // null unless it is there
    [[nodiscard]] virtual bool IsLoading() const = 0; // thumbnails in view are on their way

    // Each entry once, in the list's order; copy it to keep it.
    [[nodiscard]] virtual const CDirRefTable& GetSelection() const = 0;
    [[nodiscard]] virtual DirEntryRefCountPtr GetFocusedItem() const = 0;
    // Now or in the next listing: the folder one came from, new files. An empty table: nothing any more.
    enum class Then { Nothing, Rename };
    virtual void SelectWhenListed(const CDirRefTable&, Then = Then::Nothing) { }
    // Another one after people have selected something or given a command, but not after a new listing. Long work asks
    // when it begins, and hands it back with what it has made: whoever has gone on means other files with the next key.
    [[nodiscard]] virtual uint64_t GetChoice() const { return 0; }
    [[nodiscard]] static uint64_t GetChoiceIn(IBrowser* window); // 0 without one that has a list
    void SelectResults(const CDirRefTable& results, uint64_t choice);
    virtual void FocusList() { }

    // Shows these again: rating, label, name or picture changed.
    enum class Picture { Same, Better, Changed }; // Better: only its thumbnail
    virtual void RedrawEntries(const CDirRefTable& entries, Picture picture = Picture::Same) = 0;
    virtual void RedrawFolderOf(const DirEntryRefCountPtr& file) = 0; // which came or went, when that folder is listed
    virtual void Refresh() { } // for people who asked for it: reads everything again, and lets one see that it did
    // On a worker, one change after the other. What the catalog doesn't take is shown as it was.
    virtual void ChangeEntries(const CDirRefTable&, const std::function<bool(IDirEntry&)>& /*change*/) { }

    // Called by the view filter.
    // The same entries stay selected and in view. When all have gone, the next one is selected: people delete pictures
    // one after the other. OnlySelection: nobody has chosen that one.
    enum class Keep { Nothing, Selection, OnlySelection };
    virtual void ApplyGroupedListing(std::shared_ptr<CGroupTable>, Keep) { }
    virtual void SetTitle(const QString&) { }
    virtual void SetEmptyMessage(const QString&) { }
    virtual void ShowBusyIndicator(bool) { }
    virtual void CheckExcludedDrives(const CDirRefTable& /*folders*/) { }

Q_SIGNALS:
    void Refreshed();                                           // people want everything read again
    void Listed();                                              // other entries, or the same in another order
    void SelectionChanged();                                    // also after a new listing
    void FocusedEntryChanged(const DirEntryRefCountPtr& entry); // the picture that preview and properties show
    void HotEntryChanged(const DirEntryRefCountPtr& entry);     // the preview shows it instead; empty: no more
    void PicturesChanged(const CDirRefTable& entries);          // their files have other pixels
    void ThumbnailsLoaded();                                    // all that are in view
};
