#include "Common/XBase/Private/Relation.h"

#include "Common/XBase/Private/KeySorter.h"
#include "Common/XBase/Private/Table.h"

#include <algorithm>
#include <cmath>
#include <thread>

namespace xbase::Private {

class Relation::SetNames final : public Names {
public:
    SetNames(const Relation& relation, int home)
        : m_relation(relation)
        , m_home(home)
    {
    }

    [[nodiscard]] std::optional<FieldPlace> FindField(std::string_view alias, std::string_view name) const override
    {
        for (size_t i = 0; i < m_relation.m_nodes.size(); ++i) {
            const Table* table = m_relation.m_nodes[i].table;
            if (!table || (alias.empty() && static_cast<int>(i) != m_home))
                continue;
            if (auto place = TableNames(table->Columns(), table->Alias()).FindField(alias, name)) {
                place->source = static_cast<int>(i);
                return place;
            }
        }
        return {};
    }

    [[nodiscard]] const std::string* FindCalculation(std::string_view name) const override
    {
        const auto found = m_relation.m_engine.calculations.find(name);
        return found == m_relation.m_engine.calculations.end() ? nullptr : &found->second;
    }

private:
    const Relation& m_relation;
    int m_home;
};

Relation::Relation(Table& master)
    : m_engine(master.Owner())
{
    m_nodes.emplace_back().table = &master;
}

// --- Definition

int Relation::Add(Node node, std::string_view masterExpression)
{
    int number = 0;
    const int status = Answer([&] {
        FilterPart part;
        node.key = Expression::Compile(masterExpression, SetNames(*this, node.parent), &part);
        node.keyText = part.text;
        number = static_cast<int>(m_nodes.size());
        m_nodes.push_back(std::move(node));
        m_at = -1;
        return Done;
    });
    return status == Done ? number : status;
}

int Relation::AddTable(int parent, Table& slave, std::string_view masterExpression, int tag)
{
    if (std::ranges::find(m_nodes, &slave, &Node::table) != m_nodes.end())
        return Answer(
            []() -> int { throw Failure(ArgumentMissing, "A table has one current row and can't be there twice"); });
    Node node;
    node.table = &slave;
    node.parent = parent;
    node.tag = tag;
    return Add(std::move(node), masterExpression);
}

int Relation::AddIds(int parent, IdSet& ids, std::string_view masterExpression)
{
    Node node;
    node.ids = &ids;
    node.parent = parent;
    return Add(std::move(node), masterExpression);
}

int Relation::SetType(int node, int type)
{
    return std::exchange(m_nodes[static_cast<size_t>(node)].type, type);
}
int Relation::SetMiss(int node, int miss)
{
    return std::exchange(m_nodes[static_cast<size_t>(node)].miss, miss);
}

int Relation::SetFilter(std::string_view filter)
{
    m_filter.reset();
    m_filterText = filter;
    m_at = -1;
    return Done; // compiled by Top, when all tables are there
}

int Relation::SetOrder(std::string_view key)
{
    m_order.reset();
    m_at = -1;
    if (key.empty())
        return Done;
    return Answer([&] {
        m_order = Expression::Compile(key, SetNames(*this, 0));
        return Done;
    });
}

// --- Moving

int Relation::StoreChanges()
{
    for (const Node& node : m_nodes)
        if (node.table)
            if (const int status = node.table->StoreChanges(); status != Done)
                return status;
    return Done;
}

int Relation::Top()
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&] {
        Start();
        return Show(0);
    });
}

int Relation::Bottom()
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&] {
        Start();
        while (FindResult()) { }
        return Show(std::max<int64_t>(ResultCount(), 1) - 1);
    });
}

int Relation::Skip(long rows)
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&] {
        if (m_at < 0)
            throw Failure(RelationNotReady, "A relation is asked for its next row before its first");
        if (m_at + rows < 0) {
            const int status = Show(0);
            return status == Done ? int{BeginOfFile} : status;
        }
        return Show(m_at + rows);
    });
}

int Relation::SkipMaster(long rows)
{
    if (m_at < 0 || m_at >= ResultCount())
        return Skip(rows);
    const size_t width = m_nodes.size();
    int status = Done;
    for (const long step = rows < 0 ? -1 : 1; rows != 0 && status == Done; rows -= step) {
        const uint32_t master = m_results[static_cast<size_t>(m_at) * width];
        do
            status = Skip(step);
        while (status == Done && m_results[static_cast<size_t>(m_at) * width] == master);
    }
    return status;
}

