// Effects that look each colour up in a table.
#pragma once

#include "Common/PImage/Effects/Colour/CColourCube.h"
#include "Common/PImage/Effects/Colour/HueEffects.h"

namespace orv {

class CD2DEffect3DLUT : public CColourEffect {
public:
    void SetTable(std::shared_ptr<const CColourCube> table) { m_table = std::move(table); } // null changes nothing

private:
    [[nodiscard]] bool IsNeutral() const override { return !m_table; }
    void ChangeColours(const EffectTile& tile) const override;

    std::shared_ptr<const CColourCube> m_table;
};

class CD2DEffectPhotoEffect : public CD2DEffect3DLUT {
public:
    void SetEffectIndex(int index); // in CPhotoEffectResourceSource; another number changes nothing
};

// Hue, saturation and lightness as the eye judges them: turning the hue leaves the brightness as it is.
class CD2DEffectColorBalance : public CD2DEffect3DLUT {
public:
    void SetChange(HslChange change);
};

} // namespace orv
