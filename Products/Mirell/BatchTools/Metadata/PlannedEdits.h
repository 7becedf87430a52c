// What files are going to say, worked out before the first of them is written: "* in summer" is "Lake in summer" by
// then. So a program that was killed can go on, and no text is added twice.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Products/Mirell/Properties/FieldEdit.h"

struct PlannedEdit {
    FieldEdit edit;
    QString before; // what the field said; of keywords and categories nothing, which are given and taken by id
};

// What a file says now: another program may have been there since the catalog looked. On a worker.
class CFileValues {
public:
    explicit CFileValues(DirEntryRefCountPtr entry);

    [[nodiscard]] MetadataValue Read(METADATA_TAG tag); // the file only once
    [[nodiscard]] std::vector<int64_t> ReadAssigned(METADATA_TAG tag) const;
    [[nodiscard]] bool HasStill(const PlannedEdit& planned); // what it had before
    [[nodiscard]] bool HasNew(const PlannedEdit& planned);   // of fields in the file

private:
    const DirEntryRefCountPtr m_entry;
    std::optional<std::vector<MetadataValue>> m_ofFile;
};

[[nodiscard]] constexpr bool IsInFile(METADATA_TAG tag)
{
    return IsExifField(tag) || IsIptcField(tag);
}

// What went wrong, in sentences for people; all else was done.
[[nodiscard]] QStringList ApplyPlanned(const DirEntryRefCountPtr& entry, const std::vector<PlannedEdit>& planned);
