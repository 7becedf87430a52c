// The edits of the selection.
#pragma once

#include "Common/PImage/Targeting/PixelTargetingMaskParams.h"
#include "Common/ZozuDez/Actions/CEditAction.h"
#include "Common/ZozuDez/Actions/Selection/CSelectionMaskActionSupport.h"

#include <optional>

namespace orv {

// A selection that was made, whatever with; it is stretched to the size of the picture.
class CSelectionAction final : public CEditAction {
public:
    using CEditAction::CEditAction;

    void SetMask(const CSelectionMaskActionSupport& mask) { m_mask = mask; }
    [[nodiscard]] bool IsEmpty() const { return m_mask.IsEmpty(); } // nothing is selected afterwards

    [[nodiscard]] QString GetName() const override;
    [[nodiscard]] ActionLayers GetLayers() const override { return {.indices = {0}}; }
    [[nodiscard]] bool Execute(CMirellActionStepState& state) const override;

private:
    [[nodiscard]] Version GetVersionToSave() const override { return {m_mask.IsBinary() ? 1U : 2U}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override;
    [[nodiscard]] bool LoadValues(const Reader& from) override;

    CSelectionMaskActionSupport m_mask;
};

// The pixels of certain colours and tones, of each picture its own.
class CSelectionFromPixelTargetingAction final : public CEditAction {
public:
    using CEditAction::CEditAction;

    void SetSettings(std::shared_ptr<const PixelTargetingMaskParams> settings) { m_pSettings = std::move(settings); }

    [[nodiscard]] ActionLayers GetLayers() const override { return {.indices = {0}}; }
    [[nodiscard]] bool Execute(CMirellActionStepState& state) const override;

private:
    [[nodiscard]] Version GetVersionToSave() const override { return {2}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override;
    [[nodiscard]] bool LoadValues(const Reader& from) override;

    std::shared_ptr<const PixelTargetingMaskParams> m_pSettings = std::make_shared<PixelTargetingMaskParams>();
};

// The brighter a pixel, the more it is selected.
class CLuminositySelectionAction final : public CEditAction {
public:
    using CEditAction::CEditAction;

    [[nodiscard]] ActionLayers GetLayers() const override { return {.indices = {0}}; }
    [[nodiscard]] bool Execute(CMirellActionStepState& state) const override;

private:
    [[nodiscard]] bool SaveValues(const Writer& to) const override;
    [[nodiscard]] bool LoadValues(const Reader& from) override;
};

} // namespace orv
