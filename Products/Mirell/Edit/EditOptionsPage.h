// Edit's page of the Options dialog.
#pragma once

class COptionsDlgTemplate;

void FillEditOptionsPage(COptionsDlgTemplate& page);
