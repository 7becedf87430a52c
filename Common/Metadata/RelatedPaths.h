// A picture rarely travels alone: sidecars, spoken notes, camera thumbnails, kept originals and developed copies go
// with it.
//
// All of this asks the disk: never on the window's thread.
#pragma once

#include "Common/Base/Result.h"

#include <QStringList>

#include <functional>
#include <vector>

enum class Relation {
    Beside,    // in the same folder: photo.jpg.xmp, photo.wav, clip.thm
    Original,  // in the folder of originals
    Developed, // in the folder of developed copies
};

struct RelatedPath {
    QString path;
    Relation relation = Relation::Beside;
    bool isShared = false; // another picture needs it too: x.xmp of x.CRW and x.dng
};

// Those that are on the disk, whether the picture is or not.
[[nodiscard]] std::vector<RelatedPath> FindRelatedPaths(const QString& picture);
// Those that should be there, as a list of files says.
[[nodiscard]] std::vector<RelatedPath> FindRelatedPaths(
    const QString& picture, const std::function<bool(const QString& path)>& isThere);

// Where it belongs when the picture lies at `newPicture`. Empty: nowhere (a camera's thumbnail belongs to the format
// that the picture had).
[[nodiscard]] QString GetRelatedNewPath(const RelatedPath& related, const QString& picture, const QString& newPicture);

// The developed copy that shows the picture. Empty when there is none, or another program has changed the picture
// since; nobody does that to the pixels of camera files.
[[nodiscard]] QString FindDevelopedPathOf(const QString& picture);

// Those that have the file as their sidecar, note or thumbnail. It needn't exist.
[[nodiscard]] QStringList FindPicturesOf(const QString& related);
// Some picture other than this one does.
[[nodiscard]] bool BelongsToAnotherPicture(const QString& related, const QString& picture);
// "x.xmp" of x.jpg is that of x.NEF as soon as both lie there: the camera file would show its texts and change them. So
// the one that comes to the other has to take another name.
[[nodiscard]] bool WouldGoToCameraFile(const QString& sidecar, const QString& coming);
// Those that lie where this one comes to.
[[nodiscard]] QStringList FindSidecarsTakenOverBy(const QString& coming);

// With what is its own alone. A link goes by itself.
orv::Result<> TrashPicture(const QString& picture);
// To a free name beside it, with the same. Answers that name.
orv::Result<QString> RenameAside(const QString& picture);
// For one whose name another file is about to get: to the trash, and where there is none, to another name.
orv::Result<> PutFileAside(const QString& path);

// For a file that is about to be replaced: it stays in its place until then, and the trash has it, too. Where there is
// no trash it gets a second name beside the first.
orv::Result<> KeepInTrash(const QString& path);