uint32_t Relation::Count()
{
    Answer([&] {
        if (m_at < 0)
            Start();
        while (FindResult()) { }
        return Done;
    });
    return ResultCount();
}

// Makes the result row the current one of every table.
int Relation::Show(int64_t row)
{
    while (row >= ResultCount() && FindResult()) { }
    if (row >= ResultCount()) {
        m_at = ResultCount();
        for (const Node& node : m_nodes)
            if (node.table)
                node.table->LoadNothing(true);
        if (m_end != EndOfFile)
            throw Failure(m_end, "A row without the row that belongs to it ends the relation");
        return EndOfFile;
    }
    m_at = row;
    const uint32_t* recNo = &m_results[static_cast<size_t>(row) * m_nodes.size()];
    for (const Node& node : m_nodes) {
        if (node.table && *recNo == 0)
            node.table->LoadNothing(false);
        else if (node.table)
            node.table->Files().Lightly([&] {
                node.table->Load(*recNo);
                return Done;
            });
        ++recNo;
    }
    return Done;
}

// --- Finding the result rows

void Relation::Start()
{
    m_results.clear();
    m_isComplete = m_hasMaster = false;
    m_end = EndOfFile;
    m_masterRow = 0;
    m_at = 0;
    if (!m_filter && !m_filterText.empty()) {
        m_filterParts = {};
        m_filter = Expression::Compile(m_filterText, SetNames(*this, 0), &m_filterParts);
        if (m_filter->ResultKind() != Kind::Logical)
            throw Failure(BadExpression, "The filter is no condition: " + m_filterText);
        m_filterNeedsSlaves = m_filter->UsesOtherRows();
    }
    for (const Node& node : m_nodes) {
        if (node.ids)
            node.ids->count(); // sorts the additions in
        else
            node.table->Files().Consistently([] { return Done; });
    }
    PlanMaster();
    if (m_order)
        CompleteAndSort();
}

// Which rows of the master have to be looked at at all.
void Relation::PlanMaster()
{
    Table& master = *m_nodes[0].table;
    m_masterTag = master.selectedTag;
    std::optional<RowSet> rows;
    for (const Node& node : m_nodes) // first: with few ids no tag is walked for the filter
        if (node.ids && !node.ids->all && node.parent == 0 && node.miss == xbase::SkipMaster)
            master.FindCandidates(node.keyText, *node.ids, rows);
    if (m_filter)
        master.FindCandidates(m_filterParts, rows);

    m_scans = !rows && m_masterTag < 0 && m_filter && !m_filterNeedsSlaves && !m_filter->ReadsMemos();
    m_scanPiece = 0;
    m_scanFilters.clear();
    m_usesList = rows || m_scans;
    m_listAt = 0;
    m_list.clear();
    if (rows)
        rows->ForEach([&](uint32_t recNo) { m_list.push_back(recNo); });
    if (m_usesList && m_masterTag >= 0)
        SortList();
}

// In the order of the master's selected tag, without the rows that it doesn't have.
void Relation::SortList()
{
    Table& master = *m_nodes[0].table;
    const Tag& tag = master.Tags()[static_cast<size_t>(m_masterTag)];
    KeySorter sorter(tag.tree->Format());
    std::array<uint8_t, LongestKey> key; // NOLINT: written by MakeKey
    master.Files().Consistently([&] {
        sorter = KeySorter(tag.tree->Format());
        for (const uint32_t recNo : m_list) {
            const Row row{master.RowAt(recNo), &master};
            if (!tag.Holds(row))
                continue;
            tag.keyExpression->MakeKey(&row, key.data());
            sorter.Add(key.data(), recNo);
        }
        return Done;
    });
    sorter.Sort();
    m_list.clear();
    sorter.ForEach([&](Key, uint32_t recNo) { m_list.push_back(recNo); });
    if (tag.descending)
        std::ranges::reverse(m_list);
}

