// CImageProxyUtil: keeps what was made of a picture in Develop: its settings, and the pixels that show them.
//
// A picture that can be saved gets the new pixels, after its original is safe. A camera file is never written: its
// settings go into its sidecar and the pixels into its developed variant. The catalog learns the new size and makes a
// new thumbnail; the caller tells the windows of the new pixels.
//
// Any thread but the window's. Errors are sentences for people that name the file; ECANCELED when stopped.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/RImage/DevelopSource.h"

#include <optional>

struct PictureToDevelop {
    orv::DevelopSource source; // of a picture that was developed before, its original
    QString settings;          // empty: none yet
    QStringList snapshots;
    bool losesEdits
        = false; // it was changed in Edit or another program since; developing starts from the original all the same
};

struct Development {
    QString settings = {};                     // empty: they are taken back, and a kept original returns
    std::optional<QStringList> snapshots = {}; // none: they stay

    // What the pixels are made of, the first that is there; with neither, the file is read.
    orv::CDIBPtr developed = {}; // in full size
    orv::DevelopSource source = {};

    // Later: a camera file is quick to store, and developed whenever it is shown until CreateProxy has made its
    // variant. Pictures that can be saved get their pixels at once in any case.
    enum class Variant { Now, Later } variant = Variant::Now;

    // Off: the caller tells the windows of all its pictures at once. Thumbnails that are made anew would slow it down.
    bool isAnnounced = true;
};

class CImageProxyUtil {
public:
    [[nodiscard]] static orv::Result<PictureToDevelop> Load(
        const DirEntryRefCountPtr& entry, const orv::DecodeProgress& progress = {});

    // What was made of it in Develop; empty: nothing. And whether it was changed in Edit or another program since.
    [[nodiscard]] static QString GetSettings(const IDirEntry& picture);
    [[nodiscard]] static bool HasEdits(const IDirEntry& picture);
    // Others have deleted what was kept. What was made of it is final then: the next settings apply to its pixels.
    [[nodiscard]] static bool HasLostOriginal(const IDirEntry& picture);
    // Not after edits, nor when the program was killed before the pixels followed.
    [[nodiscard]] static bool ShowsSettings(const IDirEntry& picture);

    // After a failure the picture has the settings that it had, unless only its variant couldn't be written. A text
    // that can't be read is refused. What was done in Edit goes to the trash.
    static orv::Result<> Store(
        const DirEntryRefCountPtr& entry, const Development& development, const orv::DecodeProgress& progress = {});

    // Camera files and developed pictures are turned by their settings: clockwise, in quarters.
    [[nodiscard]] static bool TurnsBySettings(const IDirEntry& entry);
    static orv::Result<> Turn(const DirEntryRefCountPtr& entry, int degrees, const orv::DecodeProgress& progress = {});

    // Makes the pixels anew from the stored settings. A picture without any, or edited since, stays as it is.
    static orv::Result<> CreateProxy(const DirEntryRefCountPtr& entry, const orv::DecodeProgress& progress = {});
};
