#include "Products/Mirell/FaceTools/CFaceDetectionOverlayTool.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FaceTools/OfferNames.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr double SmallestFace = 64; // pixels of the picture a side

QRect GetFieldRect(const CFaceOverlayItem& item)
{
    constexpr int Narrowest = 140;
    const QRect name = item.NameRect();
    const int more = std::max(0, Narrowest - name.width()) / 2;
    return name.adjusted(-more, 0, more, 0);
}

} // namespace

CFaceDetectionOverlayTool::CFaceDetectionOverlayTool(CImageViewWnd& view, CFaceDetectionController& controller)
    : QWidget(&view)
    , m_view(view)
    , m_controller(controller)
{
    setObjectName("FaceOverlay");
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setMouseTracking(true);
    setGeometry(view.rect());
    view.installEventFilter(this);
    connect(&view, &orv::ImageView::GeometryChanged, this, &CFaceDetectionOverlayTool::OnChanged);
    connect(&controller, &CFaceDetectionController::Changed, this, &CFaceDetectionOverlayTool::OnChanged);
    connect(&controller, &CFaceDetectionController::Highlighted, this, qOverload<>(&QWidget::update));
    connect(&controller, &CFaceDetectionController::Leaving, this, [this] {
        EndEditing();
        m_drag.reset();
    });
}

bool CFaceDetectionOverlayTool::eventFilter(QObject* /*object*/, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        setGeometry(m_view.rect());
    return false;
}

void CFaceDetectionOverlayTool::SetEditable(bool on)
{
    if (std::exchange(m_isEditable, on) == on)
        return;
    setAttribute(Qt::WA_TransparentForMouseEvents, !on);
    EndEditing();
    m_drag.reset();
    m_hit = m_pressed = {};
    update();
}

// ---- Where things are

QRectF CFaceDetectionOverlayTool::ToView(const QRectF& place) const
{
    const QRectF picture = m_view.GetPictureRect();
    const double ratio = devicePixelRatioF();
    return {(picture.x() + place.x() * picture.width()) / ratio, (picture.y() + place.y() * picture.height()) / ratio,
        place.width() * picture.width() / ratio, place.height() * picture.height() / ratio};
}

QPointF CFaceDetectionOverlayTool::ToPart(QPointF position) const
{
    const QRectF picture = m_view.GetPictureRect();
    const QPointF inside = position * devicePixelRatioF() - picture.topLeft();
    return picture.isEmpty() ? QPointF() : QPointF(inside.x() / picture.width(), inside.y() / picture.height());
}

bool CFaceDetectionOverlayTool::IsAllowed(const QRectF& place) const
{
    constexpr double Rounding = 1e-9;
    const QSize size = m_view.GetPage().nativeSize;
    return place.left() >= -Rounding && place.top() >= -Rounding && place.right() <= 1 + Rounding
        && place.bottom() <= 1 + Rounding && place.width() * size.width() >= SmallestFace - Rounding
        && place.height() * size.height() >= SmallestFace - Rounding;
}

std::vector<CFaceOverlayItem> CFaceDetectionOverlayTool::GetItems() const
{
    std::vector<CFaceOverlayItem> items;
    for (const ShownFace& face : m_controller.GetFaces())
        if (face.IsInPicture())
            items.emplace_back(
                face, ToView(m_drag && m_drag->id == face.id ? m_drag->now : face.place), m_isEditable, rect());
    std::ranges::stable_sort(items, {}, [this](const CFaceOverlayItem& item) {
        return item.Id() == m_controller.GetHighlighted() ? 2 : item.IsSuggested() ? 1 : 0;
    });
    return items;
}

void CFaceDetectionOverlayTool::OnChanged()
{
    if (m_edit) {
        const auto items = GetItems();
        const auto edited = std::ranges::find(items, m_edited, &CFaceOverlayItem::Id);
        if (edited == items.end())
            m_edit->deleteLater(); // the face has gone
        else
            m_edit->MoveTo(0, GetFieldRect(*edited));
    }
    update();
}

void CFaceDetectionOverlayTool::paintEvent(QPaintEvent* /*event*/)
{
    if (!m_view.GetPage().HasPixels())
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const CFaceOverlayItem& item : GetItems()) {
        const bool isHighlighted = item.Id() == m_controller.GetHighlighted();
        if (m_fillsFaces)
            painter.fillRect(ToView(m_controller.FindFace(item.Id())->place), QColor(255, 0, 0, 128));
        item.Paint(painter, isHighlighted, isHighlighted ? m_hit : FaceHit());
    }
    if (m_drag && m_drag->id.value == 0 && IsAllowed(m_drag->now))
        CFaceOverlayItem({.place = m_drag->now}, ToView(m_drag->now), false).Paint(painter, true, {});
}

// ---- The mouse

void CFaceDetectionOverlayTool::ShowHit(QPointF position)
{
    const auto items = GetItems();
    FaceID id;
    FaceHit hit;
    for (auto item = items.rbegin(); item != items.rend(); ++item) {
        const FaceHit its = item->HitTest(position, item->Id() == m_controller.GetHighlighted());
        // A name counts more than the face over which it lies.
        const bool isName = its.part != FaceHit::Part::None && its.part != FaceHit::Part::Frame;
        if (its.part != FaceHit::Part::None && (hit.part == FaceHit::Part::None || isName)) {
            id = item->Id();
            hit = its;
        }
        if (isName)
            break;
    }
    if (std::exchange(m_hit, hit) != hit)
        update();
    setCursor(CFaceOverlayItem::GetPointer(hit));
    m_controller.Highlight(id);
}

