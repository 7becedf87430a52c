// Files that lie in something that is no folder for the system: members of an archive, pictures on a camera.
//
// Their paths lead through a file, as in "/home/ann/trip.zip/rome/a.jpg". Where the system answers ENOTDIR for one, the
// functions of Files.h that only look or read ask the sources given here, so that every reader of pictures reads them
// like any file. A source that has no such file of its own makes an empty one for it. Nothing is written this way: see
// CVirtualFolder::ChangeChildren.
#pragma once

#include "Common/Platform/Files.h"

#include <optional>

namespace orv {

class IContainedFiles { // asked from any thread
public:
    virtual ~IContainedFiles() = default;

    // Whether the path lies in one of mine; the others are only asked about such. Quick: names decide, mostly.
    [[nodiscard]] virtual bool Has(const QString& path) = 0;

    struct Child {
        QString name;
        FileInfo info;
    };
    virtual Result<FileInfo> GetInfo(const QString& path) = 0;
    virtual Result<std::vector<Child>> List(const QString& path) = 0;     // of a folder, or of what holds all of them
    virtual Result<std::unique_ptr<QFile>> Open(const QString& path) = 0; // for reading; has a descriptor

    // From the first byte to the last, for copies: nothing is kept. What `take` fails with ends it.
    using Take = std::function<Result<>(QByteArrayView)>;
    virtual Result<> Read(const QString& path, const Take& take);

    // Lists show small pictures, and some files come through a slow cable. A part of the file that has one, or one that
    // is kept beside it. Null: the file itself is soon there.
    virtual Result<std::unique_ptr<QFile>> OpenPreview(const QString& /*path*/) { return nullptr; }

    // The files themselves are too far away for a look: their previews have to do, however small.
    [[nodiscard]] virtual bool IsFar() const { return false; }

    [[nodiscard]] virtual bool IsSecret(const QString& /*path*/) { return false; } // never gets on a disk in the clear
};

// What one command changes in such a place.
struct ContainedChange {
    enum class Kind { Add, AddFolder, Remove, Rename } kind;
    QString name;      // below the place; with slashes when it lies deeper. A folder means all that is in it
    QString source{};  // Add: the path of the file that is read; what has the name is replaced
    QString newName{}; // Rename: below the place, too
};

// At the start of a program, before other threads. It lives as long as the program.
void AddContainedFiles(IContainedFiles& source);

// Cameras and phones seem to lie here: "…/Cameras/EOS 5D/DCIM". It is an empty file. People don't see this part of a
// path.
[[nodiscard]] const QString& GetCamerasFolder();
[[nodiscard]] const QString& GetOnlineFolder(); // in the same way, the online storage: "…/Online/Ann/Holiday/a.jpg"
// The same for photo discs and drives that are known and away: "…/Offline discs/Rome 2019/a.jpg".
[[nodiscard]] const QString& GetDiscsFolder();

// Null for the files of the system, also for those that aren't there.
[[nodiscard]] IContainedFiles* FindContainer(const QString& path);
[[nodiscard]] bool IsFarFile(const QString& path); // in one that is far: other programs and the catalog can't have it

// Any file from the first byte to the last, with little memory also for a film in an archive.
Result<> ReadThrough(const QString& path, const IContainedFiles::Take& take);
Result<> ReadThrough(QFile& file, const IContainedFiles::Take& take); // from where it stands

} // namespace orv
