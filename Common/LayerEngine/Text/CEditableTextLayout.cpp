#include "Common/LayerEngine/Text/CEditableTextLayout.h"

namespace orv {

TextFormatProps CEditableTextLayout::GetPlainFormat()
{
    return {.fontFamily = QStringLiteral("Arial"), .fontSize = 132};
}

CEditableTextLayout::CEditableTextLayout(const QString& text, const std::vector<TextRangeProps>& runs)
    : m_text(text)
{
    int done = 0;
    const auto add = [&](int64_t end, TextRangeProps run) {
        run.range = {done, int(std::clamp<int64_t>(end, done, GetLength())) - done};
        done = run.range.End();
        m_runs.push_back(std::move(run));
    };
    for (const TextRangeProps& run : runs) {
        add(run.range.start, {.format = GetPlainFormat()});
        if (run.field)
            add(int64_t(run.range.start) + std::min(run.range.length, 1), run);
        add(int64_t(run.range.start) + run.range.length, {.format = run.format});
    }
    add(GetLength(), {.format = GetPlainFormat()});
    Tidy();
}

// Counts the starts anew, drops empty runs and joins equal neighbours.
void CEditableTextLayout::Tidy()
{
    std::vector<TextRangeProps> runs;
    for (TextRangeProps& run : m_runs) {
        if (run.range.length <= 0)
            continue;
        if (!runs.empty() && !run.field && !runs.back().field && runs.back().format == run.format) {
            runs.back().range.length += run.range.length;
            continue;
        }
        run.range.start = runs.empty() ? 0 : runs.back().range.End();
        runs.push_back(std::move(run));
    }
    m_runs = std::move(runs);
}

// The index of the run that begins there afterwards.
size_t CEditableTextLayout::SplitAt(int position)
{
    auto run = std::ranges::find_if(m_runs, [&](const TextRangeProps& each) { return each.range.End() > position; });
    if (run != m_runs.end() && run->range.start < position) {
        TextRangeProps rest = *run;
        rest.range = {position, run->range.End() - position};
        run->range.length -= rest.range.length;
        run = m_runs.insert(run + 1, rest);
    }
    return size_t(run - m_runs.begin());
}

const TextRangeProps* CEditableTextLayout::GetRunAt(int position) const
{
    const auto run
        = std::ranges::upper_bound(m_runs, position, {}, [](const TextRangeProps& each) { return each.range.End(); });
    return m_runs.empty() ? nullptr : run == m_runs.end() ? &m_runs.back() : &*run;
}

TextFormatProps CEditableTextLayout::FormatForTyping(int position) const
{
    return m_runs.empty() ? GetPlainFormat() : GetRunAt(std::max(position, 1) - 1)->format;
}

void CEditableTextLayout::Insert(int position, const QString& text, TextRangeProps run)
{
    position = std::clamp(position, 0, GetLength());
    run.range = {position, int(text.size())};
    const size_t index = SplitAt(position);
    m_runs.insert(m_runs.begin() + ptrdiff_t(index), std::move(run));
    m_text.insert(position, text);
    Tidy();
}

void CEditableTextLayout::InsertTextAt(int position, const QString& text, const std::optional<TextFormatProps>& format)
{
    Insert(position, text, {.format = format.value_or(FormatForTyping(position))});
}

void CEditableTextLayout::InsertFieldAt(
    int position, const InlineField& field, const std::optional<TextFormatProps>& format)
{
    Insert(position, InlineField::Placeholder, {.format = format.value_or(FormatForTyping(position)), .field = field});
}

void CEditableTextLayout::RemoveTextAt(int position, int count)
{
    position = std::clamp(position, 0, GetLength());
    count = std::clamp(count, 0, GetLength() - position);
    ChangeRuns({position, count}, [](TextRangeProps& run) { run.range.length = 0; });
    m_text.remove(position, count);
}

void CEditableTextLayout::ChangeRuns(TextRange range, const std::function<void(TextRangeProps&)>& change)
{
    const int start = std::clamp(range.start, 0, GetLength());
    const size_t first = SplitAt(start), end = SplitAt(start + std::clamp(range.length, 0, GetLength() - start));
    for (size_t i = first; i < end; ++i)
        change(m_runs[i]);
    Tidy();
}

} // namespace orv
