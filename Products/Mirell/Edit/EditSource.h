// A file on its way into the editor: whole, with all its depth, and with what saving it again has to know.
//
// The functions wait for disk and decoder. The code of a failure is a PlugInError.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/LayerEngine/DocumentState.h"
#include "Common/Metadata/CKnownFile.h"
#include "Common/Platform/Files.h"
#include "Common/Threads/Parallel.h"
#include "Common/Utils/CRunDrives.h"

class CMetadataList;
class ExifMetadata;
class IDirEntry;

struct EditSource {
    int page = 0;
    uint32_t format = 0;
    bool isAnimation = false;                      // of which only the first frame is edited
    std::shared_ptr<const CMetadataList> metadata; // as it was opened, for the case that the file goes
    QSize size, savedSize;                         // of the picture then, and in its file
    QTransform moved, saved;                       // where its points lie in the document, and in its file
    QByteArray profile;                            // of the document's pixels; empty: the usual colours
    QSizeF pixelsPerInch;                          // invalid when the file doesn't say
    QSize pixelsPerMetre;                          // that its pixels came with; resizing may give them others
    std::optional<orv::CameraSettings> camera;
    std::shared_ptr<const CKnownFile> file; // as it was read or saved last; null: it couldn't be asked
    CRunDrives drives;                      // on which it lay then, see FoldersFor
    QByteArray saveOptions;                 // that a person chose for it, like its quality; empty: the usual ones
    bool turnsWhite = false;                // the person knows that the file has no transparency
    std::vector<orv::Guideline> guides;     // that its layered file has

    [[nodiscard]] bool IsLayered() const;
    [[nodiscard]] QTransform GetMoveSinceSaved() const { return saved.inverted() * moved; }
    // Who was cut off in the file, and is in the document again since, which has the size `now`. May be null.
    [[nodiscard]] std::shared_ptr<const CMetadataList> GetRegained(QSize now) const;
    [[nodiscard]] bool IsStill(const orv::FileInfo& now) const { return file && file->IsStill(now); }
};

struct LoadedPicture {
    EditSource source;
    orv::CDIBPtr pixels; // with alpha; of a layered file the flattened picture
    orv::DocumentState document;
};

// Nothing when the file doesn't say any of it.
[[nodiscard]] std::optional<orv::CameraSettings> GetShootingInfo(const ExifMetadata& exif);

// Asks only what is loaded of the entry.
[[nodiscard]] bool IsEditable(const IDirEntry& entry);
[[nodiscard]] DirEntryRefCountPtr FollowLink(const DirEntryRefCountPtr& entry);

[[nodiscard]] orv::Result<LoadedPicture> LoadDocument(
    const IDirEntry& entry, int page, const QString& archiveFolder, const orv::Progress& progress);

// As a further layer: flat, and in the colours of the document that has this profile.
[[nodiscard]] orv::Result<LoadedPicture> LoadLayer(
    const IDirEntry& entry, const QByteArray& profile, const orv::Progress& progress);

// Where work on a picture can go: into its folder, or elsewhere when that has gone. A drive may leave its empty mount
// point, and what is saved there is out of sight when the drive is back.
[[nodiscard]] QStringList FoldersFor(const QString& picture);
[[nodiscard]] CRunDrives NoteDrives(const QString& picture);
[[nodiscard]] QString ProposePath(const QString& picture, const CRunDrives& drives);

[[nodiscard]] QSize GetPixelsPerMetre(const orv::DocumentState& document);

// Names the file and the reason.
[[nodiscard]] QString DescribeLoadFailure(const QString& name, const orv::Error& error);
