// CApplyContext: one file, and what it is going to say. On a worker: it reads the file.
//
//     CApplyContext context(entry, settings, number);
//     context.GetValueText(item);      the preview of one field
//     context.Apply(categories);       all of them
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Metadata/MetadataValue.h"
#include "Products/Mirell/BatchTools/Metadata/CBatchSetMetadata.h"

#include <QHash>

#include <map>
#include <mutex>

struct FieldEdit;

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
    using Values = std::vector<MetadataValue>;
    // `ofFile`: what the file counts as saying; else it is read when that is first needed.
    CApplyContext(
        DirEntryRefCountPtr entry, const CBatchSetMetadata& settings, int number, std::optional<Values> ofFile = {});

    [[nodiscard]] static Values ReadFile(const DirEntryRefCountPtr& entry);

    [[nodiscard]] QString GetValueText(const CItem& item);
    // Each problem is a sentence for people; all else was done.
    [[nodiscard]] QStringList Apply(CCategoryFinder& categories);

private:
    // Of fields with several values.
    struct Words {
        bool keepsOwn = false; // with all that hangs on them, and not only their names
        QStringList texts;     // the own ones too
    };

    [[nodiscard]] const CMetadataFieldDefn& Definition(METADATA_TAG tag) const;
    [[nodiscard]] MetadataValue Read(METADATA_TAG tag);
    [[nodiscard]] QString ReadText(METADATA_TAG tag); // as people see it

    [[nodiscard]] QString GetRefusal(const CItem& item) const; // why the file can't have this field
    [[nodiscard]] QString Expand(const QString& pattern, const QString& own) const;
    [[nodiscard]] QString GetText(const CItem& item);
    [[nodiscard]] Words GetWords(const CItem& item);
    [[nodiscard]] int GetChoice(const CItem& item);
    [[nodiscard]] orv::FileTime GetDate(const CItem& item);

    [[nodiscard]] std::optional<FieldEdit> MakeEdit(const CItem& item, QStringList& problems);
    [[nodiscard]] bool Assign(const CItem& item, CCategoryFinder& categories);

    const DirEntryRefCountPtr m_entry;
    const CBatchSetMetadata& m_settings;
    const int m_number;
    std::optional<Values> m_ofFile;
};

// What camera files that share a sidecar say before the first of them is changed. Else the second would get "* and
// more" twice.
class CSharedSidecars {
public:
    explicit CSharedSidecars(CDirRefTable files)
        : m_files(std::move(files))
    {
    }
    void Look(const DirEntryRefCountPtr& file); // at each of them, on one thread
    [[nodiscard]] std::optional<CApplyContext::Values> Find(const DirEntryRefCountPtr& file) const;

private:
    const CDirRefTable m_files;
    QHash<QString, int> m_users; // how many of the files each sidecar has
    QHash<QString, CApplyContext::Values> m_before;
};

// "###" becomes the number in three digits or more, "\#" a "#".
[[nodiscard]] QString ExpandNumbers(const QString& pattern, int number);
