// A spot of the picture at its actual size, where sharpening and noise can be judged while the view shows all of it.
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"
#include "Common/ZozuDez/Tools/View/CSetPreviewLocationTool.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int Height = 190;

// It is rendered only while it is seen.
class CSpotView final : public CLayerView {
public:
    explicit CSpotView(CDevelopPreview& preview)
        : m_preview(preview)
    {
        setAccessibleName(Str(150218, "Actual size"));
        setFixedHeight(Height);
        SetFitMargin(0);
        connect(&preview, &CDevelopPreview::SpotRendered, this, [this](const CDIBPtr& pixels) {
            TakeDisplayOf(m_preview.View());
            SetImage(pixels);
        });
        connect(&preview.Session(), &CDevelopSession::Opened, this, [this] {
            SetImage({});
            MoveTo({0.5, 0.5});
        });
    }

    std::unique_ptr<CEditViewTool> MakeTool()
    {
        auto tool = std::make_unique<CSetPreviewLocationTool>();
        tool->SetPreviewSize(size() * devicePixelRatioF());
        tool->SetLocation(m_centre);
        connect(tool.get(), &CSetPreviewLocationTool::LocationChanged, this, &CSpotView::MoveTo);
        return tool;
    }

protected:
    bool event(QEvent* event) override
    {
        if (event->type() == QEvent::Show || event->type() == QEvent::Hide || event->type() == QEvent::Resize)
            MoveTo(m_centre);
        return CLayerView::event(event);
    }

private:
    void MoveTo(QPointF centre)
    {
        m_preview.Show(&CDevelopPreview::Viewing::spotCentre, m_centre = centre);
        m_preview.Show(&CDevelopPreview::Viewing::spotSize, isVisible() ? size() * devicePixelRatioF() : QSize());
    }

    CDevelopPreview& m_preview;
    QPointF m_centre{0.5, 0.5};
};

} // namespace

void FillDetailPreview(CDevelopGroup& group)
{
    auto* spot = new CSpotView(group.Preview());
    group.Add(spot);
    group.AddRow({},
        {nullptr,
            group.MakeToolButton(
                u"bullseye"_s, Str(150219, "Click on the place to look at"), [spot] { return spot->MakeTool(); },
                Str(150220, "Choose the place"))});
}

} // namespace orv
