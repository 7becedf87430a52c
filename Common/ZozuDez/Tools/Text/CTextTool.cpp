#include "Common/ZozuDez/Tools/Text/CTextTool.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/Text/CTextLayout.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Tools/Place/CCurveManipulator.h"
#include "Common/ZozuDez/Tools/Place/CObjectManipulator.h"
#include "Common/ZozuDez/Tools/Text/CTextToolBarControls.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QApplication>
#include <QInputMethod>
#include <QPainter>

namespace orv {

namespace {

constexpr double LeastDrag = 10; // in the view

QTransform Translation(QPointF way)
{
    return QTransform::fromTranslate(way.x(), way.y());
}

// Where the last difference ends: there the caret stands after an undo.
int EndOfChange(const QString& before, const QString& after)
{
    const qsizetype head = std::ranges::mismatch(before, after).in2 - after.begin();
    qsizetype tail = 0;
    while (tail < std::min(before.size(), after.size()) - head
        && before[before.size() - 1 - tail] == after[after.size() - 1 - tail])
        ++tail;
    return int(after.size() - tail);
}

} // namespace

CTextTool::CTextTool(CEditMgr& session)
    : m_session(session)
{
    LoadStyle();
    m_typingStep.setSingleShot(true);
    connect(&m_typingStep, &QTimer::timeout, this, &CTextTool::EndTypingStep);
    connect(&m_blinking, &QTimer::timeout, this, [this] {
        m_isCaretOn = !m_isCaretOn;
        if (const QLineF caret = CaretInView(); GetView())
            GetView()->update(QRectF(caret.p1(), caret.p2()).normalized().adjusted(-4, -4, 4, 4).toAlignedRect());
    });
}

CTextTool::~CTextTool() = default;

// ---- The layer

void CTextTool::FollowDocument()
{
    const std::optional<CEMLayer> layer = m_session.Document()->GetSelectedLayer();
    const auto text = layer ? layer->GetProperties().text : nullptr;
    const bool isSame = text && m_pText && layer->GetId() == m_layerId;
    if (!GetView() || (isSame && text->GetFormattedText() == m_pText->GetFormattedText()))
        return;
    const bool isRetyped = isSame && text->GetText() != m_pText->GetText();
    const int caret = isRetyped ? EndOfChange(m_pText->GetText(), text->GetText()) : 0;
    if (!isSame)
        SetEditing(false);
    m_layerId = text ? layer->GetId() : 0;
    m_pText = text ? text->Clone() : nullptr;
    m_gesture = Gesture::None;
    BuildManipulator();
    if (m_pText && isSame && !isRetyped)
        Select(m_anchor, m_caret);
    else if (m_pText)
        Select(caret, caret);
    Redraw();
}

void CTextTool::OnLayerClicked()
{
    const CEMMultiLayerManager& document = *m_session.Document();
    if (!m_pText || document.GetEditTarget() == EditTarget::Mask)
        return EndEdit();
    if (m_isEditing || !document.IsLayerVisible(document.IndexOfLayer(m_layerId)))
        return;
    SetEditing(true);
    Select(m_pText->GetText() == Str(8902, "Text") ? 0 : Length(), Length());
    GetView()->setFocus();
}

void CTextTool::Publish()
{
    m_pText->FitBoxToText();
    if (m_gesture != Gesture::Handles)
        BuildManipulator();
    m_session.Layers().SetTextSettings(m_session.Document()->IndexOfLayer(m_layerId), *m_pText);
    FollowDocument(); // in case it was refused
    Redraw();
}

void CTextTool::SetEditing(bool isEditing)
{
    if (std::exchange(m_isEditing, isEditing) == isEditing)
        return;
    EndTypingStep();
    m_composing.clear();
    m_showsHandles = true;
    m_blinking.stop();
    if (GetView()) {
        GetView()->setAttribute(Qt::WA_InputMethodEnabled, isEditing);
        if (!isEditing)
            QGuiApplication::inputMethod()->reset();
    }
    Redraw();
}

void CTextTool::EndEdit()
{
    if (!m_isEditing)
        return;
    QGuiApplication::inputMethod()->commit();
    SetEditing(false);
    if (const int index = m_session.Document()->IndexOfLayer(m_layerId); index >= 0 && Length() == 0)
        m_session.Layers().DeleteLayers({index});
}

void CTextTool::PlaceText(QPointF from, QPointF to)
{
    const bool isDragged = QLineF(from, to).length() * GetView()->GetViewScale() >= LeastDrag;
    const QRectF frame = QRectF(from, to).normalized();
    const auto text = std::make_shared<CTextLayerSettings>(QString());
    text->SetDefaultFormat(m_style.format);
    text->InsertText(0, Str(8902, "Text"), m_style.format);
    text->SetAlignment(m_style.alignment);
    if (const QSizeF natural = text->GetLayoutSize(); isDragged && m_style.type == TextRenderType::Scaling)
        text->ScaleFontSizes(std::max(std::min(frame.width() / natural.width(), frame.height() / natural.height()),
            4.0 / m_style.format.fontSize));

    QSizeF size = text->GetLayoutSize();
    if (m_style.type != TextRenderType::Scaling)
        size = isDragged ? frame.size().expandedTo({1, size.height()}) : QSizeF(4 * size.width(), 3 * size.height());
    text->SetRenderType(m_style.type);
    text->SetLayoutSize(size);
    if (m_style.type == TextRenderType::Path) {
        const QPointF half = isDragged ? (to - from) / 2 : QPointF(size.width() / 2, 0);
        text->SetPathPoints(CCurveManipulator::MakeSmoothCurve(QPolygonF({-half, half})));
        text->SetTransform(Translation(from + half));
    } else
        text->SetTransform(Translation(QRectF(isDragged ? frame.topLeft() : from, size).center()));

    if (!m_session.Layers().AddTextLayer(text))
        return;
    FollowDocument();
    SetEditing(true);
    Select(0, Length());
}

// ---- Handles

void CTextTool::BuildManipulator()
{
    m_pManipulator.reset();
    if (!m_pText || !GetView())
        return;
    if (m_pText->GetRenderType() == TextRenderType::Path)
        m_pManipulator = std::make_unique<CCurveManipulator>(*GetView(), m_pText->GetPathPoints());
    else {
        const bool isBox = m_pText->GetRenderType() == TextRenderType::Box;
        auto frame = std::make_unique<CObjectManipulator>(
            *GetView(), CObjectManipulator::Rules{.changesSize = isBox, .keepsProportions = !isBox});
        frame->SetSize(m_pText->GetStoredLayoutSize().expandedTo({2, 2}));
        m_pManipulator = std::move(frame);
    }
    m_pManipulator->SetTransform(m_pText->GetTransform());
}

void CTextTool::TakeGeometry()
{
    m_pText->SetTransform(m_pManipulator->GetTransform());
    if (const auto* curve = dynamic_cast<const CCurveManipulator*>(m_pManipulator.get()))
        m_pText->SetPathPoints(curve->GetBezierPoints());
    else if (m_pText->GetRenderType() == TextRenderType::Box)
        m_pText->SetLayoutSize(static_cast<const CObjectManipulator&>(*m_pManipulator).GetSize());
    Publish();
}

void CTextTool::SetLayerType(TextRenderType type)
{
    m_style.type = type;
    SaveStyle();
    if (!m_isEditing || m_pText->GetRenderType() == type)
        return;
    EndTypingStep();
    m_pText->SetRenderType(TextRenderType::Scaling);
    const QSizeF size = m_pText->GetLayoutSize();
    m_pText->SetLayoutSize(size + QSizeF(type == TextRenderType::Box ? 1 : 0, 0)); // its longest line still fits
    const QPointF half(size.width() / 2, 0), baseline(0, size.height() / 4);
    m_pText->SetPathPoints(type == TextRenderType::Path
            ? CCurveManipulator::MakeSmoothCurve(QPolygonF({baseline - half, baseline, baseline + half}))
            : QPolygonF());
    m_pText->SetRenderType(type);
    Publish();
    EndTypingStep();
}

// ---- The mouse

int CTextTool::PositionAt(QPointF point) const
{
    return m_pText->GetLayout().GetNearestPosition(m_pText->GetTransform().inverted().map(point));
}

bool CTextTool::IsOnText(QPointF point) const
{
    const CEMMultiLayerManager& document = *m_session.Document();
    return m_pText && document.IsLayerVisible(document.IndexOfLayer(m_layerId)) && m_pText->HitTestPoint(point);
}

bool CTextTool::OnLButtonDown(const ToolMouse& mouse)
{
    QGuiApplication::inputMethod()->commit();
    FollowDocument();
    EndTypingStep();
    if (m_isEditing && m_pManipulator->BeginDrag(mouse, IsOnText(mouse.image))) {
        m_gesture = Gesture::Handles;
        return true;
    }
    const bool wasEditing = m_isEditing;
    if (!IsOnText(mouse.image)) {
        EndEdit();
        const CEMMultiLayerManager& document = *m_session.Document();
        for (int index = document.GetLayerCount() - 1; index >= 0; --index)
            if (const auto text = document.GetTextLayerSettings(index);
                text && document.IsLayerVisible(index) && text->HitTestPoint(mouse.image)) {
                m_session.Layers().SelectLayers({index});
                break;
            }
        FollowDocument();
    }
    if (!IsOnText(mouse.image)) {
        const QPointF start = GetView()->Guides().SnapPoint(mouse.image);
        m_placing = {start, start};
        m_gesture = wasEditing ? Gesture::None : Gesture::Placing;
        return true;
    }
    if (const CEMMultiLayerManager& document = *m_session.Document(); document.GetEditTarget() == EditTarget::Mask)
        m_session.Layers().SelectLayers({document.IndexOfLayer(m_layerId)});
    const bool extends = m_isEditing && mouse.HasShift();
    SetEditing(true);
    if (m_sinceDoubleClick.isValid() && m_sinceDoubleClick.elapsed() <= QApplication::doubleClickInterval())
        Select(0, Length());
    else {
        Select(extends ? m_anchor : PositionAt(mouse.image), PositionAt(mouse.image));
        m_gesture = Gesture::Selecting;
    }
    m_sinceDoubleClick.invalidate();
    return true;
}

bool CTextTool::OnLButtonDblClk(const ToolMouse& mouse)
{
    if (!m_isEditing || !IsOnText(mouse.image))
        return false;
    const int position = std::min(PositionAt(mouse.image), Length() - 1);
    Select(WordEdge(position + 1, -1), WordEdge(position, 1));
    m_sinceDoubleClick.start();
    return true;
}

bool CTextTool::OnMouseMove(const ToolMouse& mouse)
{
    if (!std::exchange(m_showsHandles, true))
        Redraw();
    if (m_gesture == Gesture::Placing) {
        m_placing.setP2(GetView()->Guides().SnapPoint(mouse.image));
        Redraw();
    } else if (m_gesture == Gesture::Selecting)
        Select(m_anchor, PositionAt(mouse.image));
    else if (m_gesture == Gesture::Handles) {
        m_pManipulator->DragTo(mouse);
        TakeGeometry();
    }
    return m_gesture != Gesture::None;
}

bool CTextTool::OnLButtonUp(const ToolMouse& mouse)
{
    OnMouseMove(mouse);
    const bool places = m_gesture == Gesture::Placing;
    EndGesture();
    if (places)
        PlaceText(m_placing.p1(), m_placing.p2());
    return true;
}

void CTextTool::EndGesture()
{
    Redraw();
    if (std::exchange(m_gesture, Gesture::None) != Gesture::Handles)
        return;
    m_pText->TakeScaleIntoFonts();
    Publish();
    EndTypingStep();
    Select(m_anchor, m_caret);
}

bool CTextTool::OnRButtonDown(const ToolMouse& mouse)
{
    auto* curve = m_isEditing ? dynamic_cast<CCurveManipulator*>(m_pManipulator.get()) : nullptr;
    if (!curve || !curve->RemoveKnotAt(mouse.view))
        return false;
    EndTypingStep();
    TakeGeometry();
    EndTypingStep();
    return true;
}

std::optional<QCursor> CTextTool::GetCursor(const ToolMouse& mouse) const
{
    const bool isOnText = IsOnText(mouse.image);
    const std::optional<QCursor> handle = m_isEditing ? m_pManipulator->GetCursor(mouse, isOnText) : std::nullopt;
    return handle.value_or(isOnText ? Qt::IBeamCursor : m_isEditing ? Qt::ArrowCursor : Qt::CrossCursor);
}

// ---- What is shown

QLineF CTextTool::CaretInView() const
{
    return m_pText && GetView()
        ? (m_pText->GetTransform() * GetView()->GetViewTransform()).map(m_pText->GetLayout().GetCaret(m_caret))
        : QLineF();
}

void CTextTool::Draw(QPainter& painter)
{
    const QTransform toView = GetView()->GetViewTransform();
    if (m_gesture == Gesture::Placing && m_style.type == TextRenderType::Path)
        DrawContrastLine(painter, toView.map(m_placing));
    else if (m_gesture == Gesture::Placing)
        DrawFrame(painter, toView.map(QPolygonF(QRectF(m_placing.p1(), m_placing.p2()))));
    if (!m_isEditing)
        return;

    QColor highlight = Look::Accent();
    highlight.setAlpha(100);
    const QLineF caret = CaretInView();
    if (GetSelection().length > 0)
        painter.fillPath(
            (m_pText->GetTransform() * toView).map(m_pText->GetLayout().GetOutline(GetSelection())), highlight);
    else if (m_isCaretOn)
        DrawContrastLine(painter, caret);
    if (m_showsHandles)
        m_pManipulator->Draw(painter);
    if (m_composing.isEmpty())
        return;
    QFont font(m_style.format.fontFamily);
    font.setPixelSize(std::clamp(int(caret.length() * 0.8), 12, 200));
    font.setUnderline(true);
    const QRectF place(caret.p1(), QFontMetricsF(font).size(Qt::TextSingleLine, m_composing));
    painter.fillRect(place, Look::Field());
    painter.setFont(font);
    painter.setPen(Look::Text());
    painter.drawText(place, Qt::TextSingleLine, m_composing);
}

QWidget* CTextTool::CreateOptionBar()
{
    return new CTextToolBarControls(*this);
}

} // namespace orv
