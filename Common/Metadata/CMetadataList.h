// CMetadataList: what a picture says about itself, block by block, on its way between codecs and callers.
//
// A list has at most one item of a kind. The blocks are as the file has them; Split turns them into values, and
// BuildMetadataList puts changed values back into blocks.
#pragma once

#include "Common/Metadata/ExifMetadata.h"
#include "Common/Metadata/IptcMetadata.h"
#include "Common/Metadata/MetadataKind.h"
#include "Common/Metadata/OrvMetadata.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <QByteArray>

#include <functional>
#include <memory>
#include <vector>

class CMetadataList;

class CMetadataItem {
public:
    CMetadataItem(const orv::Guid& kind, QByteArray bytes)
        : m_kind(kind)
        , m_bytes(std::move(bytes))
    {
    }
    virtual ~CMetadataItem() = default;

    [[nodiscard]] const orv::Guid& Kind() const { return m_kind; }
    // EXIF: the TIFF structure; IPTC: datasets; XMP and own metadata: a packet; texts: UTF-8; else the content.
    [[nodiscard]] const QByteArray& Bytes() const { return m_bytes; }

private:
    orv::Guid m_kind;
    QByteArray m_bytes;
};

// The whole content of a file: a colour profile, a sound. Empty when the file can't be read.
class CFileMetadataItem : public CMetadataItem {
public:
    CFileMetadataItem(const orv::Guid& kind, const QString& path);
};

class CStringMetadataItem : public CMetadataItem {
public:
    CStringMetadataItem(const orv::Guid& kind, const QString& text)
        : CMetadataItem(kind, text.toUtf8())
    {
    }
};

// Changes of our own metadata on their way into a file. There it lies inside the XMP packet.
class COrvMetadataItem : public CMetadataItem {
public:
    explicit COrvMetadataItem(const OrvMetadata& own);
    [[nodiscard]] const OrvMetadata& GetValues() const { return m_values; }

private:
    OrvMetadata m_values;
};

// Where the maker note lay in its TIFF structure; its pointers count from there.
class CMakerNoteMetadataItem : public CMetadataItem {
public:
    explicit CMakerNoteMetadataItem(uint32_t makerId)
        : CMetadataItem(MetadataKind::MakerNote, {})
        , m_makerId(makerId)
    {
    }
    [[nodiscard]] uint32_t GetMakerId() const { return m_makerId; } // the offset; bit 31: big-endian

private:
    uint32_t m_makerId;
};

// An XMP packet, and whose values win where it differs from the file's EXIF and IPTC data.
class CXmpMetadataItem : public CMetadataItem {
public:
    enum class Rank {
        Oldest,
        NewerThanIptc, // its writer marked it so
        Newest         // of a sidecar: the file itself is never changed
    };

    CXmpMetadataItem(QByteArray packet, Rank rank)
        : CMetadataItem(MetadataKind::Xmp, std::move(packet))
        , m_rank(rank)
    {
    }
    [[nodiscard]] Rank GetRank() const { return m_rank; }

private:
    Rank m_rank;
};

// One value that describes a sound or a film.
struct MediaItem {
    int key = 0; // 61440 to 61445, 61696 to 61713
    QString text;
};
using MediaMetadata = std::vector<MediaItem>;

// Made of lines "61442=Title".
class CMediaMetadataItem : public CMetadataItem {
public:
    explicit CMediaMetadataItem(const QByteArray& lines);
    [[nodiscard]] const MediaMetadata& GetValues() const { return m_values; }

private:
    MediaMetadata m_values;
};

class CNestedListMetadataItem : public CMetadataItem {
public:
    explicit CNestedListMetadataItem(std::shared_ptr<CMetadataList> list)
        : CMetadataItem(MetadataKind::NestedList, {})
        , m_list(std::move(list))
    {
    }
    [[nodiscard]] const std::shared_ptr<CMetadataList>& GetList() const { return m_list; }

private:
    std::shared_ptr<CMetadataList> m_list;
};

// The number that codecs have for such items (orv_blob_kind); 0 for a kind that is no block of a file.
[[nodiscard]] unsigned BlockKindOf(const orv::Guid& kind);

// A list's blocks as values.
struct PictureMetadata {
    ExifMetadata exif;
    IptcMetadata iptc;
    OrvMetadata own;
};

class CMetadataList {
public:
    using Item = std::shared_ptr<const CMetadataItem>;

    CMetadataList() = default;
    explicit CMetadataList(const std::vector<orv::MetaBlock>& blocks); // as ReadMetaBlocks answers them

    [[nodiscard]] int GetCount() const { return static_cast<int>(m_items.size()); }
    [[nodiscard]] auto begin() const { return m_items.begin(); }
    [[nodiscard]] auto end() const { return m_items.end(); }

    [[nodiscard]] Item FindItem(const orv::Guid& kind) const; // null: there is none
    [[nodiscard]] bool HasKind(const orv::Guid& kind) const { return FindItem(kind) != nullptr; }

    void Add(Item item); // replaces an item of the same kind
    void Add(const CMetadataList& other);
    void AddMissing(const CMetadataList& other); // only kinds that this list doesn't have
    void RemoveKind(const orv::Guid& kind);

    [[nodiscard]] std::shared_ptr<CMetadataList> GetNestedList() const;
    [[nodiscard]] const MediaMetadata* GetMedia() const; // valid as long as the list
    [[nodiscard]] QString GetComment() const;

    // The values. Where IPTC and XMP both have one and differ, the side that was changed last wins. Split() reads all
    // three, which takes less time than one after the other.
    [[nodiscard]] PictureMetadata Split() const;
    [[nodiscard]] PictureMetadata SplitWithoutIptc() const; // spares most files the parsing of their XMP packet
    [[nodiscard]] ExifMetadata GetExif() const;
    [[nodiscard]] IptcMetadata GetIptc() const;
    [[nodiscard]] OrvMetadata GetOwn() const;

    // The blocks that WriteMetaBlocks and the codecs take.
    [[nodiscard]] std::vector<orv::MetaBlock> ToBlocks() const;

private:
    std::vector<Item> m_items;
};

// What to change in a file's metadata. Null: leave it.
struct MetadataChanges {
    const ExifMetadata* exif = nullptr; // an item without a value removes the entry
    const IptcMetadata* iptc = nullptr; // an item without texts removes the field
    const OrvMetadata* own = nullptr;   // likewise
    const QString* comment = nullptr;   // empty removes it
};

// The kinds that a format has a standard place for. What doesn't fit elsewhere goes into XMP.
struct NativeMetadata {
    bool exif = true, iptc = true, xmp = true;
};

// A new list with the changes merged into the source's blocks; whatever they don't name stays to the byte. IPTC and
// XMP are kept in step. Null when a block of the source is damaged: it is better left alone.
[[nodiscard]] std::shared_ptr<CMetadataList> BuildMetadataList(
    const CMetadataList* source, const MetadataChanges& changes, NativeMetadata native = {});

// For files whose pixels change: the source's EXIF data without its thumbnail and without what described the old
// image data.
[[nodiscard]] QByteArray ExifForNewPixels(const QByteArray& exifBlock);

enum MetadataRemoval : unsigned { RemoveExif = 1, RemoveIptc = 2, RemoveOwn = 4, RemoveFaces = 8 };
[[nodiscard]] std::shared_ptr<CMetadataList> RemoveMetadataKinds(const CMetadataList& source, unsigned removal);
