#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/Text/CTextLayout.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Tools/Text/CTextTool.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QClipboard>
#include <QFontInfo>
#include <QGuiApplication>
#include <QInputMethod>
#include <QKeyEvent>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// A pause so long ends a step of the history.
constexpr int AfterSpaceMs = 500, AfterLetterMs = 2000, AfterFormatMs = 800;
constexpr double StoredSizes = 1e6; // parts of the picture's height

bool IsTyping(const QKeyEvent& event)
{
    const bool isShortcut = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const QString text = event.text();
    return !isShortcut && !text.isEmpty() && (text[0] == u'\t' || text[0].category() != QChar::Other_Control);
}

} // namespace

void CTextTool::EndTypingStep()
{
    m_typingStep.stop();
    m_session.History().StopMerging();
}

void CTextTool::Select(int anchor, int caret)
{
    if (!m_pText)
        return;
    m_anchor = std::clamp(anchor, 0, Length());
    m_caret = std::clamp(caret, 0, Length());
    const TextRange selected = GetSelection();
    m_style = {m_pText->GetFormatAt(selected.length ? selected.start : std::max(selected.start - 1, 0)),
        m_pText->GetAlignment(), m_pText->GetRenderType()};
    m_isCaretOn = true;
    if (m_isEditing) {
        m_blinking.start(500);
        QGuiApplication::inputMethod()->update(Qt::ImQueryInput);
    }
    Redraw();
    Q_EMIT StyleChanged();
}

void CTextTool::RemoveSelection()
{
    const TextRange selected = GetSelection();
    m_pText->SetDefaultFormat(m_style.format);
    m_pText->DeleteText(selected.start, selected.length);
    m_anchor = m_caret = selected.start;
}

void CTextTool::InsertText(const QString& text)
{
    if (!m_isEditing || (text.isEmpty() && GetSelection().length == 0))
        return;
    RemoveSelection();
    QString taken = text.left(std::max(MaxLength - Length(), 0));
    if (taken.size() < text.size()) {
        taken.chop(!taken.isEmpty() && taken.back().isHighSurrogate() ? 1 : 0);
        m_session.GetHost().ShowScreenMessage(
            Str(219040, "A text layer holds %L1 characters at most. The rest was left out.").arg(MaxLength), 5);
    }
    taken.replace(u"\r\n"_s, u"\n"_s).replace(u'\r', u'\n').remove(InlineField::Placeholder);
    m_pText->InsertText(m_caret, taken, m_style.format);
    const int end = m_caret + int(taken.size());
    m_showsHandles = false;
    Publish();
    Select(end, end);
    m_typingStep.start(text == u" " ? AfterSpaceMs : AfterLetterMs);
}

void CTextTool::InsertMetadataFields()
{
    const QString picked = m_session.GetHost().PickMetadataFields();
    if (picked.isEmpty() || !GetView() || !m_session.History().PrepareStep())
        return;
    const QPointF middle = QRectF(GetView()->GetImageRect()).center();
    const bool isNew = !m_isEditing;
    if (isNew) {
        m_session.History().BeginGroup();
        PlaceText(middle, middle);
    }
    if (m_isEditing) {
        EndTypingStep();
        RemoveSelection();
        static const QRegularExpression edge(u"(?=<)|(?<=>)"_s);
        for (const QString& piece : picked.split(edge, Qt::SkipEmptyParts)) // a field, or what stands between two
            if (piece.startsWith(u'<')) {
                m_pText->InsertField(m_caret++, {piece, m_session.GetHost().FormatMetadataText(piece)}, m_style.format);
            } else {
                m_pText->InsertText(m_caret, piece, m_style.format);
                m_caret += int(piece.size());
            }
        m_pText->FitBoxToText();
        if (isNew)
            m_pText->SetTransform(QTransform::fromTranslate(middle.x(), middle.y()));
        Publish();
        Select(m_caret, m_caret);
    }
    if (isNew)
        m_session.History().EndGroup(CUndoRedoParamContainer(Str(219027, "Insert metadata")));
    EndTypingStep();
}

// ---- Formats

