#include "Products/Mirell/BatchTools/Metadata/PlannedEdits.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/MergedValues.h"

CFileValues::CFileValues(DirEntryRefCountPtr entry)
    : m_entry(std::move(entry))
{
}

MetadataValue CFileValues::Read(METADATA_TAG tag)
{
    MetadataValue value;
    if (!IsInFile(tag)) {
        m_entry->GetMetadata(tag, value);
        return value;
    }
    if (!m_ofFile) {
        const auto list = m_entry->IsFolder() ? orv::Failure("no file") : ReadFileMetadata(m_entry->GetPath());
        m_ofFile = list ? ReadFieldValues((*list)->Split(), **list,
                       [&](METADATA_TAG field) { return &m_entry->GetDataManager()->GetFieldDefinition(field); })
                        : std::vector<MetadataValue>();
    }
    const auto found = std::ranges::find(*m_ofFile, tag, &MetadataValue::GetTag);
    return found == m_ofFile->end() ? value : *found;
}

std::vector<int64_t> CFileValues::ReadAssigned(METADATA_TAG tag) const
{
    CDataManager& data = *m_entry->GetDataManager();
    const CDirRefTable one({m_entry});
    std::vector<int64_t> ids;
    for (const auto& link : tag == MDSF_DB_KEYWORDS ? data.GetKeywordHelper()->GetEntryKeywords(one)
                                                    : data.GetCategoryHelper()->GetEntryCategories(one))
        ids.push_back(link.first);
    return ids;
}

bool CFileValues::HasStill(const PlannedEdit& planned)
{
    const FieldEdit& edit = planned.edit;
    if (!IsAssignedField(edit.tag))
        return ToPlainText(Read(edit.tag)) == planned.before;
    const std::vector<int64_t> has = ReadAssigned(edit.tag);
    const auto isThere = [&](int64_t id) { return std::ranges::count(has, id) > 0; };
    // Its new ones come before the old ones go. If some of these are gone already, a person was there.
    return std::ranges::all_of(edit.addedIDs, isThere) ? std::ranges::any_of(edit.removedIDs, isThere)
                                                       : std::ranges::all_of(edit.removedIDs, isThere);
}

bool CFileValues::HasNew(const PlannedEdit& planned)
{
    const FieldEdit& edit = planned.edit;
    const CMetadataFieldDefn& field = m_entry->GetDataManager()->GetFieldDefinition(edit.tag);
    MetadataValue wanted;
    if (edit.time)
        wanted.SetFileTime(&field, *edit.time);
    else if (edit.isWholeList)
        wanted.SetStrings(&field, edit.added);
    else if (const QString text = edit.text.trimmed(); !text.isEmpty())
        wanted.SetFromText(&field, text);
    return ToPlainText(Read(edit.tag)) == ToPlainText(wanted);
}

QStringList ApplyPlanned(const DirEntryRefCountPtr& entry, const std::vector<PlannedEdit>& planned)
{
    QStringList problems;
    std::vector<FieldEdit> edits, assigned;
    for (const PlannedEdit& each : planned)
        (IsAssignedField(each.edit.tag) ? assigned : edits).push_back(each.edit);
    if (const orv::Result<> applied = edits.empty() ? orv::Result<>() : ApplyEdits(entry, edits); !applied)
        problems += QString::fromStdString(applied.error().message);
    for (const FieldEdit& edit : assigned)
        if (!ApplyAssignments(CDirRefTable({entry}), edit, *entry->GetDataManager()))
            problems += orv::Str(59114, "The catalog didn't take the change.");
    return problems;
}
