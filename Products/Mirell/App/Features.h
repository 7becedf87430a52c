// The one place that knows all features: it reads Features.def.
#pragma once

void JoinFeatures(); // before the first window; a second call does nothing