void CFaceDetectionOverlayTool::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || event->buttons() != Qt::LeftButton || !m_view.GetPage().HasPixels())
        return event->ignore();
    EndEditing();
    m_view.setFocus();
    ShowHit(event->position());
    m_pressed = m_hit;
    const FaceID id = m_controller.GetHighlighted();
    if (m_hit.part == FaceHit::Part::Name)
        EditName(id);
    else if (m_hit.part == FaceHit::Part::Frame) {
        const QRectF place = m_controller.FindFace(id)->place;
        m_drag = {id, m_hit, ToPart(event->position()), place, place};
    } else if (m_hit.part == FaceHit::Part::None)
        m_drag = {.from = ToPart(event->position())};
}

void CFaceDetectionOverlayTool::mouseMoveEvent(QMouseEvent* event)
{
    if (m_drag)
        return DragTo(ToPart(event->position()));
    if (!event->buttons())
        ShowHit(event->position());
    event->ignore();
}

// A step that leads out of the picture, or makes the face too small, isn't done.
void CFaceDetectionOverlayTool::DragTo(QPointF part)
{
    if (m_drag->id.value == 0) {
        m_drag->now = QRectF(m_drag->from, part).normalized() & QRectF(0, 0, 1, 1);
        return update();
    }
    const QPointF moved = part - m_drag->from;
    const Qt::Edges edges = m_drag->hit.edges;
    const QRectF next
        = m_drag->before.adjusted(edges & Qt::LeftEdge ? moved.x() : 0, edges & Qt::TopEdge ? moved.y() : 0,
            edges & Qt::RightEdge ? moved.x() : 0, edges & Qt::BottomEdge ? moved.y() : 0);
    if (!IsAllowed(next))
        return;
    m_drag->now = next;
    update();
}

void CFaceDetectionOverlayTool::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return event->ignore();
    const FaceHit pressed = std::exchange(m_pressed, {});
    if (const auto drag = std::exchange(m_drag, {})) {
        if (drag->id.value != 0)
            m_controller.MoveFace(drag->id, drag->now);
        else if (IsAllowed(drag->now))
            m_controller.Highlight(m_controller.AddFace(drag->now));
        return update();
    }
    const FaceID id = m_controller.GetHighlighted();
    ShowHit(event->position());
    if (pressed != m_hit || id != m_controller.GetHighlighted())
        return;
    if (pressed.part == FaceHit::Part::Remove)
        m_controller.RemoveFace(id);
    else if (pressed.part == FaceHit::Part::Confirm || pressed.part == FaceHit::Part::Deny)
        m_controller.AnswerSuggestion(id, pressed.part == FaceHit::Part::Confirm);
}

void CFaceDetectionOverlayTool::mouseDoubleClickEvent(QMouseEvent* event)
{
    m_hit.part == FaceHit::Part::None ? event->ignore() : mousePressEvent(event);
}

void CFaceDetectionOverlayTool::leaveEvent(QEvent* /*event*/)
{
    m_hit = {};
    if (!m_drag)
        m_controller.Highlight({});
}

// ---- Names

void CFaceDetectionOverlayTool::EditName(FaceID id)
{
    EndEditing();
    const auto items = GetItems();
    const auto item = std::ranges::find(items, id, &CFaceOverlayItem::Id);
    if (item == items.end())
        return;
    m_edited = id;
    m_edit = new CLabelEdit(0, GetFieldRect(*item), this);
    m_edit->setObjectName("FaceName");
    m_edit->setAccessibleName(orv::Str(225002, "Name of this person"));
    m_edit->setAlignment(Qt::AlignCenter);
    m_edit->setMaxLength(LongestPersonName);
    MakeRoomForNames(*m_edit, {m_controller.FindFace(id)->name});
    OfferNames(*m_edit, m_controller.GetPersonNames());
    m_edit->SetText(m_controller.FindFace(id)->name, CLabelEdit::Select::All);
    connect(m_edit, &CLabelEdit::EditEnded, this, &CFaceDetectionOverlayTool::FinishName);
    m_edit->show();
    m_edit->setFocus();
}

void CFaceDetectionOverlayTool::EndEditing()
{
    if (m_edit)
        FinishName(EndKey::FocusLost);
}

// A suggested name as it is needs a key: a click elsewhere doesn't confirm it.
void CFaceDetectionOverlayTool::FinishName(EndKey key)
{
    CLabelEdit* const edit = std::exchange(m_edit, nullptr);
    if (!edit)
        return;
    const bool hadFocus = edit->hasFocus();
    if (key != EndKey::Escape && (key != EndKey::FocusLost || !edit->IsUnchanged()))
        m_controller.NameFace(m_edited, edit->text());
    edit->hide();
    edit->deleteLater();
    const auto& faces = m_controller.GetFaces();
    if (key == EndKey::Tab && !faces.empty()) {
        const auto next = std::ranges::find(faces, m_edited, &ShownFace::id);
        const bool isLast = next == faces.end() || next + 1 == faces.end() || !(next + 1)->IsInPicture();
        return EditName(isLast ? faces.front().id : (next + 1)->id);
    }
    if (hadFocus)
        m_view.setFocus();
}
