// Records follow their files, also when other programs move or rename them while nobody looks.
//
// A file that the catalog doesn't know takes the record of one that is gone when two of these three agree: its name,
// its time of birth, its size and time of change; beside its time of birth, its size will do for a picture that
// was taken when the other one was. So does a file that has come to the name of another: "1" to "3" may have become "2"
// to "4". Records that nobody takes stay as orphans. Never on the window's thread.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"

#include <optional>
#include <set>

// Its file is gone for sure: not when the drive is away, doesn't answer or won't let us look.
[[nodiscard]] bool IsLost(const IDirEntry& entry);

// Else others may have put another picture there. The record is then still that of the one before, until a scan has
// told them apart: nothing may be noted in it, and nothing of it be written into the file.
[[nodiscard]] bool IsAsCataloged(const IDirEntry& entry);

// A copy was refused, or the program left, before all was there: what lacks can still come.
[[nodiscard]] bool HasHalfRecord(const IDirEntry& file);

// Which part of its second a picture was taken in stays when people correct its date. Null: the camera wrote none.
[[nodiscard]] std::optional<bool> IsSameShot(const IDirEntry& known, const QString& partsOfSecond);

// We have written into the file, and its record knows it. A scan that had read it before may still store what it was:
// then it isn't as cataloged for a moment, and has its picture all the same.
void NoteWritten(const IDirEntry& entry);
[[nodiscard]] bool HasItsPicture(const IDirEntry& entry);

// From what the catalog remembers of the known one, also if an editor has turned that or made it brighter.
[[nodiscard]] bool LooksDifferent(const IDirEntry& known, const IDirEntry& file, const std::stop_token& quit);

// Some disks answer to each spelling of a name: the one under which the catalog knows the file. Their folders are only
// read for files that it doesn't know as they are called here.
[[nodiscard]] QString GetKnownPath(CDataManager& dataManager, const QString& path);

// To where the entry is now. A record that has the place is joined with it; that of another picture, which others took
// away, waits for that one.
bool MoveRecord(int64_t assetID, const IDirEntry& entry);

// Others have given a picture another name, and its record has followed. Should they write a new version of it under
// its old name, that gets a copy.
void NoteRename(const QString& from, const QString& to, int64_t assetID);

// The record, as it was read, goes to a copy of its picture, which may turn up elsewhere: then that gets a copy.
void NoteCopied(const CDBAssetRec& before);

// What editors call the old file, or the new one until it is whole: "a_original.jpg", "a~.jpg", "a (old).jpg",
// "a.tmp.jpg". People call other pictures "a sunset.jpg" and "a 2.jpg".
[[nodiscard]] bool IsNameOfSave(const QString& name, const QString& ofPicture);

// That version is coming: an editor has written the file beside the picture.
[[nodiscard]] bool IsSavedOverRenamed(const IDirEntry& file, const QString& to);

// What the catalog knows of a picture also goes to its copy: ratings, keywords, people, a thumbnail. What was said
// about the copy already stays.
enum class [[nodiscard]] RecordCopy{
    Nothing, // is known, or all that people said is in the file, too
    Done,
    Refused // by the catalog, as on a full disk: the copy lacks what was said
};
RecordCopy CopyRecord(const IDirEntry& source, const DirEntryRefCountPtr& copy);

// Who renames a picture may put another one under its old name. That may be scanned long before the first one, and the
// record would be taken for its own. So first those adopt theirs that were born when the records' files were.
CDirRefTable FindBornAt(const CDirRefTable& files, const std::set<uint64_t>& times, const std::stop_token& quit = {});

// Of files whose facts are loaded, and that have no record or one that doesn't fit: those that have another one now,
// also from `TrashNotes`. The catalog may refuse to give some theirs just now. They must not get a new one: with that,
// nobody would look for the old one again.
CDirRefTable AdoptRecords(
    const CDirRefTable& files, const std::stop_token& quit = {}, CDirRefTable* pRefused = nullptr);

// Of files that have the names of others: those that are other pictures, as they were taken at another moment. Dates
// are also corrected: where nobody has seen the others gone, these look different, too. The records wait for the
// others, which may lie where nobody has looked yet.
enum class Others { WereGone, MayBeThese };
CDirRefTable SetApartFromOthers(const CDirRefTable& files, Others others, const std::stop_token& quit = {});

// The same for files about which people are saying something: a viewer shows them before any scan. False: some have but
// a part of what was said before, and the catalog refuses the rest just now. That would replace what is said here.
bool SetApartBeforeScan(const CDirRefTable& files);

// We have put a file to the name of one that others took away: what was said about that one waits for it.
void SetApartFromLost(const DirEntryRefCountPtr& place);

// We are about to delete a folder, or what the catalog knows of a lost picture: what was said about pictures that
// others took away waits for them at the top of the drive. Others may have deleted them: so nothing finds or counts
// these records, but the check for missing files. When the catalog refuses that, the entry has to stay.
orv::Result<> KeepWorkOnLost(const DirEntryRefCountPtr& entry);

// Of entries whose records are loaded: those whose files are gone for sure are marked and answered. When a copy of such
// a file is in the catalog and nobody has said anything about that, the record goes there instead.
CDirRefTable MarkOrphans(const CDirRefTable& entries, const std::stop_token& quit = {});

// Others have edited a lost picture before it or its folder got another name, and this new file, of which a scan has
// read `now`, is what came of it: it has the record of that one then, or a copy. What was said about it before this
// scan stays. Refused: it must not get another one just now.
RecordCopy FollowEdited(const DirEntryRefCountPtr& file, const CDBAssetRec& now, const std::stop_token& quit = {});

// Of new files: those that others have made of the lost ones, under another name, and which have the records of these
// now. They need another scan, since dates may have been corrected.
CDirRefTable FollowRewritten(const CDirRefTable& lost, const CDirRefTable& added, const std::stop_token& quit);
