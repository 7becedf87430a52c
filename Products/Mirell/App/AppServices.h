// The services that belong to no feature: news of drives, the icon beside the clock, the word to the companion.
#pragma once

void JoinAppServices();
