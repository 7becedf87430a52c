// CBatchTimeStamp: gives many files another date. A value without a window.
//
// Files keep the time of the world, cameras and the catalog what the clock on the wall showed. Between the two the
// rules of this place count, with the summer time of the date itself.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/IDirEntry.h"

#include <QHash>

class CBatchTimeStamp {
public:
    enum Source { ExifDates, FileModified, FileCreated, CatalogDate }; // stored. That of creation can't be changed here
    enum Mode { FromAnotherDate, FixedDate, NewStart, Offset };
    enum SyncSource { FromTaken, FromCreated, FromModified, FromCatalog, FromNow };

    explicit CBatchTimeStamp(const QString& keyPath);
    void SaveSettings() const;
    void RememberLog(bool isHidden) const;

    Source source = FileModified;
    bool writesTaken = true, writesDigitized = true, writesDateTime = true; // of the EXIF dates

    Mode mode = FromAnotherDate;
    SyncSource syncSource = FromCreated;
    orv::FileTime fixed{}; // by the clock on the wall
    bool goesBack = false;
    int hours = 1, minutes = 0, seconds = 0;

    bool skipsOptions = false; // the first page starts the run
    bool hidesLog = false;     // while all goes well
    bool isRemembered = true;

    [[nodiscard]] static std::vector<SyncSource> GetSyncSources(Source source); // a date is never taken from itself
    [[nodiscard]] bool StartsAtOnce() const; // unless what was chosen last doesn't fit the source

    // On workers. All files are looked at before the first new time is computed, as NewStart begins with the earliest,
    // and all of these before the first file is changed: camera files may have one sidecar. CDateRun does so.
    void Look(const IDirEntry& file);
    [[nodiscard]] orv::Result<orv::FileTime> GetOwnDate(const IDirEntry& file) const;     // as Look found it
    [[nodiscard]] orv::Result<orv::FileTime> ComputeNewTime(const IDirEntry& file) const; // as the date is kept
    [[nodiscard]] orv::Result<> Change(const DirEntryRefCountPtr& file, orv::FileTime time) const;

private:
    [[nodiscard]] orv::Result<> WriteExifDates(const DirEntryRefCountPtr& file, orv::FileTime time) const;

    QString m_keyPath;
    orv::FileTime m_earliest{};
    QHash<uint32_t, orv::Result<orv::FileTime>> m_ownDates; // by the file's id
    orv::FileTime m_now;                                    // one for all files
};

[[nodiscard]] orv::FileTime ToWallClock(orv::FileTime worldTime);
[[nodiscard]] orv::FileTime FromWallClock(orv::FileTime wallClock);
