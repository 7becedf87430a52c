// CWriteNote: what people typed for pictures, noted until it is in their files. What a killed program leaves is written
// at its next start.
#pragma once

#include "Products/Mirell/Properties/FieldEdit.h"

#include <mutex>

struct MetadataJob {
    CDirRefTable entries;
    std::vector<FieldEdit> edits;
    std::vector<int> numbers = {}; // running ones of a second attempt, one for each; else they begin at 0
};

// All of it on workers.
class CWriteNote {
public:
    CWriteNote();
    explicit CWriteNote(const QString& path); // of one that was left

    void Keep(const MetadataJob& job); // before the first picture is written; whoever calls it second waits for that
    void Forget();                     // all is written, or isn't wanted any more

    [[nodiscard]] static QStringList FindLeft();
    // Only those that nobody has changed or moved since.
    [[nodiscard]] MetadataJob Read(CDataManager& dataManager) const;

private:
    const QString m_path;
    std::mutex m_lock; // guards the file and what follows
    bool m_isKept = false;
};
