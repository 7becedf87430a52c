// CTextTool: writes on the picture. A click or a drag places a new text layer, a click on a text edits it.
//
// It changes a copy of the layer's text and hands that to the session after each change. Changes that follow each other
// closely are one step of the document's history, so there is only one undo, also while typing.
// CTextToolEditing.cpp has caret, keys and formats.
#pragma once

#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Tools/Place/IViewManipulator.h"

#include <QElapsedTimer>
#include <QTimer>

namespace orv {

// What the bar shows, and what the next letter and the next layer get.
struct TextStyle {
    TextFormatProps format;
    TextAlignment alignment = TextAlignment::Leading;
    TextRenderType type = TextRenderType::Scaling;
};

class CTextTool final : public CEditViewTool {
    Q_OBJECT

public:
    static constexpr int MaxLength = CEditLayers::LongestText;

    explicit CTextTool(CEditMgr& session);
    ~CTextTool() override;

    void EndEdit(); // a layer that was left empty goes
    [[nodiscard]] TextRange GetSelection() const { return {std::min(m_anchor, m_caret), std::abs(m_caret - m_anchor)}; }
    void Select(int anchor, int caret);
    void InsertText(const QString& text); // in the place of the selection
    void InsertMetadataFields();          // that the person chooses

    // Of what is selected; of the whole text while it isn't edited.
    [[nodiscard]] const TextStyle& GetStyle() const { return m_style; }
    void ChangeFormat(const std::function<void(TextFormatProps&)>& change);
    void SetAlignment(TextAlignment alignment);
    void SetLayerType(TextRenderType type);

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnLButtonDblClk(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnRButtonDown(const ToolMouse& mouse) override;
    void OnKillFocus() override { EndGesture(); }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    [[nodiscard]] bool TakesKey(const QKeyEvent& event) const override;
    bool OnKeyDown(const QKeyEvent& event) override;
    bool OnInputMethod(const QInputMethodEvent& event) override;
    [[nodiscard]] QVariant QueryInputMethod(Qt::InputMethodQuery query) const override;
    void Draw(QPainter& painter) override;
    [[nodiscard]] QWidget* CreateOptionBar() override;
    void OnImageChanged() override { FollowDocument(); }
    void OnLayerChanged() override { FollowDocument(); }
    void OnLayerClicked() override;

Q_SIGNALS:
    void StyleChanged();

private:
    enum class Gesture { None, Placing, Selecting, Handles };

    void OnAttached() override { FollowDocument(); }
    void OnDetaching() override { EndEdit(); }
    void FollowDocument();
    void Publish();
    void SetEditing(bool isEditing);
    void BuildManipulator();
    void TakeGeometry();
    void EndGesture();
    void PlaceText(QPointF from, QPointF to);
    [[nodiscard]] bool IsOnText(QPointF point) const;
    [[nodiscard]] int PositionAt(QPointF point) const;
    [[nodiscard]] QLineF CaretInView() const;

    [[nodiscard]] int Length() const { return int(m_pText->GetText().size()); }
    [[nodiscard]] std::optional<int> Destination(const QKeyEvent& event) const; // of a key that moves the caret
    [[nodiscard]] int WordEdge(int position, int direction) const;
    void EndTypingStep();
    void RemoveSelection();
    void LoadStyle();
    void SaveStyle() const;

    CEditMgr& m_session;
    uint64_t m_layerId = 0;
    std::shared_ptr<CTextLayerSettings> m_pText; // null unless the selected layer is a text
    std::unique_ptr<IViewManipulator> m_pManipulator;
    TextStyle m_style;

    bool m_isEditing = false, m_isCaretOn = true, m_showsHandles = true;
    int m_anchor = 0, m_caret = 0;
    QString m_composing; // by an input method: in neither document nor history
    Gesture m_gesture = Gesture::None;
    QLineF m_placing;
    QElapsedTimer m_sinceDoubleClick;
    QTimer m_blinking, m_typingStep;
};

} // namespace orv
