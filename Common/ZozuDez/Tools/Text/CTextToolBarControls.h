// CTextToolBarControls: the text tool's bar: font, size, colour, style, alignment, kind of layer, metadata.
#pragma once

#include "Common/ZozuDez/View/CEditModeToolbar.h"

#include <functional>

namespace orv {

class CTextTool;
struct TextFormatProps;
struct TextStyle;

class CTextToolBarControls final : public CEditModeToolbar {
public:
    explicit CTextToolBarControls(CTextTool& tool);

private:
    void AddFont();
    void AddSizeAndColour();
    void AddStyles();
    void AddLayout();
    void Follow(const std::function<void(const TextStyle&)>& show);
    void ReturnKeyboard() const; // typing goes on

    CTextTool& m_tool;
};

} // namespace orv
