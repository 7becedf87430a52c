// CEditSelection: the commands on the selection, and all else that says where and how strongly filters and tools act:
// feathering, pixel targeting, blend mode and opacity.
#pragma once

#include "Common/ZozuDez/Session/Filtering/FilterLimits.h"
#include "Common/ZozuDez/Undo/IUndoRedoStateCB.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

#include <QObject>

namespace orv {

class CEditHistory;
class CEditedPicture;

enum class MaskCombine { Add, Subtract, Intersect };

// The first with the second, which is given its size and depth, as a new mask. Empty without memory.
[[nodiscard]] CDIBPtr CombineMasks(const CDIBPtr& mask, const CDIBPtr& other, MaskCombine how);

class CEditSelection final
    : public QObject
    , public IFilterSelection {
    Q_OBJECT

public:
    CEditSelection(CEditedPicture& picture, CEditHistory& history);

    [[nodiscard]] const SelectionPtr& GetSelection() const;
    [[nodiscard]] bool HasSelection() const override { return bool(GetSelection()); }
    // For a tool to change and hand back; of the size of the canvas, also when nothing is selected.
    [[nodiscard]] std::shared_ptr<CSelection> CopySelection() const;

    // One step each. A mask of another size or format is fitted. A selection without pixels counts as failed.
    bool SetSelection(SelectionPtr selection);
    bool SetSelectionMask(const CDIBPtr& mask, std::shared_ptr<const PixelTargetingMaskParams> targeting = {});
    bool SelectAll();
    bool Deselect();
    bool InvertSelection();
    bool CombineMaskWithSelection(const CDIBPtr& mask, MaskCombine how);
    bool CombineMaskWithSelection(int index, MaskCombine how); // that of a layer
    bool DeleteSelected();                                     // pixels become transparent, a mask black

    // What the view outlines: the selection, or for a while one that is being made. Null ends that while.
    void ShowInstead(SelectionPtr trial);
    [[nodiscard]] SelectionPtr GetShownSelection() const { return m_pTrial ? m_pTrial : GetSelection(); }

    [[nodiscard]] const FilterOptions& GetOptions() const override { return m_options; }
    void SetOptions(const FilterOptions& options) override;
    void ResetOptions(); // all but those of the selection, and the targeting too
    void SetPixelTargeting(PixelTargeting targeting);

    [[nodiscard]] FilterLimits GetLimits() const;
    // Feathered, in 8 bits; empty when tools may draw everywhere.
    [[nodiscard]] CDIBPtr GetToolSelectionMask() const;
    [[nodiscard]] int GetFeatherRadius() const; // pixels
    [[nodiscard]] RenderingParams GetRenderingParams() const;

Q_SIGNALS:
    void ShownSelectionChanged();
    void LimitsChanged(); // the selection, the options or the targeting

private:
    // `make` answers nothing when it fails.
    bool Change(const std::function<std::optional<SelectionPtr>()>& make,
        std::shared_ptr<const PixelTargetingMaskParams> targeting = {});
    bool ChangeCopy(const std::function<void(CSelection&)>& change);
    void Refeather();

    CEditedPicture& m_picture;
    CEditHistory& m_history;
    SelectionPtr m_pTrial;
    FilterOptions m_options;
    PixelTargeting m_targeting;
    std::shared_ptr<CFeatheredMask> m_pFeathered;
};

} // namespace orv
