#include "Common/UIControls/BlendModeChoice.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>

using namespace orv;

QString GetBlendModeDisplayName(BlendMode mode)
{
    static constexpr std::array<int, LayerBlendModeCount> s_texts{TextId(26994, "Normal"), TextId(26077, "Screen"),
        TextId(26078, "Multiply"), TextId(26079, "Dodge"), TextId(26080, "Burn"), TextId(26081, "Overlay"),
        TextId(26082, "Difference"), TextId(26083, "Darken"), TextId(26084, "Lighten"), TextId(26085, "Hard light"),
        TextId(26086, "Soft light"), TextId(26795, "Hue"), TextId(26796, "Saturation"), TextId(26933, "Colour"),
        TextId(26087, "Luminosity"), TextId(26088, "Dissolve"), TextId(26311, "Exclusion"),
        TextId(26312, "Vivid light"), TextId(26313, "Pin light"), TextId(26314, "Linear light"),
        TextId(26315, "Hard mix"), TextId(26316, "Subtract"), TextId(26317, "Divide"), TextId(26318, "Darker colour"),
        TextId(26319, "Lighter colour")};
    return size_t(mode) < s_texts.size() ? Str(s_texts[size_t(mode)]) : QString();
}

QComboBox* MakeBlendModeChoice()
{
    auto* choice = new QComboBox;
    for (int mode = 0; mode < LayerBlendModeCount; ++mode)
        choice->addItem(GetBlendModeDisplayName(BlendMode(mode)));
    choice->setMaxVisibleItems(LayerBlendModeCount);
    choice->setAccessibleName(Str(26248, "Blend mode"));
    return choice;
}
