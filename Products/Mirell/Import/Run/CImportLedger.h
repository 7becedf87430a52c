// CImportLedger: what of one card or folder has arrived where.
//
// A program that is killed between a picture's copying and the end of its import would otherwise not know the picture
// again: its file gets metadata and is turned, and then has other bytes than the one on the card. It also tells of
// unfinished files that a killed import left. Any thread.
#pragma once

#include "Common/Platform/CVerifiedCopy.h"
#include "Products/Mirell/Devices/IImportController.h"
#include "Products/Mirell/Devices/ImportSource.h"

#include <QHash>

#include <mutex>
#include <optional>

class QFile;

class CImportLedger {
public:
    struct Record {
        uint64_t size = 0; // of the file there
        orv::FileTime modified{};
        orv::ContentHash contents{};
        QString target, backup;
        bool hasArrived = false; // else it was about to, and only a look at its place tells
        QString volume{};        // where the import made the target; none: it was there, perhaps as the original itself

        // What the import has made of the new file: it turns it and writes into it. No date: it was ended before.
        uint64_t finalSize = 0;
        orv::FileTime finalModified{};
        orv::ContentHash finalContents{};
        [[nodiscard]] bool IsFinished() const { return finalModified != orv::FileTime::None; }
        [[nodiscard]] bool IsAsWeLeftIt() const; // by size and date
    };

    // `source`: any name for the card or folder that stays the same. `folder`: where it is now.
    CImportLedger(const QString& source, const QString& folder);
    explicit CImportLedger(const ImportSource& source);
    ~CImportLedger();

    // Nothing when that has changed since. Its date may differ by what a card's clock has moved.
    [[nodiscard]] std::optional<Record> Find(const ImportFile& file) const;

    void NoteUnfinished(const QStringList& paths);           // which will have been renamed, or be gone
    void Note(const ImportFile& file, const Record& record); // before it gets its name, and when it has
    // `isOurWork`: a person can't have changed the new file before.
    void NoteTurned(const ImportFile& file, bool isOurWork) { NoteFinal(file, isOurWork, false); }
    void NoteFinished(const ImportFile& file, bool isOurWork) { NoteFinal(file, isOurWork, true); }

    void Forget(const ImportFile& file); // it was deleted there

    // Before an import, while the card is there: when it has become much, the oldest of what isn't on it is forgotten.
    // The rest may be on another card of the same number. And after one.
    void Tidy(const std::function<bool(const QString& path)>& isThere = {});

private:
    [[nodiscard]] bool Load(); // false: it is there, and can't be read just now
    void NoteFinal(const ImportFile& file, bool isOurWork, bool isFinished);
    void Append(const QByteArray& line);

    using Key = std::pair<QString, uint64_t>; // the path below the folder, and the size: two cards may have one path
    [[nodiscard]] Key GetKey(const QString& path, uint64_t size) const;

    const QString m_path, m_folder; // this with a slash

    mutable std::mutex m_lock; // guards the four below
    std::unique_ptr<QFile> m_file;
    QHash<Key, Record> m_records;
    QStringList m_unfinished;
    bool m_isRead; // last: reading fills the others
};
