// A folder synchronisation: which folder is brought to which other one, and how.
//
// The catalog keeps it as a block of bytes. For orv-sync, which does the work and knows no catalog, each has a file
// too, written from that block before every run.
#pragma once

#include "Common/Base/Result.h"

#include <QDateTime>
#include <QStringList>

enum class SyncConflict : int32_t { Ask, Skip, Replace }; // the copy differs and isn't simply older

struct SyncJobSettings {
    SyncConflict conflict = SyncConflict::Ask; // when nobody is there to answer: Skip
    QString source, destination;
    QString logFile;
    bool stopsOnErrors = false;
    bool replacesOlder = false; // without asking
    bool writesLog = false;
    bool tellsResult = false; // also when all went well
    uint32_t destinationVolume = 0;

    static constexpr int BlockSize = 1584;
    static constexpr int MostLetters = 259; // of a path
    [[nodiscard]] QByteArray ToBlock() const;
    [[nodiscard]] static std::optional<SyncJobSettings> FromBlock(const QByteArray& block);

    // Why such a job can't be run: a sentence for people. Empty: it can.
    [[nodiscard]] QString FindFault() const;
};

// The same for a volume wherever it is mounted. 0 for the network and for an empty path.
[[nodiscard]] uint32_t GetVolumeSignature(const QString& path);
[[nodiscard]] uint32_t ToVolumeSignature(const QString& discId);

// What a name can't have is taken out of it. A catalog keeps 80 bytes.
[[nodiscard]] QString CleanSyncName(const QString& name);

// The jobs of orv-sync, by name.
[[nodiscard]] QString GetSyncFolder();
[[nodiscard]] QString GetSyncFileName(const QString& name);
[[nodiscard]] bool HasSyncFile(const QString& name); // letter case doesn't count
orv::Result<> WriteSyncFile(const QString& name, const SyncJobSettings& settings);
[[nodiscard]] orv::Result<SyncJobSettings> ReadSyncFile(const QString& fileName, QString* name = nullptr);
orv::Result<> DeleteSyncFile(const QString& name); // and what is known of its last run

// How the last run ended, which may have been in the night.
struct SyncOutcome {
    QDateTime ended;
    int copied = 0, left = 0, failed = 0; // files; `left` differ, and stayed as they are there
    QString failure;                      // why nothing was done
};
void KeepSyncOutcome(const QString& name, const SyncOutcome& outcome);
[[nodiscard]] std::optional<SyncOutcome> GetSyncOutcome(const QString& name);
