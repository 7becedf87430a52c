#include "Common/ZozuDez/Tools/ToolTable.h"

#include <vector>

namespace orv {

std::span<const ToolEntry> GetToolTable()
{
    static const std::vector<ToolEntry> s_tools{
        // One line for each: {ToolFamily::View, CropTool, MakeTool<CCropTool>},
    };
    return s_tools;
}

} // namespace orv
