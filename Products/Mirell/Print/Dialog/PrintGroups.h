// The groups of the print dialog. The dialog shows those that the format has.
#pragma once

#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Products/Mirell/Print/Dialog/CPrintSession.h"

// Left: what the pages are like.
[[nodiscard]] CPropsGroup* MakeFormatGroup(CPrintSession& session);
[[nodiscard]] CPropsGroup* MakeSizeGroup(CPrintSession& session); // of one picture a page
[[nodiscard]] CPropsGroup* MakeLayoutGroup(CPrintSession& session);
[[nodiscard]] std::vector<CPropsGroup*> MakeSheetGroups(CPrintSession& session);

// Right.
[[nodiscard]] std::vector<CPropsGroup*> MakeTextGroups(CPrintSession& session); // header and footer, captions
[[nodiscard]] std::vector<CPropsGroup*> MakePageGroups(CPrintSession& session);
[[nodiscard]] CPropsGroup* MakeAdjustGroup(CPrintSession& session);
[[nodiscard]] CPropsGroup* MakeColourGroup(CPrintSession& session);
[[nodiscard]] std::vector<CPropsGroup*> MakeFileGroups(CPrintSession& session, QByteArray& encoderOptions);

// Seen only while this holds.
void ShowGroupWhen(
    CPrintSession& session, CPropsGroup* group, const std::function<bool(const PrintSetup& setup)>& condition);
