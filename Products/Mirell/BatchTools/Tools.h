// The tools of this folder, as the batch launcher starts them.
#pragma once

#include "Common/Settings/COptions.h"

#include <QString>

struct BatchCall;
class QWidget;

void TurnPictures(const BatchCall& call);
void ChangeExposure(const BatchCall& call);
void ConvertProfiles(const BatchCall& call);
void AdjustDates(const BatchCall& call);
void JoinUnfinishedTurning(); // finishes what a killed program has left
void JoinUnfinishedDates();
void JoinUnfinishedMetadata();
void SetMetadata(const BatchCall& call);

namespace Topic {
inline constexpr int BatchMetadata = 900, BatchExposure = 1000, BatchDates = 5000, BatchTurning = 5500,
                     BatchProfiles = 5700;
}
// For the left end of their buttons.
[[nodiscard]] QWidget* MakeHelpButton(int topic);

// Where the tools keep their settings.
[[nodiscard]] inline QString GetBatchToolsKey()
{
    return QString::fromUtf16(orv::ApplicationKeyPath);
}
