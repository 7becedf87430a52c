#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ZozuDez/View/CLayerView.h"

#include <QPainter>

namespace orv {

namespace {

constexpr double SnapBand = 9, GrabBand = 5; // to each side, in the view

double Across(bool isHorizontal, QPointF point)
{
    return isHorizontal ? point.y() : point.x();
}

} // namespace

CRulerGuides::CRulerGuides(CLayerView& view)
    : m_view(view)
{
}

CRulerGuides::~CRulerGuides() = default;

std::vector<Guideline> CRulerGuides::GetGuides() const
{
    return m_view.GetDocument() ? m_view.GetDocument()->GetGuidelines() : m_withoutDocument;
}

void CRulerGuides::SetGuides(std::vector<Guideline> guides)
{
    if (m_view.GetDocument())
        m_view.GetDocument()->SetGuidelines(std::move(guides));
    else
        m_withoutDocument = std::move(guides);
    m_view.update();
}

bool CRulerGuides::HasGuides() const
{
    return !GetGuides().empty();
}

void CRulerGuides::ClearGuides()
{
    m_dragged.reset();
    m_isHidden = m_isLocked = false;
    m_snaps = true;
    SetGuides({});
}

void CRulerGuides::OffsetGuides(QPoint offset)
{
    std::vector<Guideline> guides = GetGuides();
    for (Guideline& guide : guides)
        guide.position += guide.isHorizontal ? offset.y() : offset.x();
    SetGuides(std::move(guides));
}

void CRulerGuides::ScaleGuides(double across, double down)
{
    std::vector<Guideline> guides = GetGuides();
    for (Guideline& guide : guides)
        guide.position = int(guide.position * (guide.isHorizontal ? down : across));
    SetGuides(std::move(guides));
}

void CRulerGuides::SetHidden(bool hidden)
{
    m_isHidden = hidden;
    m_view.update();
}

void CRulerGuides::SetColor(const QColor& colour)
{
    m_colour = colour;
    m_view.update();
}

void CRulerGuides::SetVisible(bool visible)
{
    m_isVisible = visible;
    m_view.update();
}

QPointF CRulerGuides::GetSnapOffset(const QRectF& rect) const
{
    if (!m_snaps || !AreShown())
        return {};
    const double band = SnapBand / m_view.GetViewScale();
    std::array<std::optional<double>, 2> nearest; // by isHorizontal
    for (const Guideline& guide : GetGuides())
        for (const QPointF corner : {rect.topLeft(), rect.bottomRight()}) {
            const double offset = guide.position - Across(guide.isHorizontal, corner);
            if (std::abs(offset) <= std::abs(nearest[guide.isHorizontal].value_or(band)))
                nearest[guide.isHorizontal] = offset;
        }
    return {nearest[0].value_or(0), nearest[1].value_or(0)};
}

std::optional<Guideline> CRulerGuides::FindGuide(QPointF point) const
{
    if (AreShown() && !m_isLocked)
        for (const Guideline& guide : GetGuides()) {
            const QPointF place = m_view.ImageToViewPoint(QPointF(guide.position, guide.position));
            if (std::abs(Across(guide.isHorizontal, place - point)) <= GrabBand)
                return guide;
        }
    return {};
}

std::optional<Qt::Orientation> CRulerGuides::GetGuideAt(QPointF point) const
{
    const std::optional<Guideline> guide = m_dragged ? Guideline{m_dragged->isHorizontal} : FindGuide(point);
    return guide ? std::optional(guide->isHorizontal ? Qt::Horizontal : Qt::Vertical) : std::nullopt;
}

bool CRulerGuides::SelectGuideAt(QPointF point)
{
    if (const std::optional<Guideline> guide = FindGuide(point))
        m_dragged = Dragged{guide->isHorizontal, guide->position, guide->position};
    return IsDragging();
}

void CRulerGuides::BeginNewGuide(Qt::Orientation orientation)
{
    if (AreShown() && !m_view.GetImageSize().isEmpty())
        m_dragged = Dragged{orientation == Qt::Horizontal, {}, {}};
}

void CRulerGuides::MoveDragged(QPointF point)
{
    if (!m_dragged)
        return;
    const bool isHorizontal = m_dragged->isHorizontal;
    const double place = Across(isHorizontal, point), at = Across(isHorizontal, m_view.ViewToImagePoint(point));
    const int length = isHorizontal ? m_view.GetImageSize().height() : m_view.GetImageSize().width();
    m_dragged->position = qRound(at);
    for (const int mark : {length, 0, length / 2}) // the last one wins
        if (m_snaps && std::abs(mark - at) * m_view.GetViewScale() <= SnapBand)
            m_dragged->position = mark;
    if (place < 0 || place > (isHorizontal ? m_view.height() : m_view.width()))
        m_dragged->position.reset();
    m_view.update();
}

void CRulerGuides::EndDrag(QPointF point)
{
    if (!m_dragged)
        return;
    MoveDragged(point);
    const Dragged dragged = *std::exchange(m_dragged, {});
    std::vector<Guideline> guides = GetGuides();
    for (const std::optional<int>& position : {dragged.from, dragged.position}) // none lies on another
        if (position)
            std::erase(guides, Guideline{dragged.isHorizontal, *position});
    if (dragged.position)
        guides.push_back({dragged.isHorizontal, *dragged.position});
    SetGuides(std::move(guides));
}

void CRulerGuides::CancelDrag()
{
    if (std::exchange(m_dragged, {}))
        m_view.update();
}

void CRulerGuides::Draw(QPainter& painter) const
{
    if (!AreShown())
        return;
    std::vector<Guideline> guides = GetGuides();
    if (m_dragged && m_dragged->from)
        std::erase(guides, Guideline{m_dragged->isHorizontal, *m_dragged->from});
    if (m_dragged && m_dragged->position)
        guides.push_back({m_dragged->isHorizontal, *m_dragged->position});
    for (const Guideline& guide : guides) {
        const QPointF place = m_view.ImageToViewPoint(QPointF(guide.position, guide.position));
        const int at = int(std::floor(std::clamp(Across(guide.isHorizontal, place), -1.0, 1e6)));
        painter.fillRect(
            guide.isHorizontal ? QRect(0, at, m_view.width(), 1) : QRect(at, 0, 1, m_view.height()), m_colour);
    }
}

} // namespace orv
