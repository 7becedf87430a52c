// Edit's pages of the Options dialog.
#pragma once

class COptionsDlgTemplate;

void FillEditOptionsPage(COptionsDlgTemplate& page);
void FillGuidelineOptionsPage(COptionsDlgTemplate& page);
