// The view tools that only the batch process has: they show what will be cut off, and the sizes before and after.
#pragma once

#include "Common/ZozuDez/Session/IEditTool.h"

#include <memory>

namespace orv {
class CEditViewTool;
class CSliderTabFilterPage;
} // namespace orv

// Null for a kind that a page of the batch process has no use for.
[[nodiscard]] std::unique_ptr<orv::CEditViewTool> MakePreviewTool(orv::ViewToolKind kind);

// For the pages: they take the tool and keep it in step with their values.
void ShowCropFrame(orv::CSliderTabFilterPage& page);
void ShowSizes(orv::CSliderTabFilterPage& page);
