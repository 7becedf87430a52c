// CFieldChanges: new values of metadata fields, sorted by where files keep them.
//
//     CFieldChanges changes;
//     changes.Add(caption);
//     WriteFieldChanges(path, changes);
#pragma once

#include "Common/Base/Result.h"
#include "Common/Metadata/CMetadataList.h"
#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/MetadataValue.h"

class CFieldChanges {
public:
    // A value without data removes the field. False when files don't keep this field, or it is never written.
    bool Add(const MetadataValue& value);

    // The faces also as other programs read them: in the picture as it is stored, before it is turned for display.
    void SetForeignRegions(const CRegions& regions) { m_own.Set(OwnKey::ForeignRegions, regions.ToText()); }

    [[nodiscard]] bool IsEmpty() const;
    [[nodiscard]] MetadataChanges Get() const; // valid as long as this object

    [[nodiscard]] static bool CanWrite(METADATA_TAG tag);

private:
    bool AddExif(const MetadataValue& value, uint16_t tag);
    void AddIptc(const MetadataValue& value, uint32_t key);
    void AddOwn(const MetadataValue& value, OwnKey key);

    ExifMetadata m_exif;
    IptcMetadata m_iptc;
    OrvMetadata m_own;
    std::optional<QString> m_comment;
};

enum class IfNoRoom { Fail, UseSidecar };

// Into the file; when its format is never changed, into its sidecar.
orv::Result<> WriteFieldChanges(
    const QString& path, const CFieldChanges& changes, IfNoRoom ifNoRoom = IfNoRoom::UseSidecar);