void CTextTool::ChangeFormat(const std::function<void(TextFormatProps&)>& change)
{
    change(m_style.format);
    SaveStyle();
    if (const TextRange range = !m_pText || m_isEditing ? GetSelection() : TextRange{0, Length()};
        m_pText && (range.length > 0 || Length() == 0)) {
        if (m_typingStep.interval() != AfterFormatMs)
            EndTypingStep();
        m_pText->ChangeFormat(range, change);
        Publish();
        m_typingStep.start(AfterFormatMs);
    }
    Q_EMIT StyleChanged();
}

void CTextTool::SetAlignment(TextAlignment alignment)
{
    m_style.alignment = alignment;
    SaveStyle();
    if (m_pText) {
        EndTypingStep();
        m_pText->SetAlignment(alignment);
        Publish();
        EndTypingStep();
    }
    Q_EMIT StyleChanged();
}

void CTextTool::LoadStyle()
{
    const RegKey key = EditSettingsKey(u"TextTool"_s);
    TextFormatProps& format = m_style.format = CEditableTextLayout::GetPlainFormat();
    format.fontFamily
        = key.GetString(u"FontFamilyName"_s, QFontInfo(QFont(format.fontFamily)).family()); // one that is there
    format.fontSize = float(std::clamp(
        std::round(key.GetDWORD(u"FontSize"_s, 69'000) / StoredSizes * m_session.Document()->GetCanvasSize().height()),
        4.0, 10'000.0));
    format.fontWeight = int(std::clamp(key.GetDWORD(u"FontWeight"_s, 400), 1U, 999U));
    format.fontStyle = FontStyle(key.GetDWORD(u"FontStyle"_s, 0) % 3);
    format.color = ToQColor(ColorRef(key.GetDWORD(u"Color"_s, uint32_t(ToColorRef(format.color)))));
    m_style.alignment = TextAlignment(key.GetDWORD(u"TextAlignment"_s, 0) % 4);
    m_style.type = TextRenderType(key.GetDWORD(u"TextToolLayerType"_s, 0) % 3);
}

void CTextTool::SaveStyle() const
{
    const RegKey key = EditSettingsKey(u"TextTool"_s);
    const TextFormatProps& format = m_style.format;
    const double size = format.fontSize * StoredSizes / std::max(m_session.Document()->GetCanvasSize().height(), 1);
    std::ignore = key.SetString(u"FontFamilyName"_s, format.fontFamily);
    for (const auto& [name, value] :
        {std::pair(u"FontSize"_s, int(std::min(size, 1e9))), {u"FontWeight"_s, format.fontWeight},
            {u"FontStyle"_s, int(format.fontStyle)}, {u"Color"_s, int(ToColorRef(format.color))},
            {u"TextAlignment"_s, int(m_style.alignment)}, {u"TextToolLayerType"_s, int(m_style.type)}})
        std::ignore = key.SetDWORD(name, uint32_t(value));
}

// ---- Keys

// Over a run of letters, or of other characters.
int CTextTool::WordEdge(int position, int direction) const
{
    const QString& text = m_pText->GetText();
    const int ahead = direction < 0 ? -1 : 0;
    const auto isInside = [&] { return position + ahead >= 0 && position + ahead < Length(); };
    const auto isLetter = [&] {
        const QChar character = text[position + ahead];
        return character.isLetterOrNumber() || character.isMark() || character.isSurrogate();
    };
    for (const bool kind = isInside() && isLetter(); isInside() && isLetter() == kind;)
        position += direction;
    return position;
}

std::optional<int> CTextTool::Destination(const QKeyEvent& event) const
{
    const CTextLayout& layout = m_pText->GetLayout();
    const bool isFar = event.modifiers() & Qt::ControlModifier,
               isOnPath = m_pText->GetRenderType() == TextRenderType::Path;
    const bool collapses = !(event.modifiers() & Qt::ShiftModifier) && !isFar && GetSelection().length > 0;
    switch (event.key()) {
    case Qt::Key_Left:
        return collapses ? GetSelection().start : isFar ? WordEdge(m_caret, -1) : layout.GetPreviousPosition(m_caret);
    case Qt::Key_Right:
        return collapses ? GetSelection().End() : isFar ? WordEdge(m_caret, 1) : layout.GetNextPosition(m_caret);
    case Qt::Key_Up:
        return layout.GetPositionInOtherLine(m_caret, -1);
    case Qt::Key_Down:
        return layout.GetPositionInOtherLine(m_caret, 1);
    case Qt::Key_Home:
        return isFar || isOnPath ? 0 : layout.GetLineAt(m_caret).start;
    case Qt::Key_End:
        return isFar || isOnPath ? Length() : layout.GetLineAt(m_caret).End();
    default:
        return {};
    }
}

bool CTextTool::TakesKey(const QKeyEvent& event) const
{
    constexpr Qt::Key keys[] = {Qt::Key_Backspace, Qt::Key_Delete, Qt::Key_Return, Qt::Key_Enter, Qt::Key_Escape};
    constexpr QKeySequence::StandardKey commands[]
        = {QKeySequence::Cut, QKeySequence::Copy, QKeySequence::Paste, QKeySequence::SelectAll};
    if (event.key() == Qt::Key_Escape && m_gesture == Gesture::Placing)
        return true;
    return m_isEditing
        && (IsTyping(event) || Destination(event) || std::ranges::count(keys, event.key()) > 0
            || std::ranges::any_of(
                commands, [&](QKeySequence::StandardKey command) { return event.matches(command); }));
}

bool CTextTool::OnKeyDown(const QKeyEvent& event)
{
    if (!TakesKey(event))
        return false;
    if (!m_isEditing) // Escape: the text isn't placed after all
        EndGesture();
    if (!m_isEditing || m_gesture != Gesture::None)
        return true;
    const int key = event.key();
    const TextRange selected = GetSelection();
    const bool isErasing = key == Qt::Key_Backspace || key == Qt::Key_Delete;
    if (!IsTyping(event) && !(isErasing && event.isAutoRepeat()))
        EndTypingStep();

    if (IsTyping(event))
        InsertText(event.text());
    else if (const std::optional<int> position = Destination(event))
        Select(event.modifiers() & Qt::ShiftModifier ? m_anchor : *position, *position);
    else if (event.matches(QKeySequence::SelectAll))
        Select(0, Length());
    else if (event.matches(QKeySequence::Paste)) {
        if (const QString text = QGuiApplication::clipboard()->text(); !text.isEmpty())
            InsertText(text);
    } else if (event.matches(QKeySequence::Copy) || event.matches(QKeySequence::Cut)) {
        if (selected.length > 0)
            QGuiApplication::clipboard()->setText(m_pText->GetDisplayText(selected.start, selected.End()));
        if (event.matches(QKeySequence::Cut))
            InsertText({});
    } else if (isErasing) {
        const CTextLayout& layout = m_pText->GetLayout();
        if (selected.length == 0)
            m_anchor = key == Qt::Key_Delete ? layout.GetNextPosition(m_caret) : layout.GetPreviousPosition(m_caret);
        InsertText({});
    } else if (key == Qt::Key_Escape || event.modifiers() & Qt::ControlModifier)
        EndEdit();
    else
        InsertText(u"\n"_s);
    return true;
}

bool CTextTool::OnInputMethod(const QInputMethodEvent& event)
{
    if (!m_isEditing)
        return false;
    if (event.replacementLength() > 0)
        Select(m_caret + event.replacementStart(), m_caret + event.replacementStart() + event.replacementLength());
    if (event.replacementLength() > 0 || !event.commitString().isEmpty())
        InsertText(event.commitString());
    m_composing = event.preeditString();
    Redraw();
    return true;
}

QVariant CTextTool::QueryInputMethod(Qt::InputMethodQuery query) const
{
    if (!m_isEditing)
        return {};
    switch (query) {
    case Qt::ImEnabled:
        return true;
    case Qt::ImCursorRectangle:
        return QRectF(CaretInView().p1(), CaretInView().p2()).normalized().adjusted(0, 0, 1, 0).toRect();
    case Qt::ImSurroundingText:
        return m_pText->GetText();
    case Qt::ImCursorPosition:
        return m_caret;
    case Qt::ImAnchorPosition:
        return m_anchor;
    default:
        return {};
    }
}

} // namespace orv
