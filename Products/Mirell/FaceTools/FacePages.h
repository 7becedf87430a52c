// The pages of the options about faces.
#pragma once

void AddFaceOptionsPages();
