#include "Common/ZozuDez/Filters/Controls/CFullSizePreview.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/Tools/View/CSetPreviewLocationTool.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QEvent>
#include <QPointer>
#include <QThreadPool>

namespace orv {

namespace {

constexpr int Height = 150, LeastMargin = 32;

struct Spot {
    FilterRun run;
    CDIBPtr source;
    QRect seen;
};

CDIBPtr Render(const Spot& spot, const Progress& progress)
{
    const QRect all({}, spot.source->GetSize());
    const int margin = std::max(int(std::min(spot.run.marginPixels, 500.0)) + 1, LeastMargin);
    const QRect region = spot.seen.adjusted(-margin, -margin, margin, margin) & all;
    const FilterRenderInfo info{
        .isPreview = true, .fullSize = all.size(), .renderSize = all.size(), .region = region, .progress = progress};
    const CDIBPtr part = CopyPart(spot.source, region), result = part ? spot.run.render(part, info) : part;
    return result ? CopyPart(result, spot.seen.translated(-region.topLeft())) : result;
}

} // namespace

CFullSizePreview::CFullSizePreview(CSliderTabFilterPage& page)
    : m_page(page)
    , m_pMemory(std::make_shared<std::any>())
{
    setAccessibleName(Str(150218, "Actual size"));
    setFixedHeight(Height);
    SetFitMargin(0);
    page.Follow(this, [this] { Render(); });
    page.FollowPicture(this, [this] { Render(); });
}

CFullSizePreview::~CFullSizePreview()
{
    if (m_pStop)
        *m_pStop = true;
}

void CFullSizePreview::Choose(CSliderTabFilterPage& page)
{
    if (auto* preview = page.findChild<CFullSizePreview*>())
        preview->UseFrame();
}

void CFullSizePreview::UseFrame()
{
    auto* tool = m_page.UseTool<CSetPreviewLocationTool>(SetPreviewLocationTool);
    if (!tool)
        return;
    tool->RestAtFullSize();
    tool->SetPreviewSize((QSizeF(size()) * devicePixelRatioF()).toSize());
    tool->SetLocation(m_centre);
    if (tool->GetView())
        TakeDisplayOf(*tool->GetView());
    connect(tool, &CSetPreviewLocationTool::LocationChanged, this, [this](QPointF centre) {
        m_centre = centre;
        Render();
    });
}

bool CFullSizePreview::event(QEvent* event)
{
    const bool isTaken = CLayerView::event(event);
    if (event->type() == QEvent::Show || event->type() == QEvent::Resize) {
        if (auto* tool = dynamic_cast<CSetPreviewLocationTool*>(m_page.GetTool()))
            tool->SetPreviewSize((QSizeF(size()) * devicePixelRatioF()).toSize());
        Render();
    }
    return isTaken;
}

void CFullSizePreview::Render()
{
    m_isOutdated = true;
    if (m_pStop)
        *m_pStop = true;
    const CDIBPtr source = m_pStop || !isVisible() ? CDIBPtr() : m_page.Pictures().GetSourceImage();
    if (!source)
        return;
    m_isOutdated = false;
    m_pStop = std::make_shared<std::atomic<bool>>(false);
    const QSize picture = source->GetSize(),
                wanted = (QSizeF(size()) * devicePixelRatioF()).toSize().boundedTo(picture);
    const QSize room = picture - wanted;
    const QPoint corner(std::clamp(qRound(m_centre.x() * picture.width() - wanted.width() / 2.0), 0, room.width()),
        std::clamp(qRound(m_centre.y() * picture.height() - wanted.height() / 2.0), 0, room.height()));
    QThreadPool::globalInstance()->start(
        [self = QPointer(this), stop = m_pStop,
            spot = Spot{m_page.Description().MakeRun(m_page.Values(), false, m_pMemory), source, {corner, wanted}}] {
            const CDIBPtr pixels = orv::Render(spot, [stop](int, int) { return !*stop; });
            QMetaObject::invokeMethod(qApp, [self, stop, pixels] {
                if (!self)
                    return;
                self->m_pStop.reset();
                if (pixels && !*stop)
                    self->SetImage(pixels);
                if (self->m_isOutdated)
                    self->Render();
            });
        });
}

} // namespace orv
