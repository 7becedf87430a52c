// CWriteNote: what people typed for pictures, noted until it is in their files. What a killed program leaves is written
// at its next start, or when the drive is there again.
#pragma once

#include "Products/Mirell/Properties/FieldEdit.h"

#include <QHash>
#include <QJsonObject>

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
    ~CWriteNote();
    CWriteNote(const CWriteNote&) = delete;
    CWriteNote& operator=(const CWriteNote&) = delete;

    void Keep(const MetadataJob& job); // before the first picture is written; whoever calls it second waits for that
    // For pictures that can't be asked now, or aren't as the catalog knows them: each gets its texts when it is again
    // the one with this record. All of one drive.
    void KeepForRecords(const MetadataJob& job, const std::vector<int64_t>& assetIDs);
    // A picture, as long as it is written. `catalogTexts`: by their fields, those to which something is added.
    void Begin(const QString& path, const QJsonObject& catalogTexts = {});
    void End(const QString& path);
    void LeaveOut(const QString& path); // it isn't written; newer notes find it changed, too
    // Of one that was left. Changed: by somebody else.
    enum class Picture { Waits, HasText, Changed };
    [[nodiscard]] Picture LookAt(const IDirEntry& file);
    // Whether "* in summer" isn't in the catalog yet, which says `text` now.
    [[nodiscard]] bool MayAddTo(const QString& path, METADATA_TAG tag, const QString& text);
    void Forget(); // all is written, or isn't wanted any more
    void Leave();  // the next start writes the rest

    // The oldest first, without those that are in hand already, those of drives that are away, and those that have
    // ended the program again and again.
    [[nodiscard]] static QStringList FindLeft();
    // What is typed is newer than all that was left: it isn't written before that has its place in the queue.
    static void SetLeftAreQueued(bool queued);
    static void WaitUntilLeftAreQueued();
    void CountAttempt(); // before one that was left is written
    [[nodiscard]] MetadataJob Read(CDataManager& dataManager);

private:
    void Store(const MetadataJob& job, const QString& drive) const;
    void TellNewer(const QString& path, bool isInWork);
    void SetMark(const QString& path, const QString& mark);

    const QString m_path;
    const bool m_isLeft;
    std::mutex m_lock; // guards the files and what follows
    bool m_isKept;
    QHash<QString, QString> m_marks; // of the pictures that aren't written yet; empty: an older text may be there
    // By the program that was killed, with their catalog texts: if they have changed, they have their text.
    QHash<QString, QJsonObject> m_begun;
};
