// Where files keep how a picture was worked on: develop settings, snapshots, and that it was edited.
//
// A picture that can be saved gets new pixels, so these belong to its kept original and stand in that one's sidecar.
// Any other keeps them itself, or in its own sidecar.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Metadata/OrvMetadata.h"

#include <QSize>
#include <QTransform>

#include <optional>

struct CDBAssetRec;

// Something stands beside the kept original of a picture that can be saved.
[[nodiscard]] bool HasDevelopState(const QString& picture);

// Fills RPP, RPPUSED, DEVELOPED, SNAPSHOTS and, when the files tell, IMGEDITED. `own`: of the picture itself.
void ReadDevelopState(const QString& path, const OrvMetadata& own, CDBAssetRec& record);

orv::Result<> WriteDevelopState(const QString& path, const OrvMetadata& values); // one without texts is removed
orv::Result<> WriteEditedMark(const QString& path, bool edited);

// Of an edited picture: tells later whose the kept original is.
orv::Result<> WritePixelSum(const QString& path);

// GetPixelSum of a picture that can be saved, as it was when it was developed last. Empty: nobody knows.
[[nodiscard]] QString GetDevelopedSum(const QString& path);
orv::Result<> WriteDevelopedSum(const QString& path, const QString& sum);

// Others have copied the original back, or restoring it was cut short.
[[nodiscard]] bool HasOriginalPixels(const QString& path);

// Where the places of a picture have gone, in parts of it, since it was developed, or since its original was kept.
// Nothing: others have changed its pixels since we edited it.
[[nodiscard]] std::optional<QTransform> GetEditedMove(const QString& path);
orv::Result<> WriteEditedMove(const QString& path, const QTransform& move);

// The same for the picture as we saved it last, whatever others have done since: most leave its faces as they are.
struct LastEdit {
    QTransform move;
    QSize size; // upright
};
[[nodiscard]] std::optional<LastEdit> GetLastEdit(const QString& path);

// The catalog keeps a picture's snapshots in one text. Snapshots may hold snapshots.
[[nodiscard]] QString BuildSnapshotsText(const QStringList& snapshots);
[[nodiscard]] QStringList SplitSnapshots(const QString& text);
