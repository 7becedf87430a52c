// CApplyContext: one file, and what it is going to say. On a worker: it reads the file.
//
//     CApplyContext context(entry, settings, number);
//     context.GetValueText(item);              the preview of one field
//     context.Plan(categories, problems);      all of them
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Metadata/MetadataValue.h"
#include "Products/Mirell/BatchTools/Metadata/CBatchSetMetadata.h"
#include "Products/Mirell/BatchTools/Metadata/PlannedEdits.h"

#include <map>
#include <mutex>

// Finds categories by their names, wherever they stand, and adds those that are missing. Any thread.
class CCategoryFinder {
public:
    explicit CCategoryFinder(CDataManager& dataManager);

    int64_t Obtain(const QString& name); // 0: the catalog refused
    [[nodiscard]] bool HasAdded() const { return m_hasAdded; }

private:
    CDataManager& m_dataManager;
    std::mutex m_lock; // guards the names
    std::map<QString, int64_t> m_ids;
    std::atomic<bool> m_hasAdded = false;
};

class CApplyContext {
public:
    using CItem = CBatchSetMetadata::CItem;
    CApplyContext(DirEntryRefCountPtr entry, const CBatchSetMetadata& settings, int number);

    [[nodiscard]] QString GetValueText(const CItem& item);
    // Each problem is a sentence for people; all else can be done.
    [[nodiscard]] std::vector<PlannedEdit> Plan(CCategoryFinder& categories, QStringList& problems);

private:
    // Of fields with several values.
    struct Words {
        bool keepsOwn = false; // with all that hangs on them, and not only their names
        QStringList texts;     // the own ones too
    };

    [[nodiscard]] const CMetadataFieldDefn& Definition(METADATA_TAG tag) const;
    [[nodiscard]] MetadataValue Read(METADATA_TAG tag) { return m_values.Read(tag); }
    [[nodiscard]] QString ReadText(METADATA_TAG tag); // as people see it

    [[nodiscard]] QString GetRefusal(const CItem& item) const; // why the file can't have this field
    [[nodiscard]] QString Expand(const QString& pattern, const QString& own) const;
    [[nodiscard]] QString GetText(const CItem& item);
    [[nodiscard]] Words GetWords(const CItem& item);
    [[nodiscard]] int GetChoice(const CItem& item);
    [[nodiscard]] orv::FileTime GetDate(const CItem& item);

    [[nodiscard]] std::optional<FieldEdit> MakeEdit(const CItem& item, QStringList& problems);
    [[nodiscard]] FieldEdit MakeAssignment(const CItem& item, CCategoryFinder& categories, QStringList& problems);

    const DirEntryRefCountPtr m_entry;
    const CBatchSetMetadata& m_settings;
    const int m_number;
    CFileValues m_values;
};

// "###" becomes the number in three digits or more, "\#" a "#".
[[nodiscard]] QString ExpandNumbers(const QString& pattern, int number);
