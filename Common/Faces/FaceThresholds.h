// How alike two faces have to be: below the first distance a name is given, below the second it is suggested.
#pragma once

namespace orv {
class CFaceDetectionOptions;
}

enum class FaceRecognitionLevel { Conservative, Default, Aggressive }; // "FaceRecognitionSliderPos"

struct FaceThresholds {
    double autoLabel = 0.39;
    double suggestion = 0.47;
    bool operator==(const FaceThresholds&) const = default;
};

// The settings store may have others; see FaceThresholds.cpp.
[[nodiscard]] FaceThresholds GetThresholdsForLevel(FaceRecognitionLevel level);

struct FaceSettings {
    bool detection = true;
    bool recognition = true;
    bool detectsInChangedFiles = false; // again, when the file was written since
    bool takesNames = true;             // that are written in the files
    FaceThresholds thresholds{};
    bool operator==(const FaceSettings&) const = default;
};

[[nodiscard]] FaceSettings MakeFaceSettings(const orv::CFaceDetectionOptions& options);
