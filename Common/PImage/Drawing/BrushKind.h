// What a brush does. The numbers stand in recorded strokes.
#pragma once

#include <QString>

namespace orv {

enum class BrushKind {
    Paint = 0,
    Dodge = 1,
    Burn = 2,
    Saturate = 3,
    Desaturate = 4,
    Blur = 5,
    Sharpen = 6,
    Mask = 7, // says where a filter or an adjustment acts
    Clone = 8,
    Heal = 9,
    DevelopClone = 10, // Develop's three change no pixels themselves: their strokes become settings
    DevelopHeal = 11,
    Eraser = 12,
    SmartErase = 14,
    Liquify = 15,
    BlendedClone = 16,
    DevelopBlendedClone = 17,
    None = 18,
};

[[nodiscard]] constexpr bool IsEffectBrush(BrushKind kind)
{
    return kind >= BrushKind::Dodge && kind <= BrushKind::Sharpen;
}

[[nodiscard]] constexpr bool IsDevelopRepairBrush(BrushKind kind)
{
    return kind == BrushKind::DevelopClone || kind == BrushKind::DevelopHeal || kind == BrushKind::DevelopBlendedClone;
}

// These need a source.
[[nodiscard]] constexpr bool IsRepairBrush(BrushKind kind)
{
    return kind == BrushKind::Clone || kind == BrushKind::Heal || kind == BrushKind::BlendedClone
        || IsDevelopRepairBrush(kind);
}

[[nodiscard]] QString GetBrushName(BrushKind kind);

} // namespace orv
