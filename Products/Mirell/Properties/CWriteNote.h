// CWriteNote: what people typed for pictures, noted until it is in their files. What a killed program leaves is written
// at its next start.
#pragma once

#include "Products/Mirell/Properties/FieldEdit.h"

#include <QHash>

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
    // Of one that was left: whether nobody has changed or moved the picture since.
    [[nodiscard]] bool IsWanted(const QString& path);
    void SetWritten(const QString& path);
    void Forget(); // all is written, or isn't wanted any more
    void Leave();  // the next start writes the rest

    // An older text is written into a picture: those that wait still want to be written there.
    enum class Write { Begins, Ends };
    static void Follow(const QString& path, Write write);

    // The oldest first, without those of drives that are away, and those that have ended the program again and again.
    [[nodiscard]] static QStringList FindLeft();
    void CountAttempt(); // before one that was left is written
    [[nodiscard]] MetadataJob Read(CDataManager& dataManager);

private:
    void SetMark(const QString& path, const QString& mark);

    const QString m_path;
    const bool m_isLeft;
    std::mutex m_lock; // guards the files and what follows
    bool m_isKept;
    QHash<QString, QString> m_marks; // of the pictures that aren't written yet; empty: one of our texts may be there
};
