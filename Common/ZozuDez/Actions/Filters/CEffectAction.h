// CEffectAction: a filter with its values. Most kinds are a row in EffectKinds.cpp; what they store is what their
// parameters list.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"
#include "Common/ZozuDez/Actions/Filters/CFilterAction.h"

namespace orv {

class CEffectAction : public CFilterAction {
public:
    // Runs a copy of the parameters, with the scale of the call.
    using Render = CDIBPtr (*)(const CDIBPtr& source, const CFilterParams& params, const FilterRenderInfo& info);

    CEffectAction(const ActionKind& kind, std::unique_ptr<CFilterParams> params, Render render);

    [[nodiscard]] const CFilterParams& GetParams() const { return *m_pParams; }
    [[nodiscard]] CFilterParams& Params() { return *m_pParams; }                             // until others see it
    void SetParams(std::unique_ptr<CFilterParams> params) { m_pParams = std::move(params); } // of the same kind

    [[nodiscard]] QString GetName() const override;

protected:
    [[nodiscard]] std::optional<FilterRun> MakeRun(CMirellActionStepState& state) const override;
    [[nodiscard]] Version GetVersionToSave() const override;
    [[nodiscard]] FieldList Fields(Version version) override;

private:
    [[nodiscard]] bool IsLensCorrection() const; // whose parameters other kinds have, too

    std::unique_ptr<CFilterParams> m_pParams;
    const Render m_render;
};

// For rows. `Fit` sets what follows from the picture.
template<typename Filter, typename Params,
    void (*Fit)(Params& params, const CDIBPtr& source, const FilterRenderInfo& info) = nullptr>
std::shared_ptr<CEditAction> EffectOf(const ActionKind& kind)
{
    return std::make_shared<CEffectAction>(kind, std::make_unique<Params>(),
        [](const CDIBPtr& source, const CFilterParams& stored, const FilterRenderInfo& info) {
            auto params = static_cast<const Params&>(stored);
            params.m_pixelScale = float(info.GetPixelScale());
            params.m_progress = info.progress;
            if constexpr (Fit != nullptr)
                Fit(params, source, info);
            return Filter().Apply(source, params);
        });
}

} // namespace orv
