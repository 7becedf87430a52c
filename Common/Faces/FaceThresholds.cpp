#include "Common/Faces/FaceThresholds.h"

#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/Utils/RegKey.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct Level {
    QString name; // in the settings store, in ten-thousandths; the range has "SuggestionRange" behind it
    double autoLabel, suggestionRange;
};

double ReadOverride(const QString& name, double builtIn)
{
    const orv::RegKey key(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath));
    const uint32_t stored = key.GetDWORD(name, 0);
    return stored != 0 ? stored / 10'000.0 : builtIn;
}

} // namespace

FaceThresholds GetThresholdsForLevel(FaceRecognitionLevel level)
{
    const Level values = level == FaceRecognitionLevel::Conservative ? Level{u"ThresholdConservative"_s, 0.37, 0.05}
        : level == FaceRecognitionLevel::Aggressive                  ? Level{u"ThresholdAggressive"_s, 0.42, 0.08}
                                                                     : Level{u"ThresholdDefault"_s, 0.39, 0.08};
    const double autoLabel = ReadOverride(values.name, values.autoLabel);
    return {autoLabel, autoLabel + ReadOverride(values.name + u"SuggestionRange"_s, values.suggestionRange)};
}

FaceSettings MakeFaceSettings(const orv::CFaceDetectionOptions& options)
{
    const auto level = static_cast<uint32_t>(options.faceRecognitionSliderPos.Get()); // what is no level is the last
    return {.detection = options.enableFaceDetection,
        .recognition = options.faceRecognitionEnabled,
        .detectsInChangedFiles = options.runFaceDetectionIfFileModified,
        .thresholds = GetThresholdsForLevel(static_cast<FaceRecognitionLevel>(std::min(level, 2u)))};
}
