// The filters of plug-ins. None can run here, and leaving one out would give another picture than the recorded one.
#include "Common/PImage/Filters/Params/PageParams.h"
#include "Common/PImage/Filters/StoredFields.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Filters/CFilterAction.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

class CFilterPlugInAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;

    [[nodiscard]] QString GetName() const override
    {
        return m_params.m_title.isEmpty() ? CFilterAction::GetName() : m_params.m_title;
    }

private:
    [[nodiscard]] std::optional<FilterRun> MakeRun(CMirellActionStepState& state) const override
    {
        (void)state.Fail(Str(156006, "The plug-in for “%1” isn't installed.").arg(GetName()));
        return {};
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        CXMLNode* values = to.element.AddChild(u"Filter_PlugIn_Params_XML_ParentNode"_s);
        for (const auto& [key, value] : m_params.m_params)
            values->AddChildText(key, value);
        SaveFields(const_cast<CFilterPlugInParams&>(m_params).Fields(), to.element); // only reads them
        return CFilterAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        if (const CXMLNode* values = from.element.FindChild(u"Filter_PlugIn_Params_XML_ParentNode"))
            for (const auto& value : values->GetChildren())
                m_params.m_params.try_emplace(value->Name(), value->Text());
        for (const FilterField& field : m_params.Fields()) // none has to be there
            (void)LoadFields(from.element, {field});
        return CFilterAction::LoadValues(from);
    }

    CFilterPlugInParams m_params;
};

} // namespace

ActionRows GetPlugInRows()
{
    static constexpr ActionKind s_row{ActionFamily::Filter, 119, "Filter_Plug-In", TextId(156007, "Plug-in filter"),
        ActionStepType::Filter, 0, MakeAction<CFilterPlugInAction>};
    return {&s_row, 1};
}

} // namespace orv
