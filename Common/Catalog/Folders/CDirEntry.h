// CDirEntry: the one directory entry there is: a file, a folder, a mounted volume or a lost catalog item.
//
// Small on purpose, since a listing may have a hundred thousand: the name, the facts of the directory, and a
// place in the entry cache. What the catalog knows is a CAsset, made when somebody first asks for it.
// CDirEntryFactory makes entries; the path of an entry is that of its folder and its name, so a folder that is
// renamed takes everything below it along.
#pragma once

#include "Common/Catalog/Folders/CVirtualFolder.h"
#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Catalog/Model/CAsset.h"
#include "Common/Platform/Files.h"

#include <mutex>

class CDirEntry final : public IDirEntry {
public:
    CDirEntry(CDataManager* dataManager, DirEntryRefCountPtr parent, QString name, EntryKind kind = EntryKind::Item);

    // What a listing or a look at the disk found out.
    void SetFileKind(orv::FileKind kind, bool isLink);
    bool SetFileInfo(const orv::FileInfo& info); // true when something changed
    bool RefreshFileInfo() const;                // asks the disk; false when the file is gone
    [[nodiscard]] bool HasFileInfo() const;
    // What the disk told last, also when the file has gone since. Nothing when nobody has asked.
    [[nodiscard]] std::optional<orv::FileInfo> GetLastFileInfo() const;

    // Identity
    uint32_t GetUniqueID() const override { return m_uniqueId; }
    EntryKind GetKind() const override { return m_kind; }
    CDataManager* GetDataManager() const override { return m_pDataManager; }
    QString GetName() const override;
    QString GetPath() const override;
    DirEntryRefCountPtr GetParent() const override;
    bool IsLink() const override;
    DirEntryRefCountPtr GetLinkTarget(bool refresh) const override;
    bool Exists(bool refresh) const override;
    int64_t GetAssetID(LoadMode mode) const override;
    int64_t GetFolderID(bool create) const override;
    int64_t GetFileTypeID() const override;

    // Texts
    QString GetDisplayName() const override;
    QString GetDisplayPath() const override;
    QString GetLocationText() const override;
    QString GetTypeName() const override;
    QString GetFileSizeText(LoadMode mode) const override;
    QString GetPixelSizeText(LoadMode mode) const override;
    QString GetImageInfoText(LoadMode mode) const override;
    QString GetOrientationText(LoadMode mode) const override;
    QString GetUncompressedSizeText(LoadMode mode) const override;
    QString GetIconName() const override;

    // Facts
    std::optional<int64_t> GetFileSize(LoadMode mode) const override;
    orv::FileTime GetModifiedTime(LoadMode mode) const override;
    orv::FileTime GetCreatedTime(LoadMode mode) const override;
    orv::FileTime GetAccessedTime(LoadMode mode) const override;
    bool IsHidden() const override;
    bool IsReadOnly() const override;
    bool SetReadOnly(bool readOnly) override;
    std::optional<int> GetWidth(LoadMode mode) const override;
    std::optional<int> GetHeight(LoadMode mode) const override;
    std::optional<int> GetBitDepth(LoadMode mode) const override;
    std::optional<int> GetPageCount(LoadMode mode) const override;
    orv::FileTime GetExifDate(LoadMode mode) const override;
    bool HasEmbeddedColorProfile(LoadMode mode) const override;
    bool IsThumbnailRotated(LoadMode mode) const override;

