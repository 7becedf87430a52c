#include "Products/Mirell/CreationWizards/SlideShow/TextLook.h"

#include "Common/Utils/QtValues.h"

using namespace orv;

SlideText TextLook::Get(const CGaldenoOptions& options) const
{
    SlideText text{.isOn = true,
        .align = SlideTextAlign(std::clamp(options.*align, 0, 2)),
        .colour = ToQColor(options.*colour),
        .hasBox = options.*hasBox != 0,
        .boxColour = ToQColor(options.*boxColour)};
    if (!(options.*font).family.isEmpty())
        text.font = (options.*font).ToFont();
    return text;
}

void TextLook::Set(CGaldenoOptions& options, const SlideText& text) const
{
    options.*align = int(text.align);
    options.*colour = ToColorRef(text.colour);
    options.*hasBox = text.hasBox;
    options.*boxColour = ToColorRef(text.boxColour);
    options.*font = FontRecord::Of(text.font);
}
