// CEditableTextLayout: a text in which every character has a format, and keeps it when others are typed or deleted.
//
// Positions count UTF-16 units. A metadata field takes one position and shows its value there.
#pragma once

#include <QColor>
#include <QString>

#include <functional>
#include <optional>
#include <vector>

namespace orv {

enum class FontStyle { Normal, Oblique, Italic };

struct TextFormatProps {
    QString fontFamily;   // stays as it is when this machine lacks the font
    float fontSize = 100; // pixels of the picture
    int fontWeight = 400; // 1 to 999
    int fontStretch = 5;  // 1 to 9
    FontStyle fontStyle = FontStyle::Normal;
    bool underline = false, strikethrough = false;
    QColor color = Qt::black;
    bool fakeBold = false, fakeItalic = false; // for fonts that have no such faces

    bool operator==(const TextFormatProps&) const = default;
};

struct InlineField {
    static constexpr QChar Placeholder = QChar::ObjectReplacementCharacter;

    QString tag, value;
    bool operator==(const InlineField&) const = default;
};

struct TextRange {
    int start = 0, length = 0;

    [[nodiscard]] int End() const { return start + length; }
    bool operator==(const TextRange&) const = default;
};

struct TextRangeProps {
    TextRange range;
    TextFormatProps format;
    std::optional<InlineField> field; // then the run is one position long

    bool operator==(const TextRangeProps&) const = default;
};

class CEditableTextLayout {
public:
    [[nodiscard]] static TextFormatProps GetPlainFormat(); // of characters that nobody gave one

    CEditableTextLayout() = default;
    // Runs are in order, but may overlap, leave gaps and reach beyond the text.
    explicit CEditableTextLayout(const QString& text, const std::vector<TextRangeProps>& runs = {});

    [[nodiscard]] const QString& GetText() const { return m_text; }
    [[nodiscard]] int GetLength() const { return int(m_text.size()); }
    [[nodiscard]] const std::vector<TextRangeProps>& GetRuns() const { return m_runs; } // in order, without gaps
    [[nodiscard]] const TextRangeProps* GetRunAt(int position) const; // the last beyond the end; null without text

    // Without a format, the new characters look like the one before them, or like the first.
    void InsertTextAt(int position, const QString& text, const std::optional<TextFormatProps>& format = {});
    void InsertFieldAt(int position, const InlineField& field, const std::optional<TextFormatProps>& format = {});
    void RemoveTextAt(int position, int count);
    void ChangeRuns(TextRange range, const std::function<void(TextRangeProps&)>& change);

    bool operator==(const CEditableTextLayout&) const = default;

private:
    void Insert(int position, const QString& text, TextRangeProps run);
    [[nodiscard]] TextFormatProps FormatForTyping(int position) const;
    size_t SplitAt(int position);
    void Tidy();

    QString m_text;
    std::vector<TextRangeProps> m_runs;
};

} // namespace orv
