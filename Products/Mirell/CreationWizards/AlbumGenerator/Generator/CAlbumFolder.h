// CAlbumFolder: where an album is made, and how it takes the place of the former one: in one go, when it is whole.
//
// It grows in a hidden folder within its own; what isn't finished goes with the object. Several names in the folder
// belong to an album; everything else there is the person's and stays untouched.
#pragma once

#include "Common/Base/Result.h"

#include <QStringList>

#include <functional>

namespace album {

class CAlbumFolder {
public:
    // `parts`: the album's files and folders, relative to its folder.
    CAlbumFolder(QString folder, const QStringList& parts);
    ~CAlbumFolder();
    CAlbumFolder(const CAlbumFolder&) = delete;
    CAlbumFolder& operator=(const CAlbumFolder&) = delete;

    [[nodiscard]] QStringList GetReplaced() const;                      // those parts that are there
    [[nodiscard]] bool WouldReplace(const QStringList& pictures) const; // one of them lies in such a part

    orv::Result<> Begin(); // makes its own folder, too, when that is missing
    [[nodiscard]] const QString& GetBuildPath() const { return m_build; }

    // What was there before goes to the trash. Answers the folder that holds it where there is none; empty otherwise.
    // Slow drives take their time first: `progress` gets the part that is safe, on any thread, and ends it with false.
    using Progress = std::function<bool(double part)>;
    [[nodiscard]] orv::Result<QString> Finish(const Progress& progress);

private:
    [[nodiscard]] orv::Result<> Sync(const Progress& progress) const;
    void RemoveOldBuilds() const;

    const QString m_folder;
    QStringList m_parts; // none within another
    QString m_build;
    QStringList m_created; // folders that Begin made
};

} // namespace album
