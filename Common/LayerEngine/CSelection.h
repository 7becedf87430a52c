// CSelection: the part of a picture that edits are confined to, as a mask of 8 bits: 0 not selected, 255 wholly.
//
// It has no lock: who changes a selection that others may see changes a copy, which has pixels of its own.
// Places count from the top left. Without memory there is no mask, and nothing is ever selected.
#pragma once

#include "Common/PImage/CDIB.h"

#include <QPolygon>

namespace orv {

enum class SelectionMode { New = 0, Add = 1, Subtract = 2 }; // on an empty selection all act as New
enum class SelectionShape { Rectangle, Ellipse };

struct CMagicWandSelectorParams;

class CSelection {
public:
    explicit CSelection(QSize size);
    explicit CSelection(const CDIBPtr& mask); // a copy of it, in 8 bits
    CSelection(const CSelection& other);      // without the points of a lasso
    CSelection& operator=(const CSelection&) = delete;

    // The mask itself. Who draws into it calls Update afterwards.
    [[nodiscard]] const CDIBPtr& GetMask() const { return m_mask; }
    [[nodiscard]] CDIBPtr CopyMask() const;
    void Update();

    [[nodiscard]] QSize GetSize() const { return m_mask ? m_mask->GetSize() : QSize(0, 0); }
    [[nodiscard]] bool IsEmpty() const { return m_bounds.isEmpty(); }
    [[nodiscard]] const QRect& GetBounds() const { return m_bounds; }
    [[nodiscard]] bool IsSelected(QPoint point) const;

    // While a brush paints it, it is shown even if it was empty at the last Update.
    [[nodiscard]] bool IsPainting() const { return m_isPainting; }
    void SetPainting(bool painting) { m_isPainting = painting; }

    // The lasso
    void BeginEdit(SelectionMode mode);
    void AddPoint(QPoint point) { m_points << point; }
    [[nodiscard]] const QPolygon& GetPoints() const { return m_points; }
    void ApplyPolygon();

    // The box may be given from any corner.
    void ApplyShape(const QRect& box, SelectionMode mode, SelectionShape shape);

    // What looks like the pixel at the seed, in a picture of the same size. False, and nothing changed, beside it.
    bool MagicWand(const CDIBPtr& image, CMagicWandSelectorParams wand, SelectionMode mode);

    // Joins a mask of the same size, as the magic wand finds one. False when it doesn't fit.
    bool Combine(const CDIBPtr& mask, SelectionMode mode);

    void SelectAll();
    void Invert();
    void Clear();
    void Offset(QPoint distance); // what leaves the picture is gone

private:
    template<typename Draw>
    void Paint(SelectionMode mode, const Draw& draw);

    CDIBPtr m_mask;
    QRect m_bounds;
    SelectionMode m_lassoMode = SelectionMode::New;
    QPolygon m_points;
    bool m_isPainting = false;
};

} // namespace orv
