#include "Products/Mirell/Actions/Panel/CActionsThumbnailView.h"

#include "Common/PImage/Fill.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/Panel/ActionLabel.h"

#include <QGuiApplication>
#include <QPainter>

using namespace orv;

namespace {

constexpr QSize s_picture{148, 110}, s_cell{164, 146};
constexpr int s_rowHeight = Look::RowHeight + Look::Step;

} // namespace

CActionsThumbnailView::CActionsThumbnailView(QWidget* parent)
    : GroupingListView(parent)
{
    setObjectName(QStringLiteral("ActionList"));
    setAccessibleName(Str(32568, "Actions"));
    setFrameShape(NoFrame);
    SetMetrics({.inset = Look::Step, .hasNavigation = false});
    ShowNames(false);
    connect(this, &GroupingListView::VisibleRowsChanged, this, &CActionsThumbnailView::FollowView);
}

CActionsThumbnailView::~CActionsThumbnailView()
{
    m_isEnding = true;
    m_port.Close();
}

QSize CActionsThumbnailView::GetPictureBox()
{
    return s_picture * qGuiApp->devicePixelRatio();
}

void CActionsThumbnailView::ShowNames(bool namesOnly)
{
    SetMode(namesOnly ? ListMode::Rows : ListMode::Grid, namesOnly ? QSize(100, s_rowHeight) : s_cell);
    FollowView();
}

void CActionsThumbnailView::SetActions(Actions actions)
{
    const ActionPtr chosen = GetChosen();
    const auto count = int(actions.size());
    {
        const std::lock_guard guard(m_lock);
        for (const ActionPtr& action : actions) // one that was changed gets a new picture
            if (const auto same = std::ranges::find(m_actions, action->GetGuid(), [](auto& a) { return a->GetGuid(); });
                same != m_actions.end() && (*same)->script->GetSteps() != action->script->GetSteps())
                m_pictures.remove(action->GetGuid());
        m_actions = std::move(actions);
    }
    m_isFilled = true;
    SetItemCount(count);
    m_renderer.Mailbox().Reset();
    Choose(chosen ? chosen->GetGuid() : QString());
    if (GetSelectedRows().empty() && count > 0)
        SelectOnly(0);
    FollowView();
}

void CActionsThumbnailView::SetSource(ActionSourcePtr source, std::shared_ptr<CColorManager> colours)
{
    {
        const std::lock_guard guard(m_lock);
        m_source = std::move(source);
        m_colours = std::move(colours);
        m_pictures.clear();
        ++m_round;
    }
    m_renderer.Mailbox().Reset();
    viewport()->update();
    FollowView();
}

void CActionsThumbnailView::FollowView()
{
    if (isVisible() && !ShowsNames() && m_source)
        m_renderer.Follow(this);
}

ActionPtr CActionsThumbnailView::GetChosen() const
{
    const std::vector<int> rows = GetSelectedRows();
    return rows.empty() || rows[0] >= int(m_actions.size()) ? nullptr : m_actions[size_t(rows[0])];
}

void CActionsThumbnailView::Choose(const QString& guid)
{
    const auto found = std::ranges::find(m_actions, guid, [](const ActionPtr& action) { return action->GetGuid(); });
    if (found != m_actions.end())
        SelectOnly(int(found - m_actions.begin()));
}

// On the worker.
void CActionsThumbnailView::Render(int row)
{
    ActionPtr action;
    ActionSourcePtr source;
    std::shared_ptr<CColorManager> colours;
    int round = 0;
    {
        const std::lock_guard guard(m_lock);
        if (row >= int(m_actions.size()) || !m_source || m_pictures.contains(m_actions[size_t(row)]->GetGuid()))
            return;
        action = m_actions[size_t(row)];
        source = m_source;
        colours = m_colours;
        round = m_round;
    }
    const auto isWanted = [&] {
        const std::lock_guard guard(m_lock);
        return !m_isEnding && round == m_round && std::ranges::count(m_actions, action) > 0;
    };
    const ActionPreview preview = PreviewScript(*action->script, *source, [&](int, int) { return isWanted(); });
    if (!isWanted())
        return;
    const CDIBPtr shown
        = preview.picture && colours ? colours->TransformDIB(preview.picture, source->profile) : preview.picture;
    {
        const std::lock_guard guard(m_lock);
        m_pictures[action->GetGuid()] = {shown ? ToQImage(shown).copy() : QImage()};
    }
    m_port.Post([this, row] {
        if (row < RowCount())
            UpdateRow(row);
    });
}

// ---- Drawing

QString CActionsThumbnailView::GetRowText(int row) const
{
    return row < int(m_actions.size()) ? GetActionLabel(*m_actions[size_t(row)]) : QString();
}

void CActionsThumbnailView::DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const ActionPtr action = m_actions[size_t(row)];
    const QRect item = rect.adjusted(2, 2, -2, -2);
    if (state.selected || state.hot)
        Look::Box(painter, item, state.selected ? Look::Select() : Look::Hover());
    if (state.focused)
        Look::Box(painter, item, {}, Look::Accent());
    QRect text = item.adjusted(Look::Step, 0, -Look::Step, 0);
    if (!ShowsNames()) {
        const QRect box(
            item.center().x() - s_picture.width() / 2, item.top() + Look::Step, s_picture.width(), s_picture.height());
        DrawPicture(painter, box, action->GetGuid());
        text.setTop(box.bottom() + 1);
    }
    painter.setFont(ShowsNames() ? font() : Look::Small());
    painter.setPen(!action->CanPlay() ? Look::Off() : state.selected ? Look::SelectText() : Look::Text());
    painter.drawText(text, (ShowsNames() ? Qt::AlignLeft : Qt::AlignHCenter) | Qt::AlignVCenter | Qt::TextSingleLine,
        painter.fontMetrics().elidedText(GetRowText(row), Qt::ElideRight, text.width()));
}

void CActionsThumbnailView::DrawPicture(QPainter& painter, const QRect& box, const QString& guid) const
{
    const std::lock_guard guard(m_lock);
    const auto picture = m_pictures.find(guid);
    if (picture == m_pictures.end() || picture->image.isNull()) {
        const QRect flat = m_source ? QRect(QPoint(), m_source->fullSize.scaled(box.size(), Qt::KeepAspectRatio)) : box;
        const QRect place = flat.translated(box.center() - flat.center());
        Look::Box(painter, place, Look::Bar());
        if (picture != m_pictures.end())
            ThemeIcon(QStringLiteral("exclamation-triangle"))
                .paint(&painter, QRect(place.center() - QPoint(8, 8), QSize(16, 16)));
        return;
    }
    const QSize size = picture->image.size().scaled(box.size(), Qt::KeepAspectRatio);
    const QRect place(box.center() - QPoint(size.width() / 2, size.height() / 2), size);
    if (picture->image.hasAlphaChannel())
        DrawCheckers(painter, place);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, picture->image);
}

void CActionsThumbnailView::DrawEmpty(QPainter& painter, const QRect& rect)
{
    if (!m_isFilled)
        return;
    painter.setPen(Look::Dim());
    painter.drawText(rect, Qt::AlignCenter | Qt::TextWordWrap, Str(155005, "This category has no actions."));
}
