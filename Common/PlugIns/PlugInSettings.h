// PlugInSettings: what a person has chosen about modules and the opening of pictures. All programs share it.
#pragma once

#include <QStringList>

#include <chrono>

namespace orv {

struct PlugInSettings {
    bool turnsUpright = true;      // pictures are shown as the camera was held; RAW files always are
    bool ignoresExtension = false; // files count as pictures by their content, whatever their name
    QStringList disabledModules;   // file names; counts from the next start on

    [[nodiscard]] static PlugInSettings Load();
    void Save() const;

    [[nodiscard]] bool IsEnabled(const QString& fileName) const;
    void SetEnabled(const QString& fileName, bool enabled);
};

// What a picture may ask for. Only the settings editor changes them.
struct DecodeLimits {
    uint64_t pixels = 0, side = 0;
    uint64_t memory = 0;             // bytes, with what the decoder needs for itself
    std::chrono::seconds patience{}; // without a step a decoder hangs; twice as long for RAW files and films

    [[nodiscard]] static DecodeLimits Load();
};

[[nodiscard]] bool IsExifAutoRotateEnabled(); // only `turnsUpright`: asked for each picture

} // namespace orv
