#include "Products/Mirell/PictureView/CSurveyBar.h"

#include "Common/RImage/View/ImageView.h"
#include "Common/RImage/View/SurveyWindow.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QVBoxLayout>

using namespace orv;

CZoomSlider* MakeZoomSlider(ImageView& view, CZoomSlider::List list, QWidget* parent)
{
    auto* zoom = new CZoomSlider(parent, list);
    zoom->SetZoom(view.GetZoom() * 100);
    zoom->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    zoom->findChild<CZoomSliderCtrl*>()->setFocusPolicy(Qt::TabFocus);
    QObject::connect(
        zoom, &CZoomSlider::ZoomChanged, &view, [&view, number = zoom->findChild<QComboBox*>()](double percent) {
            view.SetZoom(percent / 100);
            if (number && number->hasFocus()) // when the key that ended the typing is over
                QMetaObject::invokeMethod(&view, qOverload<>(&QWidget::setFocus), Qt::QueuedConnection);
        });
    QObject::connect(&view, &ImageView::GeometryChanged, zoom, [&view, zoom] { zoom->SetZoom(view.GetZoom() * 100); });
    return zoom;
}

CSurveyBar::CSurveyBar(ImageView& view, QWidget* frame)
    : CMirellDockingControlBar(TextId(1001, "Navigator"), Id, frame)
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
    column->addWidget(MakeZoomSlider(m_view, CZoomSlider::List::Hidden, content), 0, Qt::AlignHCenter);
    content->setMaximumHeight(260);
    setWidget(content);
}