void Relation::CompleteAndSort()
{
    const KeyFormat format = m_order->Format();
    KeySorter sorter(format);
    std::array<uint8_t, LongestKey> key; // NOLINT: written by MakeKey
    while (FindResult()) {               // leaves the rows of the new result at hand
        m_order->MakeKey(Rows().data(), key.data());
        sorter.Add(key.data(), ResultCount() - 1);
    }
    sorter.Sort();
    const size_t width = m_nodes.size();
    std::vector<uint32_t> sorted;
    sorted.reserve(m_results.size());
    sorter.ForEach([&](Key, uint32_t row) {
        const auto from = m_results.begin() + static_cast<ptrdiff_t>(row * width);
        sorted.insert(sorted.end(), from, from + static_cast<ptrdiff_t>(width));
    });
    m_results = std::move(sorted);
}

bool Relation::FindResult()
{
    while (!m_isComplete) {
        // The last slave with a further row turns; those behind it start anew.
        size_t turning = 0;
        if (m_hasMaster)
            for (size_t i = m_nodes.size() - 1; i > 0 && turning == 0; --i)
                if (m_nodes[i].type == ScanRelation && m_nodes[i].recNo != 0 && NextOfSlave(m_nodes[i]))
                    turning = i;
        if (turning == 0) {
            m_hasMaster = NextMaster();
            if (!m_hasMaster) {
                m_isComplete = true;
                break;
            }
            if (!m_filterNeedsSlaves && !PassesFilter(false)) {
                m_hasMaster = false;
                continue;
            }
        }
        if (!FillSlaves(turning + 1)) {
            if (m_end != EndOfFile)
                m_isComplete = true;
            continue;
        }
        if (m_filterNeedsSlaves && !PassesFilter(true))
            continue;
        for (const Node& node : m_nodes)
            m_results.push_back(node.recNo);
        return true;
    }
    return false;
}

// The next piece of a table whose tags don't help, searched by several threads when it is large. False at its end.
bool Relation::ScanOn()
{
    Table& master = *m_nodes[0].table;
    const uint32_t rowCount = master.Files().header.rowCount;
    if (m_masterRow >= rowCount)
        return false;
    constexpr uint32_t firstPiece = 256; // few rows are there at once, many take long strides
    constexpr uint32_t largestPiece = 1 << 18;
    constexpr uint32_t worthThreads = 8192;
    m_scanPiece = m_scanPiece == 0 ? firstPiece : std::min(4 * m_scanPiece, largestPiece);
    const uint32_t count = std::min(m_scanPiece, rowCount - m_masterRow);
    const size_t threads = count < worthThreads ? 1 : std::clamp(std::thread::hardware_concurrency(), 1U, 4U);
    while (m_scanFilters.size() < threads)
        m_scanFilters.push_back(Expression::Compile(m_filterText, SetNames(*this, 0)));
    m_list = master.RowsThatPass(m_masterRow + 1, count, {m_scanFilters.data(), threads});
    m_listAt = 0;
    m_masterRow += count;
    return true;
}

bool Relation::NextMaster()
{
    while (m_scans && m_listAt == m_list.size())
        if (!ScanOn())
            return false;
    Node& node = m_nodes[0];
    Table& master = *node.table;
    return master.Files().Lightly([&]() -> bool {
        const uint32_t rowCount = master.Files().header.rowCount;
        if (m_usesList) {
            while (m_listAt < m_list.size() && m_list[m_listAt] > rowCount)
                ++m_listAt;
            if (m_listAt == m_list.size())
                return false;
            node.recNo = m_list[m_listAt++];
            return true;
        }
        if (m_masterTag < 0) {
            if (m_masterRow >= rowCount)
                return false;
            node.recNo = ++m_masterRow;
            return true;
        }
        // The table may have changed since the last row: its key tells where to go on.
        const Tag& tag = master.Tags()[static_cast<size_t>(m_masterTag)];
        const Tree& tree = *tag.tree;
        Position position;
        if (m_masterRow == 0)
            position = tag.descending ? tree.Last() : tree.First();
        else if (m_masterPosition && m_masterVersion == master.Index().Version())
            position = tree.Next(m_masterPosition, tag.descending ? -1 : 1);
        else
            position = tree.Beside(
                {m_masterKey.data(), static_cast<size_t>(tree.Format().length)}, m_masterRow, !tag.descending);
        if (!position)
            return false;
        tree.KeyAt(position, m_masterKey.data());
        node.recNo = m_masterRow = tree.Row(position);
        m_masterPosition = position;
        m_masterVersion = master.Index().Version();
        return true;
    });
}

