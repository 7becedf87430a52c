// IDirEntry: one thing that can be browsed, as every other module sees it.
//
// A file, a folder, a volume or a catalog item whose file is gone. The interface is put together from
// small roles; ask for the role you need, and a test fakes that one. Every operation has a neutral answer
// here, so a fake overrides only what it is about.
//
// Any thread may call any operation. Only LoadMode::Loaded promises not to wait: the window's thread
// paints with it. A question about a link is answered by what the link leads to, except where the names,
// times and sizes of the link itself are meant.
//
// Paths and names are in the reversible form of Common/Platform, so that names that aren't UTF-8 survive.
#pragma once

#include "Common/Base/Values.h"
#include "Common/Catalog/Folders/EntryTypes.h"

#include <QSize>
#include <QString>
#include <QStringList>

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace orv {
class CDIBPtr;
class Image;
} // namespace orv
struct CDBAssetRec;
class CDataManager;
class CDirRefTable;
class CVirtualFolder;
class DirEntryRefCountPtr;
class MetadataValue;

// Called now and then while a folder is listed, with what was found so far. False stops the listing.
using ListingProgress = std::function<bool(const CDirRefTable& found)>;

// Who an entry is and where it lies.
class IEntryIdentity {
public:
    virtual uint32_t GetUniqueID() const { return 0; } // never used again in a run
    virtual EntryKind GetKind() const { return EntryKind::Item; }
    virtual CDataManager* GetDataManager() const { return nullptr; }

    virtual QString GetName() const { return {}; }
    virtual QString GetPath() const { return {}; }
    virtual DirEntryRefCountPtr GetParent() const;
    virtual bool IsSameEntry(const DirEntryRefCountPtr& other) const;

    virtual bool IsLink() const { return false; }
    virtual DirEntryRefCountPtr GetLinkTarget(bool refresh = false) const; // empty: no link, or a dead one
    virtual bool Exists(bool refresh = false) const { return !refresh; }

    // Ids of the catalog, 0 when it doesn't know the item. CatalogOrFile adds what is missing.
    virtual int64_t GetAssetID(LoadMode = LoadMode::Loaded) const { return 0; }
    virtual int64_t GetFolderID(bool create = true) const { return static_cast<void>(create), 0; }
    virtual int64_t GetFileTypeID() const { return 0; }

protected:
    ~IEntryIdentity() = default;
};

