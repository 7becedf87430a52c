// CImportLedger: what of one card or folder has arrived where.
//
// A program that is killed between a picture's copying and the end of its import would otherwise not know the picture
// again: its file gets metadata and is turned, and then has other bytes than the one on the card. It also tells of
// unfinished files that a killed import left. Any thread.
#pragma once

#include "Common/Platform/CVerifiedCopy.h"
#include "Products/Mirell/Devices/IImportController.h"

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
        bool isOurs = false;     // else the target was there before, and may be the original itself

        // When the import had done all it wanted with the new file; none: it was ended before.
        uint64_t finalSize = 0;
        orv::FileTime finalModified{};
        [[nodiscard]] bool IsFinished() const { return finalModified != orv::FileTime::None; }
    };

    // `source`: any name for the card or folder that stays the same. `folder`: where it is now.
    CImportLedger(const QString& source, const QString& folder);
    ~CImportLedger();

    // Nothing when that has changed since. Its date may differ by what a card's clock has moved.
    [[nodiscard]] std::optional<Record> Find(const ImportFile& file) const;

    void NoteUnfinished(const QStringList& paths);           // which will have been renamed, or be gone
    void Note(const ImportFile& file, const Record& record); // before it gets its name, and when it has
    void NoteFinished(const ImportFile& file);

    void Forget(const ImportFile& file); // it was deleted there

    // Before an import, while the card is there: forgets what isn't on it any more. And after one.
    void Tidy(const std::function<bool(const QString& path)>& isThere = {});

private:
    void Load();
    void Append(const QByteArray& line);
    [[nodiscard]] QString GetKey(const QString& path) const;

    const QString m_path, m_folder; // this with a slash

    mutable std::mutex m_lock; // guards the two below
    std::unique_ptr<QFile> m_file;
    QHash<QString, Record> m_records; // by the path below the folder
};
