// CGridTool: shows the view's grid for as long as a page has it, to judge lines by. The mouse stays the view's.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

namespace orv {

constexpr auto GridTool = ViewToolKind(22);

class CGridTool final : public CEditViewTool {
public:
    [[nodiscard]] int GetMode() const override { return 0; }

protected:
    void OnAttached() override;
    void OnDetaching() override;

private:
    bool m_wasShown = false;
};

} // namespace orv
