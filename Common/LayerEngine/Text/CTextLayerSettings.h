// CTextLayerSettings: what makes a layer a text: the formatted text, its place, and the steps of typing it.
//
// A document holds it as a constant, which any thread may draw. The text tool changes an object of its own and hands
// the document a Clone after each change.
#pragma once

#include "Common/LayerEngine/Text/CStringWithFormating.h"
#include "Common/PImage/CDIBPtr.h"

#include <deque>
#include <memory>

namespace orv {

class CTextLayout;

class CTextLayerSettings {
public:
    CTextLayerSettings(); // with the words that a new text layer shows
    // At a point, in the top left corner of the picture. Size 0: the usual one.
    explicit CTextLayerSettings(const QString& text, float fontSize = 0);
    explicit CTextLayerSettings(const CStringWithFormating& text);

    [[nodiscard]] std::shared_ptr<CTextLayerSettings> Clone() const; // without the steps
    [[nodiscard]] bool IsEqual(const CTextLayerSettings& other) const;

    // Text
    [[nodiscard]] const CStringWithFormating& GetFormattedText() const { return m_text; }
    [[nodiscard]] const QString& GetText() const { return m_text.text.GetText(); }
    [[nodiscard]] QString GetDisplayText(int first = 0, int end = INT32_MAX) const; // with the values of fields
    [[nodiscard]] QString GetSingleLineText() const;
    void InsertText(int position, const QString& text, const std::optional<TextFormatProps>& format = {});
    void InsertField(int position, const InlineField& field, const std::optional<TextFormatProps>& format = {});
    void DeleteText(int start, int count);
    // Gives each metadata field the value that the function answers for its tag.
    void RefreshInlineFields(const std::function<QString(const QString& tag)>& valueOf);

    // Formats. An empty range changes the default format while there is no text, and nothing otherwise.
    [[nodiscard]] TextFormatProps GetFormatAt(int position) const;
    [[nodiscard]] const TextFormatProps& GetDefaultFormat() const { return m_text.defaultFormat; }
    void SetDefaultFormat(const TextFormatProps& format);
    void ChangeFormat(TextRange range, const std::function<void(TextFormatProps&)>& change);
    void SetFont(const QString& family, TextRange range, int weight = 400, int stretch = 5, FontStyle style = {});
    void SetFontSize(float size, TextRange range);
    void SetUnderline(bool underline, TextRange range);
    void SetColor(const QColor& color, TextRange range);
    void SetFakeBold(bool bold, TextRange range);
    void SetFakeItalic(bool italic, TextRange range);
    [[nodiscard]] TextAlignment GetAlignment() const { return m_text.alignment; }
    void SetAlignment(TextAlignment alignment);

    // Place
    [[nodiscard]] const CTextLayout& GetLayout() const; // until the next change
    [[nodiscard]] TextRenderType GetRenderType() const { return m_text.renderType; }
    void SetRenderType(TextRenderType type);
    [[nodiscard]] QSizeF GetLayoutSize() const; // as measured
    [[nodiscard]] QSizeF GetStoredLayoutSize() const { return m_text.layoutSize; }
    void SetLayoutSize(QSizeF size);
    // For a text at a point, after it changed: the box follows it, and its top and its aligned edge stay in place.
    void FitBoxToText();
    [[nodiscard]] const QTransform& GetTransform() const { return m_text.transform; }
    void SetTransform(const QTransform& transform) { m_text.transform = transform; }
    [[nodiscard]] const QPolygonF& GetPathPoints() const { return m_text.pathPoints; }
    void SetPathPoints(const QPolygonF& points);
    void ScaleFontSizes(double factor);
    void TakeScaleIntoFonts(); // a text at a point that was made larger by its transform has a larger font instead
    void Resize(QSize oldImage, QSize newImage); // with the picture, whatever the render type

    // The place for the caret, when that point of the picture is on the text.
    [[nodiscard]] std::optional<int> HitTestPoint(QPointF point) const;
    [[nodiscard]] QRectF GetBounds() const; // of what is drawn, in the picture

    // A region of the picture as it is drawn at that scale, in 32 bits.
    [[nodiscard]] CDIBPtr RenderLayerText(double scale, const QRect& region) const;

    // The steps of typing. The caret goes in and comes out.
    [[nodiscard]] CStringWithFormating MakeSnapshot(int caret) const;
    void ApplySnapshot(const CStringWithFormating& snapshot);
    void PushUndoState(int caret);
    bool Undo(int& caret);
    bool Redo(int& caret);
    void ClearHistory();
    [[nodiscard]] const CStringWithFormating& GetLastSnapshot() const { return m_lastSnapshot; }
    // Frozen while the move tool has the text in hand.
    void SetHistoryFrozen(bool frozen);
    [[nodiscard]] bool IsHistoryFrozen() const { return m_isHistoryFrozen; }

    // The layer has a name of its own; until then it is called by its text.
    [[nodiscard]] bool IsRenamed() const { return m_isRenamed; }
    void SetRenamed(bool renamed) { m_isRenamed = renamed; }

    CXMLNode* Save(CXMLNode* parent) const;
    [[nodiscard]] bool Load(const CXMLNode* element); // its own; nothing changes when it fails

private:
    struct LazyLayout;

    CStringWithFormating& Changing();

    CStringWithFormating m_text;
    std::shared_ptr<LazyLayout> m_pLayout;
    bool m_isRenamed = false;

    std::deque<CStringWithFormating> m_undo, m_redo;
    CStringWithFormating m_lastSnapshot;
    bool m_isHistoryFrozen = false;
};

} // namespace orv
