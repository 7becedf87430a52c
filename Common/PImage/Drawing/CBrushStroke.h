// CBrushStroke: stamps the dabs of one stroke on a surface. The hand and the replay of a recorded stroke both use it.
//
// Dabs add up in a coverage of 16 bits, through which the paint is laid once on the pixels as they were. Coverage and
// effect exist only for the tiles that the stroke has touched. For one thread; it spreads its rows over the cores.
#pragma once

#include "Common/PImage/Drawing/BrushEffects.h"
#include "Common/PImage/Drawing/BrushKind.h"
#include "Common/Threads/Parallel.h"

#include <QPolygon>

#include <memory>

namespace orv {

struct BrushSurroundings {
    CDIBPtr selection{}; // 8 bits, of the surface's size; empty: everywhere
    CDIBPtr guide{};     // the picture whose edges a smart brush keeps to
    BrushEffectSettings effect{};
};

class CBrushStroke {
public:
    // Of the instruction all but the points count.
    CBrushStroke(IPaintSurface& surface, const CAirbrushInstructions& style, BrushSurroundings surroundings = {});

    void AddDab(QPoint centre) { m_dabs << centre; }
    bool Flush(); // puts the new dabs on the surface. False without memory
    [[nodiscard]] const QRect& GetBounds() const { return m_bounds; }
    [[nodiscard]] CDIBPtr GetCoverage(const QRect& area) const; // in 8 bits, inside the selection

    // Healing and blended cloning show a plain copy while the hand moves. This is the work that makes the real pixels
    // for GetBounds, on any thread; null for other strokes.
    using Mending = std::function<CDIBPtr(const Progress&)>;
    [[nodiscard]] Mending PrepareMending() const;

private:
    struct Tile {
        std::vector<uint16_t> coverage;
        CDIBPtr effect;
    };
    struct Dab {
        QRect place;
        CDIBPtr nib;
    };

    [[nodiscard]] Dab MakeDab(QPoint centre) const;
    [[nodiscard]] size_t TileIndex(int x, int y) const;
    bool PrepareTiles(const QRect& area);
    bool Stamp(std::span<const Dab> dabs, const QRect& area);
    void CoverRow(const Dab& dab, int y);
    void PaintPatchRow(CDIB& patch, const QRect& area, int y, RowPaint paint) const;

    IPaintSurface& m_surface;
    const std::shared_ptr<const CAirbrushInstructions> m_pStyle;
    BrushSurroundings m_surroundings;
    const BrushKind m_kind;
    const QRect m_rect;
    int m_diameter = 1, m_feathering = 0;
    uint32_t m_flow = 0; // turns a nib's value into a dab's weight, in 24 bits
    CDIBPtr m_nib;
    std::vector<Tile> m_tiles;
    QPolygon m_dabs;
    qsizetype m_stamped = 0;
    QRect m_bounds;
};

// A disc with a soft edge, in a square of width + 2 × feathering. Shared: nobody writes into it.
[[nodiscard]] CDIBPtr GetNib(int width, int feathering);
[[nodiscard]] int GetAutoSpacing(int width, int feathering);
[[nodiscard]] int GetPressureFeathering(int width, int feathering, int pressure); // a light hand has a soft edge

// The whole recorded stroke. False without memory, when stopped, and for kinds that change no pixels.
bool DrawStroke(IPaintSurface& surface, const CAirbrushInstructions& stroke, const BrushSurroundings& surroundings = {},
    const Progress& progress = {});

} // namespace orv
