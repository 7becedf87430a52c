#include "Common/ZozuDez/Tools/Brush/CSelectionBrushTool.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/PImage/Fill.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

namespace orv {

// A copy of the selection, which the view shows in its place meanwhile.
class CSelectionBrushTool::CSelectionTarget final
    : public Target
    , IPaintSurface {
public:
    CSelectionTarget(CEditSelection& selection, CEditDIBView& view)
        : m_selection(&selection)
        , m_view(&view)
        , m_pBefore(selection.GetSelection())
        , m_pPainted(selection.CopySelection())
    {
        m_pPainted->SetPainting(true);
        selection.ShowInstead(m_pPainted);
    }
    ~CSelectionTarget() override
    {
        if (m_selection)
            m_selection->ShowInstead({});
    }

    IPaintSurface& Surface() override { return *this; }
    bool Finish(const std::shared_ptr<const CAirbrushInstructions>& /*stroke*/) override
    {
        m_pPainted->SetPainting(false);
        m_pPainted->Update();
        if (m_isTouched && (m_pBefore || !m_pPainted->IsEmpty()))
            m_selection->SetSelection(m_pPainted);
        return true;
    }

private:
    QRect GetRect() const override { return {{}, m_pPainted->GetSize()}; }
    CDIBPtr GetOriginal(const QRect& area) const override
    {
        return m_pBefore ? CutPart(m_pBefore->GetMask(), area) : MakeClearPixels(area.size(), FormatGray8);
    }
    bool Put(const CDIBPtr& patch, QPoint at) override
    {
        m_isTouched = true;
        if (m_view)
            m_view->InvalidateImageRect(QRect(at, patch->GetSize()), 2);
        return IP_CopyRect(patch, patch->GetRect(), m_pPainted->GetMask(), at);
    }

    const QPointer<CEditSelection> m_selection;
    const QPointer<CEditDIBView> m_view;
    const SelectionPtr m_pBefore;
    const std::shared_ptr<CSelection> m_pPainted;
    bool m_isTouched = false;
};

std::unique_ptr<CAirBrushTool::Target> CSelectionBrushTool::OpenTarget()
{
    auto target = std::make_unique<CSelectionTarget>(Session().Selection(), *GetView());
    if (target->Surface().GetRect().isEmpty())
        ReportNoMemory();
    return target;
}

ColorRef CSelectionBrushTool::GetStrokeColour(Qt::MouseButton button) const
{
    const int level = button == Qt::LeftButton ? GetDrawingOptions().SelectionStrength * 255 / 100 : 0;
    return MakeColorRef(level, level, level);
}

QWidget* CSelectionBrushTool::CreateOptionBar()
{
    auto* bar = new CDrawingControls(*this);
    bar->AddWidth(Str(219001, "Size"));
    bar->AddFeathering();
    bar->AddSlider(Str(28105, "Strength"), &DrawingOptions::SelectionStrength, 0, 100, 100);
    bar->AddChoice(Str(219041, "Keep to"), &DrawingOptions::SmartType, GetKeepToChoices());
    QWidget* sensitivity = bar->AddSlider(Str(28078, "Sensitivity"), &DrawingOptions::SmartSensitivity, 1, 100, 30);
    bar->Follow([sensitivity](const DrawingOptions& options) {
        sensitivity->setEnabled(options.SmartType != DrawingOptions::s_notSmart);
    });
    return bar;
}

} // namespace orv
