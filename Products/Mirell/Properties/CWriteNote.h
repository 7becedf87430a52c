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
    ~CWriteNote() { Begin(); }
    CWriteNote(const CWriteNote&) = delete;
    CWriteNote& operator=(const CWriteNote&) = delete;

    void Keep(const MetadataJob& job); // before the first picture is written; whoever calls it second waits for that
    void Begin();                      // from here on, a picture that changes has got its text
    void Forget();                     // all is written, or isn't wanted any more
    // An older text was written into it: those that wait still want to be written there.
    static void Follow(const QString& path);

    // The oldest first, without those of drives that are away, and those that have ended the program again and again.
    [[nodiscard]] static QStringList FindLeft();
    void CountAttempt(); // before one that was left is written
    // Only those that nobody has changed or moved since.
    [[nodiscard]] MetadataJob Read(CDataManager& dataManager) const;

private:
    void NoteChange(const QString& path);

    const QString m_path;
    std::mutex m_lock; // guards the file and what follows
    bool m_isKept = false;
};
