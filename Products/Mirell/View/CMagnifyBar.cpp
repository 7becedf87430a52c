#include "Products/Mirell/View/CMagnifyBar.h"

#include "Common/PImage/Pixels/PictureDraw.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/View/CImageViewWnd.h"

#include <QCheckBox>
#include <QPainter>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

class Glass : public QWidget {
public:
    Glass(CImageViewWnd& view, COptions& options, QWidget* parent)
        : QWidget(parent)
        , m_view(view)
        , m_options(options)
    {
        setMinimumSize(240, 180);
        connect(&view, &CImageViewWnd::PointerMoved, this, [this](QPointF position) {
            m_pointer = position;
            update();
        });
        connect(&view, &ImageView::PageChanged, this, qOverload<>(&QWidget::update));
        connect(&view, &ImageView::GeometryChanged, this, qOverload<>(&QWidget::update));
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        const auto options = m_options.Get<CViewerOptions>();
        const QPointF point = m_view.ToPicture(m_pointer.value_or(QRectF(m_view.rect()).center()));
        QImage part = m_view.DrawPart(point, m_view.GetZoom() * options->magnifyingGlassPower,
            (QSizeF(size()) * devicePixelRatioF()).toSize(),
            options->magnifyingGlassSmoothing ? Enlarging::Smooth : Enlarging::Squares);
        part.setDevicePixelRatio(devicePixelRatioF());
        QPainter(this).drawImage(0, 0, part);
    }

private:
    CImageViewWnd& m_view;
    COptions& m_options;
    std::optional<QPointF> m_pointer; // before it comes: the middle
};

} // namespace

CMagnifyBar::CMagnifyBar(CImageViewWnd& view, COptions& options, QWidget* frame)
    : CMirellDockingControlBar(999, Id, frame)
    , m_view(view)
    , m_options(options)
{
}

void CMagnifyBar::OnFirstShow()
{
    auto* content = new QWidget(this);
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(Look::PaneMargin, 8, Look::PaneMargin, 10);
    column->setSpacing(8);
    auto* glass = new Glass(m_view, m_options, content);
    column->addWidget(glass, 1);

    const auto options = m_options.Get<CViewerOptions>();
    auto* power = new CMirellSpinControlAndSlider(Str(773), {2, 20, 4, 0, u" ×"_s});
    power->SetValue(options->magnifyingGlassPower);
    const auto setPower = [this, glass](double value) {
        m_options.Get<CViewerOptions>()->magnifyingGlassPower = int(std::lround(value));
        glass->update();
    };
    connect(power, &CMirellSpinControlAndSlider::ValueChanging, glass, setPower);
    connect(power, &CMirellSpinControlAndSlider::ValueChanged, glass, setPower);
    column->addWidget(power);
    auto* smooth = new QCheckBox(Str(716));
    smooth->setChecked(options->magnifyingGlassSmoothing);
    connect(smooth, &QCheckBox::toggled, glass, [this, glass](bool on) {
        m_options.Get<CViewerOptions>()->magnifyingGlassSmoothing = on;
        glass->update();
    });
    column->addWidget(smooth);
    setWidget(content);
}

void CMagnifyBar::showEvent(QShowEvent* event)
{
    CMirellDockingControlBar::showEvent(event);
    m_view.SetNeedsAllPixels(true);
}

void CMagnifyBar::hideEvent(QHideEvent* event)
{
    CMirellDockingControlBar::hideEvent(event);
    m_view.SetNeedsAllPixels(false);
}
