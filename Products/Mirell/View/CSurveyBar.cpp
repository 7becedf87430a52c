#include "Products/Mirell/View/CSurveyBar.h"

#include "Common/RImage/View/ImageView.h"
#include "Common/RImage/View/SurveyWindow.h"
#include "Common/ThemeLib/Controls/CZoomSlider.h"
#include "Common/ThemeLib/Look.h"

#include <QVBoxLayout>

using namespace orv;

CSurveyBar::CSurveyBar(ImageView& view, QWidget* frame)
    : CMirellDockingControlBar(1001, Id, frame)
    , m_view(view)
{
}

void CSurveyBar::OnFirstShow()
{
    auto* content = new QWidget(this);
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(Look::PaneMargin, 8, Look::PaneMargin, 10);
    column->setSpacing(8);
    column->addWidget(new SurveyWindow(m_view, content), 1);
    auto* zoom = new CZoomSlider(content, CZoomSlider::List::Hidden);
    zoom->SetRange(2, 10000);
    zoom->SetZoom(m_view.GetZoom() * 100);
    connect(zoom, &CZoomSlider::ZoomChanged, &m_view, [this](double percent) { m_view.SetZoom(percent / 100); });
    connect(&m_view, &ImageView::GeometryChanged, zoom, [this, zoom] { zoom->SetZoom(m_view.GetZoom() * 100); });
    column->addWidget(zoom);
    content->setMaximumHeight(260);
    setWidget(content);
}
