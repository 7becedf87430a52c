// The options of encoders, kept for each format and each place that saves.
#pragma once

#include "Common/PlugIns/PlugIn.h"

#include <QByteArray>

namespace orv {

// Below the user's settings; `prefix` names the place: "SaveOptions". What is kept counts only while it fits the
// encoder.
[[nodiscard]] QByteArray LoadEncoderOptions(const QString& keyPath, const QString& prefix, uint32_t format);
void SaveEncoderOptions(const QString& keyPath, const QString& prefix, uint32_t format, const QByteArray& options);

// What pictures can be saved as, each format once.
[[nodiscard]] std::vector<PlugInFormat> CollectEncoderFormats(bool includeLayered = false, bool includeDng = false);

} // namespace orv
