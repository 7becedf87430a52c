#include "Common/PImage/Drawing/BrushKind.h"

#include "Common/Utils/ResourceLibrary.h"

namespace orv {

QString GetBrushName(BrushKind kind)
{
    using enum BrushKind;
    switch (kind) {
    case Dodge:
        return Str(26079, "Dodge");
    case Burn:
        return Str(26080, "Burn");
    case Saturate:
        return Str(26199, "Saturate");
    case Desaturate:
        return Str(26200, "Desaturate");
    case Blur:
        return Str(26912, "Blur");
    case Sharpen:
        return Str(26640, "Sharpen");
    case Clone:
    case DevelopClone:
    case BlendedClone:
    case DevelopBlendedClone:
        return Str(26898, "Clone");
    case Heal:
    case DevelopHeal:
        return Str(26899, "Heal");
    case Eraser:
        return Str(27828, "Eraser");
    case SmartErase:
        return Str(27099, "Smart erase");
    default:
        return Str(26190, "Brush");
    }
}

} // namespace orv
