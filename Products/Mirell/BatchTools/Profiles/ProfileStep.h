// The step of a batch that converts colours.
#pragma once

#include "Products/Mirell/Batch/Pipeline/BatchJob.h"

// Profiles by their content. `usesOwn`: a picture that brings one is converted from that. `changesPicture`: one without
// colours isn't encoded again for nothing.
[[nodiscard]] BatchStep MakeConversionStep(
    const QByteArray& from, const QByteArray& to, bool usesOwn, int intent, bool changesPicture = false);