// What is written on the screen about an entry.
class IEntryTexts {
public:
    virtual QString GetDisplayName() const { return {}; }
    virtual QString GetDisplayPath() const { return {}; }
    virtual QString GetLocationText() const { return {}; } // the place that holds it
    virtual QString GetTypeName() const { return {}; }
    virtual QString GetFileSizeText(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual QString GetPixelSizeText(LoadMode = LoadMode::Loaded) const { return {}; } // 4000x3000
    virtual QString GetImageInfoText(LoadMode = LoadMode::Loaded) const { return {}; } // 4000x3000x24b
    virtual QString GetOrientationText(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual QString GetUncompressedSizeText(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual QString GetIconName() const { return {}; } // of the program's own icons: "folder", "file-image"

protected:
    ~IEntryTexts() = default;
};

// What the file system and the image header tell. Nothing when it isn't known in the given mode.
class IEntryFileFacts {
public:
    virtual std::optional<int64_t> GetFileSize(LoadMode = LoadMode::Loaded) const { return {}; } // bytes
    virtual orv::FileTime GetModifiedTime(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual orv::FileTime GetCreatedTime(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual orv::FileTime GetAccessedTime(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual bool IsHidden() const { return false; }
    virtual bool IsReadOnly() const { return false; }
    virtual bool SetReadOnly(bool) { return false; }

    virtual std::optional<int> GetWidth(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual std::optional<int> GetHeight(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual std::optional<int> GetBitDepth(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual std::optional<int> GetPageCount(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual orv::FileTime GetExifDate(LoadMode = LoadMode::Loaded) const { return {}; } // by the camera's clock
    virtual bool HasEmbeddedColorProfile(LoadMode = LoadMode::Loaded) const { return false; }
    virtual bool IsThumbnailRotated(LoadMode = LoadMode::Loaded) const { return false; } // as the camera was held

protected:
    ~IEntryFileFacts() = default;
};

// What people say about a picture. The catalog keeps it; setters add the picture when it isn't there yet.
class IEntryCatalogValues {
public:
    virtual int GetRating(LoadMode = LoadMode::Loaded) const { return 0; } // 0 none, 1 to 5
    virtual QString GetLabel(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual bool IsTagged(LoadMode = LoadMode::Loaded) const { return false; }
    virtual QString GetCaption(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual QString GetAuthor(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual QString GetNotes(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual orv::FileTime GetCatalogDate(LoadMode = LoadMode::Loaded) const { return {}; }

    // False when the catalog didn't take it; the entry then keeps the old value.
    virtual bool SetRating(int, StoreMode = StoreMode::Catalog) { return false; }
    virtual bool SetLabel(const QString&, StoreMode = StoreMode::Catalog) { return false; }
    virtual bool SetTagged(bool, StoreMode = StoreMode::Catalog) { return false; }
    virtual bool SetCaption(const QString&, StoreMode = StoreMode::Catalog) { return false; }
    virtual bool SetAuthor(const QString&, StoreMode = StoreMode::Catalog) { return false; }
    virtual bool SetNotes(const QString&, StoreMode = StoreMode::Catalog) { return false; }
    virtual bool SetCatalogDate(orv::FileTime, StoreMode = StoreMode::Catalog) { return false; }

    virtual bool IsCategorized(LoadMode = LoadMode::Loaded) const { return false; }
    virtual bool IsInCollection(LoadMode = LoadMode::Loaded) const { return false; }
    virtual bool HasKeywords(LoadMode = LoadMode::Loaded) const { return false; }
    virtual bool HasDescription(LoadMode = LoadMode::Loaded) const { return false; } // any text or keyword
    virtual bool HasGpsPosition(LoadMode = LoadMode::Loaded) const { return false; }
    virtual bool IsMetadataPending(LoadMode = LoadMode::Loaded) const { return false; } // not yet written into the file
    virtual bool IsOrphan(LoadMode = LoadMode::Loaded) const { return false; }          // its file is gone
    virtual bool IsScanned() const { return false; }

    // The place in the category or collection that is shown; -1 when nobody moved it.
    virtual int GetSortOrder() const { return -1; }
    virtual int GetCategorySortOrder() const { return -1; }
    virtual int GetCollectionSortOrder() const { return -1; }
    virtual bool SetSortOrder(int, StoreMode = StoreMode::Catalog) { return false; }
    virtual bool SetCategorySortOrder(int, int64_t categoryId, StoreMode = StoreMode::Catalog)
    {
        static_cast<void>(categoryId);
        return false;
    }
    virtual bool SetCollectionSortOrder(int, int64_t collectionId, StoreMode = StoreMode::Catalog)
    {
        static_cast<void>(collectionId);
        return false;
    }

protected:
    ~IEntryCatalogValues() = default;
};

// How a picture was worked on. The setters write files: beside the kept original of a picture that can be saved, into
// the sidecar of any other. False when that failed; nothing has changed then.
class IEntryDevelopment {
public:
    virtual bool IsImageEdited(LoadMode = LoadMode::Loaded) const { return false; }
    virtual bool IsDeveloped(LoadMode = LoadMode::Loaded) const { return false; }
    virtual QString GetDevelopSettings(LoadMode = LoadMode::Loaded) const { return {}; }
    virtual bool IsDevelopSettingsUsed(LoadMode = LoadMode::Loaded) const { return false; } // by its developed variant
    virtual bool HasSnapshots(LoadMode = LoadMode::Loaded) const { return false; }
    virtual QStringList GetSnapshots(LoadMode = LoadMode::Loaded) const { return {}; }

    virtual bool SetImageEdited(bool) { return false; }
    virtual bool SaveDevelopSettings(const QString&, DevelopedVariant = DevelopedVariant::Stays) { return false; }
    virtual bool SetDevelopSettingsUsed(bool) { return false; }
    virtual bool SetSnapshots(const QStringList&) { return false; }

protected:
    ~IEntryDevelopment() = default;
};

enum class AudioNoteSaved { No, InPicture, Beside, BesideInstead }; // the last: its format could hold it

// What was spoken about a picture: inside its file, or beside it in one of its name that ends with ".wav".
class IEntryAudioNote {
public:
    virtual bool HasAudio(LoadMode = LoadMode::Loaded) const { return false; }
    virtual QString FindAudioNote() const { return {}; } // the path of that file, if it is there
    virtual bool CopyAudioNote(const QString& target) const { return static_cast<void>(target), false; }
    // Takes a WAV file: into the picture where its format can hold it, else beside it. What was there goes to the
    // trash.
    virtual AudioNoteSaved SaveAudioNote(const QString& sound) { return static_cast<void>(sound), AudioNoteSaved::No; }
    virtual bool RemoveAudioAnnotation() { return false; }

protected:
    ~IEntryAudioNote() = default;
};

// Any metadata field by its number.
class IEntryMetadata {
public:
    virtual bool GetMetadata(int field, MetadataValue&, LoadMode = LoadMode::CatalogOrFile) const
    {
        return static_cast<void>(field), false;
    }
    virtual bool SetMetadata(int field, const MetadataValue&, StoreMode = StoreMode::Catalog)
    {
        return static_cast<void>(field), false;
    }
    // Into the file or its sidecar: the values that the entry has now. Fields that files don't keep are left out.
    virtual bool WriteMetadataFields(const std::vector<int>&) { return false; }
    // From the file and the catalog. Only the four of the place where it was taken can go.
    virtual bool RemoveMetadataFields(const std::vector<int>&) { return false; }

protected:
    ~IEntryMetadata() = default;
};

// What kind of thing an entry is. Cheap: names and the directory answer, no file is opened.
class IEntryKindTests {
public:
    virtual bool IsFolder() const { return false; }
    virtual bool IsFile() const { return !IsFolder(); }
    virtual bool IsImage() const { return false; } // a decoder reads it
    virtual bool IsRaw() const { return false; }
    virtual bool IsVideo() const { return false; }
    virtual bool IsAudio() const { return false; }
    virtual bool IsMedia() const { return IsVideo() || IsAudio(); }
    virtual bool IsDocumentFormat() const { return false; }
    virtual bool IsAnimatedFormat() const { return false; }
    virtual bool IsArchive() const { return false; }
    virtual bool IsXmpFile() const { return false; }
    virtual bool CanSave() const { return false; } // an encoder writes its format
    virtual bool IsVolumeRoot() const { return false; }
    virtual bool IsOnUnmountedVolume() const { return false; }
    virtual bool IsCatalogable() const { return false; }

protected:
    ~IEntryKindTests() = default;
};

// Pixels. These decode: never on the window's thread.
class IEntryImages {
public:
    virtual bool GetCatalogThumbnail(orv::CDIBPtr&) const { return false; }     // as it is stored, current or not
    virtual std::shared_ptr<orv::Image> GetImage() const { return {}; }         // with its develop settings
    virtual std::shared_ptr<orv::Image> GetOriginalImage() const { return {}; } // null when none was kept
    virtual QSize GetImageDimensions() const { return {}; }                     // as shown, turned pictures included

protected:
    ~IEntryImages() = default;
};

// What a folder does. For files all of it is neutral.
class IEntryFolder {
public:
    virtual FolderKind GetFolderKind() const { return FolderKind::None; }
    virtual std::shared_ptr<CVirtualFolder> GetFolder() const { return {}; }

    // Appends the children. False when it was stopped or the folder can't be read; what was found is there all the
    // same.
    virtual bool EnumerateChildren(CDirRefTable&, const ListingProgress& = {}, QString* error = nullptr) const
    {
        return static_cast<void>(error), false;
    }
    virtual bool HasChildren(bool archivesToo, bool hiddenToo) const
    {
        return static_cast<void>(archivesToo), static_cast<void>(hiddenToo), false;
    }

    virtual bool CanCreateFiles(QString* error = nullptr) const { return static_cast<void>(error), false; }
    virtual bool CanCreateFolders(QString* error = nullptr) const { return static_cast<void>(error), false; }
    virtual DirEntryRefCountPtr CreateFolder(const QString& name, QString* error = nullptr);
    virtual bool IsDropTarget() const { return false; }

    virtual int64_t GetCatalogFolderID(bool create) const { return static_cast<void>(create), 0; }
    virtual bool IsExcluded() const { return false; } // kept out of the catalog
    virtual bool SetExclusionState(bool) { return false; }
    virtual FolderSortOrder GetFolderSortOrder() const { return {}; }
    virtual bool SetFolderSortOrder(FolderSortOrder) { return false; }

    virtual EntryCapabilities GetCapabilities() const { return {}; }

protected:
    ~IEntryFolder() = default;
};

// For catalog code that reads or fills the record itself.
class IEntryRecord {
public:
    // Null when the entry has no record; else the caller holds the record's lock until UnlockRecord.
    virtual CDBAssetRec* LockRecord() const { return nullptr; }
    virtual void UnlockRecord() const { }
    virtual void MergeRecord(const CDBAssetRec&) { }
    virtual bool CommitRecord(bool addIfMissing) { return static_cast<void>(addIfMissing), false; }
    virtual void ClearScanTime() { } // the next scan reads the file again
    virtual void ForgetRecord() { }  // the next question asks the catalog again

protected:
    ~IEntryRecord() = default;
};

class IDirEntry
    : public IEntryIdentity
    , public IEntryTexts
    , public IEntryFileFacts
    , public IEntryCatalogValues
    , public IEntryDevelopment
    , public IEntryAudioNote
    , public IEntryMetadata
    , public IEntryKindTests
    , public IEntryImages
    , public IEntryFolder
    , public IEntryRecord {
public:
    IDirEntry() = default;
    IDirEntry(const IDirEntry&) = delete;
    IDirEntry& operator=(const IDirEntry&) = delete;

protected:
    virtual ~IDirEntry() = default;

    // The last handle is going. Under the entry lock: leaves the places where a search could still find it.
    virtual void LeaveCaches() { }

private:
    friend class DirEntryRefCountPtr;
    mutable std::atomic<uint32_t> m_handles = 0;
};
