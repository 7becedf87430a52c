// A check sum of a picture that doesn't change with the texts in its file. Empty when the file can't be read.
#pragma once

#include "Common/Metadata/OrvMetadata.h"

#include <QString>

[[nodiscard]] QString GetPixelSum(const QString& path);

// The sidecar of a kept original has it under this key: of the picture when that was saved last. So has the developed
// variant of a camera file: its own.
constexpr OwnKey PixelSumKey{12};
// And where its places went when it was edited, see GetEditedMove.
constexpr OwnKey EditedMoveKey{19};
// A developed variant has it, too: of the picture that it shows.
constexpr OwnKey ShownPixelSumKey{13};
