// Steps that several tools have.
#pragma once

#include "Products/Mirell/Batch/Pipeline/BatchJob.h"

// `target`: from the picture's true size. A failure with BatchSkips leaves the file out.
using BatchSizeRule = std::function<orv::Result<QSize>(QSize fullSize)>;
struct BatchResampling {
    int method = 5; // ResampleAlgorithm
    float sharpness = 1;
};
void AddResizeStep(BatchOutput& output, const BatchSizeRule& target, const BatchResampling& resampling = {});

// For steps that crop, turn or stretch: faces, and whatever else is marked in a picture, go where its pixels went.
// `points` says where; the picture had the size `before`.
void MoveMarks(BatchPicture& picture, QSize before, const QTransform& points);

// To the colours of a profile file; its name may be that of one that comes with the program. Empty: they stay, and the
// new file says which they are. `assumed`: the file of what the colours of a picture mean that doesn't say so; empty:
// the usual ones.
[[nodiscard]] BatchStep MakeProfileStep(const QString& profile, int intent, const QString& assumed = {});