    // Catalog
    int GetRating(LoadMode mode) const override;
    QString GetLabel(LoadMode mode) const override;
    bool IsTagged(LoadMode mode) const override;
    QString GetCaption(LoadMode mode) const override;
    QString GetAuthor(LoadMode mode) const override;
    QString GetNotes(LoadMode mode) const override;
    orv::FileTime GetCatalogDate(LoadMode mode) const override;
    bool SetRating(int rating, StoreMode mode) override;
    bool SetLabel(const QString& label, StoreMode mode) override;
    bool SetTagged(bool tagged, StoreMode mode) override;
    bool SetCaption(const QString& text, StoreMode mode) override;
    bool SetAuthor(const QString& text, StoreMode mode) override;
    bool SetNotes(const QString& text, StoreMode mode) override;
    bool SetCatalogDate(orv::FileTime time, StoreMode mode) override;
    bool IsCategorized(LoadMode mode) const override;
    bool IsInCollection(LoadMode mode) const override;
    bool HasKeywords(LoadMode mode) const override;
    bool HasDescription(LoadMode mode) const override;
    bool HasGpsPosition(LoadMode mode) const override;
    bool IsMetadataPending(LoadMode mode) const override;
    bool IsOrphan(LoadMode mode) const override;
    bool IsScanned() const override;
    int GetSortOrder() const override;
    int GetCategorySortOrder() const override;
    int GetCollectionSortOrder() const override;
    bool SetSortOrder(int order, StoreMode mode) override;
    bool SetCategorySortOrder(int order, int64_t categoryId, StoreMode mode) override;
    bool SetCollectionSortOrder(int order, int64_t collectionId, StoreMode mode) override;
    bool GetMetadata(int field, MetadataValue& value, LoadMode mode) const override;
    bool SetMetadata(int field, const MetadataValue& value, StoreMode mode) override;
    bool WriteMetadataFields(const std::vector<int>& fields) override;
    bool RemoveMetadataFields(const std::vector<int>& fields) override;

    // Development
    bool IsImageEdited(LoadMode mode) const override;
    bool IsDeveloped(LoadMode mode) const override;
    QString GetDevelopSettings(LoadMode mode) const override;
    bool IsDevelopSettingsUsed(LoadMode mode) const override;
    bool HasSnapshots(LoadMode mode) const override;
    QStringList GetSnapshots(LoadMode mode) const override;
    bool SetImageEdited(bool edited) override;
    bool SaveDevelopSettings(const QString& settings, DevelopedVariant variant) override;
    bool SetDevelopSettingsUsed(bool used) override;
    bool SetSnapshots(const QStringList& snapshots) override;

    // Audio note
    bool HasAudio(LoadMode mode) const override;
    QString FindAudioNote() const override;
    bool CopyAudioNote(const QString& target) const override;
    AudioNoteSaved SaveAudioNote(const QString& sound) override;
    bool RemoveAudioAnnotation() override;

    // Kinds
    bool IsFolder() const override;
    bool IsImage() const override;
    bool IsRaw() const override;
    bool IsVideo() const override;
    bool IsAudio() const override;
    bool IsDocumentFormat() const override;
    bool IsAnimatedFormat() const override;
    bool IsArchive() const override;
    bool IsXmpFile() const override;
    bool CanSave() const override;
    bool IsVolumeRoot() const override;
    bool IsOnUnmountedVolume() const override;
    bool IsCatalogable() const override;

    // Pictures
    bool GetCatalogThumbnail(orv::CDIBPtr& pixels) const override;
    std::shared_ptr<orv::Image> GetImage() const override;
    std::shared_ptr<orv::Image> GetOriginalImage() const override;
    QSize GetImageDimensions() const override;

    // Folder
    FolderKind GetFolderKind() const override;
    std::shared_ptr<CVirtualFolder> GetFolder() const override;
    bool EnumerateChildren(CDirRefTable& children, const ListingProgress& progress, QString* error) const override;
    bool HasChildren(bool archivesToo, bool hiddenToo) const override;
    bool CanCreateFiles(QString* error) const override;
    bool CanCreateFolders(QString* error) const override;
    DirEntryRefCountPtr CreateFolder(const QString& name, QString* error) override;
    bool IsDropTarget() const override;
    int64_t GetCatalogFolderID(bool create) const override;
    bool IsExcluded() const override;
    bool SetExclusionState(bool excluded) override;
    FolderSortOrder GetFolderSortOrder() const override;
    bool SetFolderSortOrder(FolderSortOrder order) override;
    EntryCapabilities GetCapabilities() const override;

