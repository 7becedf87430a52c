// What the tags know about a filter: the rows that may pass it.
//
// A filter is split at its .AND.; each part that compares what a tag is made of gives the rows of a piece of that
// tag. The rest, and the whole filter on the rows that are left, is up to whoever reads them.
#include "Common/XBase/Private/Table.h"

#include <algorithm>
#include <exception>
#include <thread>

namespace xbase::Private {

namespace {

// The parts that all have to be true, also those in parentheses.
void AddParts(const FilterPart& filter, std::vector<const FilterPart*>& parts)
{
    if (filter.what != FilterPart::And) {
        parts.push_back(&filter);
        return;
    }
    for (const FilterPart& part : filter.parts)
        AddParts(part, parts);
}

// The keys that compare so with a constant. What lies behind a short text counts as equal.
KeyRange RangeOf(const FilterPart& part, KeyFormat format)
{
    KeyRange range; // NOLINT: filled below
    const auto length = static_cast<size_t>(format.length);
    std::fill_n(range.low.begin(), length, 0);
    std::fill_n(range.high.begin(), length, 0xFF);
    const bool hasLow = part.operation != '<' && part.operation != 'l';
    const bool hasHigh = part.operation != '>' && part.operation != 'g';
    std::array<uint8_t, LongestKey> constant; // NOLINT: filled below
    size_t given = length;
    if (part.kind == Kind::Text) {
        given = std::min(part.constant.size(), length);
        std::copy_n(part.constant.data(), given, constant.begin());
    } else {
        MakeNumberKey(part.number, constant.data());
    }
    if (part.kind == Kind::Text && given == 0) { // only blank values equal an empty text
        given = length;
        std::fill_n(constant.begin(), length, ' ');
    }
    if (hasLow)
        std::copy_n(constant.begin(), given, range.low.begin());
    if (hasHigh)
        std::copy_n(constant.begin(), given, range.high.begin());
    // Without what is equal. A text that fills the key may go on behind it, so it stays.
    const bool isNumber = part.kind != Kind::Text;
    if (part.operation == '>' && isNumber)
        Store(range.low.data(), Swapped(Swapped(Load<uint64_t>(range.low.data())) + 1));
    else if (part.operation == '>')
        std::fill_n(range.low.begin() + given, length - given, 0xFF);
    else if (part.operation == '<' && isNumber)
        Store(range.high.data(), Swapped(Swapped(Load<uint64_t>(range.high.data())) - 1));
    else if (part.operation == '<')
        std::fill_n(range.high.begin() + given, length - given, 0);
    return range;
}

// False when there are more than `most`.
bool Collect(const Tree& tree, const KeyRange& range, size_t most, RowSet& rows)
{
    const auto length = static_cast<size_t>(tree.Format().length);
    const Position from = tree.Find({range.low.data(), length}, 0);
    const Position end = tree.Find({range.high.data(), length}, UINT32_MAX);
    if (from == end)
        return true;
    size_t left = most;
    return tree.ForEachRow(from, end, [&](uint32_t recNo) {
        rows.Add(recNo);
        return left-- > 0;
    });
}

// The rows whose number is among these, which ascend: both are walked side by side.
void CollectMany(const Tree& tree, const std::vector<int64_t>& numbers, RowSet& rows)
{
    std::array<uint8_t, 8> wanted; // NOLINT: written by MakeNumberKey
    auto next = numbers.begin();
    const auto take = [&] { MakeNumberKey(static_cast<double>(*next), wanted.data()); };
    take();
    tree.ForEachEntry(tree.Find(wanted, 0), [&](Key key, uint32_t recNo) {
        int order = std::memcmp(key.data(), wanted.data(), wanted.size());
        while (order > 0 && ++next != numbers.end()) {
            take();
            order = std::memcmp(key.data(), wanted.data(), wanted.size());
        }
        if (order == 0)
            rows.Add(recNo);
        return next != numbers.end();
    });
}

} // namespace

// The tag whose keys are these, and which has every row that the filter lets pass.
Tag* Table::TagFor(std::string_view keyText, const FilterPart& filter)
{
    const auto isAsked = [&](const std::string& condition) {
        return condition == filter.text
            || (filter.what == FilterPart::And
                && std::ranges::find(filter.parts, condition, &FilterPart::text) != filter.parts.end());
    };
    const auto found = std::ranges::find_if(m_tags, [&](const Tag& tag) {
        return tag.keyText.text == keyText && (tag.filter.empty() || isAsked(tag.filterText.text));
    });
    return found == m_tags.end() ? nullptr : &*found;
}

// The pieces of tags in which rows must lie that pass all these parts: two limits of one value are one piece.
std::vector<Table::TagPiece> Table::PiecesFor(const std::vector<const FilterPart*>& parts, const FilterPart& filter)
{
    std::vector<TagPiece> pieces;
    for (const FilterPart* part : parts) {
        const Tag* tag = part->what == FilterPart::Compare ? TagFor(part->subject, filter) : nullptr;
        if (!tag || (tag->keyExpression->ResultKind() == Kind::Text) != (part->kind == Kind::Text)
            || tag->keyExpression->ResultKind() == Kind::Logical)
            continue;
        const KeyRange range = RangeOf(*part, tag->tree->Format());
        const auto known = std::ranges::find(pieces, tag, &TagPiece::tag);
        if (known == pieces.end()) {
            pieces.push_back({tag, range, part->operation == '='});
            continue;
        }
        const auto length = static_cast<size_t>(tag->tree->Format().length);
        if (std::memcmp(range.low.data(), known->range.low.data(), length) > 0)
            known->range.low = range.low;
        if (std::memcmp(range.high.data(), known->range.high.data(), length) < 0)
            known->range.high = range.high;
        known->isOneValue |= part->operation == '=';
    }
    std::ranges::stable_partition(pieces, &TagPiece::isOneValue); // the fewest rows first
    return pieces;
}

// False when no tag helps, or when there are more than `most`. Then `rows` is of no use.
bool Table::RowsOfPart(const FilterPart& part, const FilterPart& filter, size_t most, RowSet& rows)
{
    if (part.what == FilterPart::Or)
        return std::ranges::all_of(
            part.parts, [&](const FilterPart& one) { return RowsOfPart(one, filter, most, rows); });
    std::vector<const FilterPart*> parts;
    AddParts(part, parts);
    return std::ranges::any_of(PiecesFor(parts, filter), [&](const TagPiece& piece) {
        RowSet found(m_storage->header.rowCount);
        if (!Collect(*piece.tag->tree, piece.range, most, found))
            return false;
        rows.Unite(found);
        return true;
    });
}

// Rows whose names contain a text. The tag has their beginnings only: where the key may be cut, the row has to tell.
bool Table::RowsContaining(const FilterPart& part, const FilterPart& filter, RowSet& rows)
{
    if (part.what == FilterPart::Or)
        return std::ranges::all_of(
            part.parts, [&](const FilterPart& one) { return RowsContaining(one, filter, rows); });
    if (part.what != FilterPart::Contains || part.constant.empty())
        return false;
    const std::string start = "LEFT(" + part.subject + ',';
    const auto isAsked = [&](const Tag& tag) {
        return TagFor(tag.keyText.text, filter) == &tag
            && (tag.keyText.text == part.subject || tag.keyText.text.starts_with(start));
    };
    const auto tag = std::ranges::find_if(m_tags, isAsked);
    if (tag == m_tags.end())
        return false;
    const std::string_view wanted(
        part.constant.data(), part.constant.find_last_not_of(' ') + 1); // keys end like that, too
    // A name that is cut between two words leaves a key with blanks at its end, like that of a shorter one.
    constexpr int widestGap = 8;
    const int perhapsCut = tag->tree->Format().length - widestGap;
    // Neighbours begin alike: only what differs from the key before is searched.
    const size_t reach = std::max<size_t>(wanted.size(), 1) - 1;
    size_t found = std::string_view::npos;
    tag->tree->ForEachText([&](const uint8_t* key, int length, uint32_t recNo, int sharedBytes) {
        const auto shared = static_cast<size_t>(sharedBytes);
        if (found == std::string_view::npos && sharedBytes == length && length > 0 && length < perhapsCut)
            return;
        if (found == std::string_view::npos || found + wanted.size() > shared)
            found = FindText({reinterpret_cast<const char*>(key), static_cast<size_t>(length)}, wanted,
                shared - std::min(shared, reach));
        if (length >= perhapsCut || found != std::string_view::npos)
            rows.Add(recNo);
    });
    return true;
}

void Table::FindCandidates(const FilterPart& filter, std::optional<RowSet>& rows)
{
    std::vector<const FilterPart*> parts;
    AddParts(filter, parts);

    m_storage->Consistently([&] {
        std::optional<RowSet> found = rows;
        const size_t rowCount = m_storage->header.rowCount;
        // Reading a row costs as much as some fifty entries of a tag; a quarter of the rows are read as fast as all.
        constexpr size_t entriesOfRow = 50;
        const auto most = [&] { return found ? found->Count() * entriesOfRow : rowCount / 4 + 16; };
        const auto restrict = [&](auto&& collect) {
            RowSet some(m_storage->header.rowCount);
            if (!collect(some))
                return;
            if (found)
                found->Intersect(some);
            else
                found = std::move(some);
        };
        for (const TagPiece& piece : PiecesFor(parts, filter))
            restrict([&](RowSet& some) { return Collect(*piece.tag->tree, piece.range, most(), some); });
        for (const FilterPart* part : parts)
            if (part->what == FilterPart::Or)
                restrict([&](RowSet& some) { return RowsOfPart(*part, filter, most(), some); });
        for (const FilterPart* part : parts)
            if (!found || found->Count() * entriesOfRow > rowCount)
                restrict([&](RowSet& some) { return RowsContaining(*part, filter, some); });
        rows = std::move(found);
        return Done;
    });
}

// Rows whose key is among `keys`, when a tag has these keys and they are few.
void Table::FindCandidates(std::string_view keyText, IdSet& keys, std::optional<RowSet>& rows)
{
    m_storage->Consistently([&] {
        const uint32_t rowCount = m_storage->header.rowCount;
        const Tag* tag = TagFor(keyText, {});
        if (!tag || tag->tree->Format().length != 8 || keys.count() > rowCount / 4)
            return Done;
        constexpr size_t fewRows = 500; // are read sooner than another tag
        if (rows && rows->Count() < fewRows)
            return Done;
        RowSet some(rowCount);
        constexpr size_t entriesOfSeek = 100; // so many entries are passed while one key is sought
        if (keys.ids.size() > rowCount / entriesOfSeek) {
            CollectMany(*tag->tree, keys.ids, some);
        } else {
            KeyRange range; // NOLINT: filled below
            for (const int64_t key : keys.ids) {
                MakeNumberKey(static_cast<double>(key), range.low.data());
                range.high = range.low;
                Collect(*tag->tree, range, SIZE_MAX, some);
            }
        }
        if (rows)
            some.Intersect(*rows);
        rows = std::move(some);
        return Done;
    });
}

std::vector<uint32_t> Table::RowsThatPass(
    uint32_t first, uint32_t count, std::span<const std::unique_ptr<Expression>> filters)
{
    const size_t length = m_storage->header.rowLength;
    std::vector<std::vector<uint32_t>> found(filters.size());
    std::vector<std::exception_ptr> failures(filters.size());
    std::vector<Stripe> stripes = {{0, 1}}; // the mark of deleted rows
    for (const FieldPlace& field : filters.front()->Fields())
        stripes.push_back({static_cast<uint32_t>(field.offset), static_cast<uint32_t>(field.length)});
    const auto search = [&](size_t thread, uint32_t from, uint32_t end) {
        try {
            constexpr size_t bytesAtATime = 65'536;
            const auto rowsAtATime = static_cast<uint32_t>(std::max<size_t>(bytesAtATime / length, 1));
            std::vector<char> bytes(rowsAtATime * length);
            for (; from < end; from += std::min(rowsAtATime, end - from)) {
                const uint32_t rows = std::min(rowsAtATime, end - from);
                m_storage->ReadRows(RowOffset(from), bytes.data(), rows, stripes);
                for (uint32_t i = 0; i < rows; ++i) {
                    const Row row{bytes.data() + i * length, this};
                    if (filters[thread]->IsTrue(&row))
                        found[thread].push_back(from + i);
                }
            }
        } catch (...) {
            failures[thread] = std::current_exception();
        }
    };
    return m_storage->Consistently([&] {
        if (filters.size() > 1)
            m_storage->PrepareThreads();
        std::ranges::fill(failures, nullptr);
        std::ranges::for_each(found, [](auto& rows) { rows.clear(); });
        const auto startOf
            = [&](size_t thread) { return first + static_cast<uint32_t>(uint64_t{count} * thread / filters.size()); };
        {
            std::vector<std::jthread> helpers;
            for (size_t thread = 1; thread < filters.size(); ++thread)
                helpers.emplace_back(search, thread, startOf(thread), startOf(thread + 1));
            search(0, startOf(0), startOf(1));
        }
        std::vector<uint32_t> all;
        for (size_t thread = 0; thread < filters.size(); ++thread) {
            if (failures[thread])
                std::rethrow_exception(failures[thread]);
            all.insert(all.end(), found[thread].begin(), found[thread].end());
        }
        return all;
    });
}

namespace {

class NamesWithCalculations final : public Names {
public:
    NamesWithCalculations(const Names& fields, const Engine& engine)
        : m_fields(fields)
        , m_engine(engine)
    {
    }
    [[nodiscard]] std::optional<FieldPlace> FindField(std::string_view alias, std::string_view name) const override
    {
        return m_fields.FindField(alias, name);
    }
    [[nodiscard]] const std::string* FindCalculation(std::string_view name) const override
    {
        const auto found = m_engine.calculations.find(name);
        return found == m_engine.calculations.end() ? nullptr : &found->second;
    }

private:
    const Names& m_fields;
    const Engine& m_engine;
};

} // namespace

int Table::CheckExpression(std::string_view text)
{
    return Answer([&] {
        Expression::Compile(text, NamesWithCalculations(TableNames(m_columns, m_alias), *m_engine));
        return Done;
    });
}

int Table::Candidates(std::string_view filter, IdSet& recNos)
{
    return Answer([&] {
        std::optional<RowSet> rows;
        FilterPart parts;
        Expression::Compile(filter, NamesWithCalculations(TableNames(m_columns, m_alias), *m_engine), &parts);
        FindCandidates(parts, rows);
        recNos.clear();
        recNos.all = !rows;
        if (rows)
            rows->ForEach([&](uint32_t recNo) { recNos.ids.push_back(recNo); });
        return Done;
    });
}

} // namespace xbase::Private