bool Relation::FillSlaves(size_t from)
{
    for (size_t i = from; i < m_nodes.size(); ++i) {
        Node& node = m_nodes[i];
        node.recNo = 0;
        if (FillSlave(node) || node.miss == BlankSlave)
            continue;
        if (node.miss == EndRelation)
            m_end = NoRecord;
        for (size_t k = i; k < m_nodes.size(); ++k) // nothing to turn there
            m_nodes[k].recNo = 0;
        return false;
    }
    return true;
}

// The slave's first row for the present rows of the tables before it.
bool Relation::FillSlave(Node& node)
{
    const auto& rows = Rows();
    if (!rows[static_cast<size_t>(node.parent)].bytes)
        return false;
    const Value value = node.key->Evaluate(rows.data());
    if (node.ids) {
        node.recNo = node.ids->has(static_cast<int64_t>(std::llround(value.number))) ? 1 : 0;
        return node.recNo != 0;
    }
    Table& slave = *node.table;
    if (node.tag < 0) {
        const uint32_t count = slave.RowCount();
        node.recNo = value.number >= 1 && value.number <= count ? static_cast<uint32_t>(value.number) : 0;
        return node.recNo != 0;
    }

    const Tree& tree = *slave.Tags()[static_cast<size_t>(node.tag)].tree;
    const auto length = static_cast<size_t>(tree.Format().length);
    if (node.key->ResultKind() == Kind::Text) {
        // A shorter key is the beginning of several.
        node.prefix = std::min<size_t>(value.width, length);
        const size_t given = std::min<size_t>(value.length, node.prefix);
        std::copy_n(value.text, given, node.wanted.begin());
        std::fill_n(node.wanted.begin() + static_cast<ptrdiff_t>(given), node.prefix - given, ' ');
        std::fill_n(node.wanted.begin() + static_cast<ptrdiff_t>(node.prefix), length - node.prefix, 0);
    } else {
        MakeNumberKey(value.number, node.wanted.data());
        node.prefix = length;
    }
    return slave.Files().Lightly([&] {
        int shared = 0;
        const Position position = tree.Find({node.wanted.data(), length}, 0, &shared);
        if (!position || (node.type != ApproximateRelation && static_cast<size_t>(shared) < node.prefix))
            return false;
        node.recNo = tree.Row(position);
        if (node.type == ScanRelation)
            tree.KeyAt(position, node.there.data());
        return true;
    });
}

bool Relation::NextOfSlave(Node& node)
{
    if (!node.table || node.tag < 0)
        return false;
    Table& slave = *node.table;
    const Tree& tree = *slave.Tags()[static_cast<size_t>(node.tag)].tree;
    const auto length = static_cast<size_t>(tree.Format().length);
    return slave.Files().Lightly([&] {
        const Position position = tree.Beside({node.there.data(), length}, node.recNo, true);
        if (!position)
            return false;
        std::array<uint8_t, LongestKey> key; // NOLINT: written by KeyAt
        tree.KeyAt(position, key.data());
        if (std::memcmp(key.data(), node.wanted.data(), node.prefix) != 0)
            return false;
        node.there = key;
        node.recNo = tree.Row(position);
        return true;
    });
}

// The present row of every node. A table's row stays valid until another of its rows is asked for.
const std::vector<Row>& Relation::Rows()
{
    m_rows.clear();
    for (const Node& node : m_nodes) {
        const char* bytes = nullptr;
        if (node.table && node.recNo != 0)
            bytes = node.table->Files().Lightly([&] { return node.table->RowAt(node.recNo); });
        m_rows.push_back({bytes, node.table});
    }
    return m_rows;
}

bool Relation::PassesFilter(bool withSlaves)
{
    if (!m_filter)
        return true;
    if (withSlaves)
        return m_filter->IsTrue(Rows().data());
    Table& master = *m_nodes[0].table;
    return master.Files().Lightly([&] {
        const Row row{master.RowAt(m_nodes[0].recNo), &master};
        return m_filter->IsTrue(&row);
    });
}

} // namespace xbase::Private
