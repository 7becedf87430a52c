// The develop settings as text: so they lie beside the picture, in the catalog, in presets and on the clipboard.
// Any thread may call.
#pragma once

#include "Common/PImage/Develop/Settings/CDevelopParams.h"

#include <optional>

namespace orv {

[[nodiscard]] QString SerializeDevelopParams(
    const CDevelopParams& params, DevelopGroupSelection groups = DevelopGroupSelection::All());

// Changes what the text holds, each value within its limits, and tells which groups those were. False, with nothing
// changed, for what is no settings text.
bool DeserializeDevelopParams(QStringView text, CDevelopParams& params, DevelopGroupSelection* found = nullptr);

[[nodiscard]] int GetLensDistortionVersion(QStringView text); // -1 without one

// The text, which may be empty, with this output colour space.
[[nodiscard]] QString SetColorProfileInSettings(QStringView text, const QString& profileName);
[[nodiscard]] bool IsKnownColorProfileName(QStringView name);

// Adds the quarter turns of `turn`, and turns along what depends on them. An empty text becomes all of `turn`; none for
// one that can't be read.
[[nodiscard]] std::optional<QString> RotateDevelopSettings(QStringView text, const CDevelopParams& turn);

// The camera's curve in a text of the old form.
[[nodiscard]] std::optional<DevelopCurveSet> ReadLegacyCameraCurves(QStringView text);

// The lens database has renamed some lenses.
[[nodiscard]] QString CorrectLensName(const QString& name);

} // namespace orv