    // Record
    CDBAssetRec* LockRecord() const override;
    void UnlockRecord() const override;
    void MergeRecord(const CDBAssetRec& record) override;
    bool CommitRecord(bool addIfMissing) override; // for who may have written the file
    bool NoteInCatalog(AssetField::Mask fields, const std::function<void(CDBAssetRec&)>& change); // for who hasn't
    void ClearScanTime() override;
    void ForgetRecord() override;

private:
    friend class CEntryCache;
    friend class CDirEntryFactory;
    ~CDirEntry() override;
    void LeaveCaches() override;

    [[nodiscard]] DirEntryRefCountPtr Self() const;
    [[nodiscard]] CAsset& Asset() const;       // made when there is none
    [[nodiscard]] CAsset* LoadedAsset() const; // null when nobody asked yet
    void EnsureFileKind() const;

    // A question about a link is one about what it leads to.
    template<class Result, class Ask>
    Result OfTarget(Ask ask) const
    {
        if (IsLink())
            if (const DirEntryRefCountPtr target = GetLinkTarget(false))
                return ask(static_cast<const CDirEntry&>(*target));
        return ask(*this);
    }
    // A value of the catalog's record. Painting asks every entry of a long list: nobody gets a record for that.
    template<class Result, class Read>
    Result OfRecord(AssetField::Mask fields, LoadMode mode, Read read) const
    {
        return OfTarget<Result>([&](const CDirEntry& entry) {
            CAsset* const asset = mode == LoadMode::Loaded ? entry.LoadedAsset() : &entry.Asset();
            return asset ? asset->Get<Result>(fields, mode, read) : Result();
        });
    }
    [[nodiscard]] bool HasFlag(AssetField::Mask field, TriState CDBAssetRec::*member, LoadMode mode) const;
    template<class Value>
    bool SetOwnValue(METADATA_TAG tag, Value CDBAssetRec::*member, const Value& value, StoreMode mode) const;
    void NoteAudio(bool hasAudio) const;
    // For what a file says already: the catalog follows if it may.
    void NoteInRecord(AssetField::Mask fields, const std::function<void(CDBAssetRec&)>& change) const;
    // Of a file that is gone or on a volume that isn't mounted, the catalog tells.
    [[nodiscard]] orv::FileTime GetTime(
        orv::FileTime CDirEntry::*own, AssetField::Mask field, orv::FileTime CDBAssetRec::*stored, LoadMode mode) const;
    [[nodiscard]] bool IsGone(LoadMode mode) const; // looks at the disk as far as the mode asks for
    [[nodiscard]] bool HasFormat(uint16_t flag) const;

    CDataManager* const m_pDataManager;
    const uint32_t m_uniqueId;
    const EntryKind m_kind;
    std::atomic<uint16_t> m_formatFlags; // of the name

    // Of the entry cache, under the entry lock.
    bool m_isInCache = false;
    CDirEntry* m_pNextInCache = nullptr;

    // Changed under the entry's own lock, the kind first. Read without it: a window asks a million entries in a row.
    enum class Known : uint8_t { Nothing, Kind, Info, Gone };
    mutable std::atomic<Known> m_known = Known::Nothing;
    mutable std::atomic<orv::FileKind> m_fileKind = orv::FileKind::File;

    mutable std::mutex m_lock; // guards what follows; the first two change under the entry lock too
    DirEntryRefCountPtr m_parent;
    QString m_name;
    mutable bool m_isLink = false;
    mutable bool m_isReadOnly = false;
    mutable bool m_isVolumeRoot = false;
    mutable uint64_t m_size = 0;
    mutable orv::FileTime m_modified{}, m_created{}, m_accessed{};
    mutable std::unique_ptr<CAsset> m_pAsset;
    mutable std::shared_ptr<CVirtualFolder> m_pFolder;
    mutable DirEntryRefCountPtr m_linkTarget;
};
