// IndexerMessages: what the tray companion and the indexer say to each other, over the channel of ProcessMessage.h.
//
// The indexer asks whether it may work and gets one task at a time. Times are in UTC and have milliseconds.
#pragma once

#include "Common/Base/Values.h"

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <optional>

namespace orv {

enum class IndexerReport : int32_t { // to the companion
    Start = 1,                       // refused: the indexer ends
    Exit = 2,
    Restart = 3, // it has grown too large
    FolderScanned = 5,
    Alive = 7, // every minute
    FolderFailed = 9,
    CatalogChecked = 14,
};

enum class IndexerTask : int32_t { // to the indexer
    ScanFolder = 8,
    CheckCatalog = 13,
};

// A folder without those below it, and what became of it.
struct FolderScanRecord {
    QString folder;
    int32_t filesDone = 0, filesFailed = 0;
    FileTime changed = FileTime::None; // when the companion last heard of a change
    FileTime scanned = FileTime::None; // when the scan began

    [[nodiscard]] QByteArray Serialize() const;
    [[nodiscard]] static std::optional<FolderScanRecord> Parse(const QByteArray& bytes);
};

// How many records of the catalog have lost their files.
struct CatalogCheckState {
    FileTime started = FileTime::None, completed = FileTime::None;
    int32_t orphans = 0, others = 0;

    [[nodiscard]] QByteArray Serialize() const;
    [[nodiscard]] static std::optional<CatalogCheckState> Parse(const QByteArray& bytes);
};

[[nodiscard]] FileTime GetTimeNow();

// As the settings and messages have it: year, month, day of the week, day, hour, minute, second and millisecond, each
// two bytes; all zero when there is none.
[[nodiscard]] QByteArray ToTimeFields(FileTime time);
[[nodiscard]] FileTime FromTimeFields(QByteArrayView fields);

} // namespace orv
