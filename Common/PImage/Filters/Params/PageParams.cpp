#include "Common/PImage/Filters/Params/PageParams.h"

namespace orv {

FieldList CAdvancedBlackAndWhiteParams::Fields()
{
    static constexpr const char* keys[3][8] = {{"Brightness0", "Brightness1", "Brightness2", "Brightness3",
                                                   "Brightness4", "Brightness5", "Brightness6", "Brightness7"},
        {"Contrast0", "Contrast1", "Contrast2", "Contrast3", "Contrast4", "Contrast5", "Contrast6", "Contrast7"},
        {"Balance0", "Balance1", "Balance2", "Balance3", "Balance4", "Balance5", "Balance6", "Balance7"}};
    FieldList fields
        = m_mixer.Fields() + FieldList{{"TintAmount", m_tintAmount, 0, 100}, {"TintHue", m_tintHue, 0, 360}};
    for (size_t row = 0; auto* values : {&m_brightness, &m_contrast, &m_balance}) {
        for (size_t i = 0; i < values->size(); ++i)
            fields.emplace_back(keys[row][i], (*values)[i], -100, 100);
        ++row;
    }
    return fields;
}

} // namespace orv
