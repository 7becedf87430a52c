// Relation: the result rows of a set of tables, one after the other. Relate4 shows it to the outside.
//
// A result row is one record number for each node, 0 for a blank one. They are worked out as they are asked for and
// kept, 4 bytes a node, so that the way back costs nothing. Callers may move in the tables and change them meanwhile.
#pragma once

#include "Common/XBase/IdSet.h"
#include "Common/XBase/Private/Engine.h"
#include "Common/XBase/Private/Expression.h"
#include "Common/XBase/Private/Tree.h"
#include "Common/XBase/Relate4.h"

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace xbase::Private {

class Table;

class Relation {
public:
    explicit Relation(Table& master);

    // Answer the number of the new node, or a negative status.
    int AddTable(int parent, Table& slave, std::string_view masterExpression, int tag);
    int AddIds(int parent, IdSet& ids, std::string_view masterExpression);
    int SetType(int node, int type);
    int SetMiss(int node, int miss);
    int SetFilter(std::string_view filter);
    int SetOrder(std::string_view key);

    int Top();
    int Bottom();
    int Skip(long rows);
    int SkipMaster(long rows);
    uint32_t Count();

private:
    struct Node {
        Table* table = nullptr; // null: a set of ids
        IdSet* ids = nullptr;
        int parent = 0;
        int tag = -1; // -1: the expression gives the record number
        std::unique_ptr<Expression> key;
        std::string keyText; // as tags write it
        int type = ExactRelation;
        int miss = BlankSlave;

        // The present row
        uint32_t recNo = 0;
        std::array<uint8_t, LongestKey> wanted{}, there{};
        size_t prefix = 0; // so many bytes of `wanted` count
    };
    // Names of the tables of the set; one without an alias belongs to the node `home`.
    class SetNames;

    Engine& m_engine;
    std::vector<Node> m_nodes; // the master first
    std::string m_filterText;
    std::unique_ptr<Expression> m_filter;
    FilterPart m_filterParts;
    bool m_filterNeedsSlaves = false;
    std::unique_ptr<Expression> m_order;

    std::vector<Row> m_rows;         // of Rows, kept for its memory
    std::vector<uint32_t> m_results; // a record number for each node and row
    int64_t m_at = -1;               // the present row among them; -1: not started
    bool m_isComplete = false;
    int m_end = EndOfFile; // how the results end

    // Where the search for the next result row goes on
    bool m_hasMaster = false;
    bool m_usesList = false; // else every row of the master is looked at
    std::vector<uint32_t> m_list;
    size_t m_listAt = 0;
    bool m_scans = false; // the list holds what was found up to m_masterRow
    uint32_t m_scanPiece = 0;
    std::vector<std::unique_ptr<Expression>> m_scanFilters; // one for each thread
    int m_masterTag = -1;
    uint32_t m_masterRow = 0;
    Position m_masterPosition; // true while the index has this version
    uint64_t m_masterVersion = 0;
    std::array<uint8_t, LongestKey> m_masterKey{};

    template<typename Body>
    int Answer(Body&& body);
    int Add(Node node, std::string_view masterExpression);
    [[nodiscard]] uint32_t ResultCount() const { return static_cast<uint32_t>(m_results.size() / m_nodes.size()); }
    int StoreChanges();
    void Start();
    void PlanMaster();
    void SortList();
    void CompleteAndSort();
    bool FindResult(); // false: there is no further one
    bool NextMaster();
    bool ScanOn();
    bool FillSlaves(size_t from);
    bool FillSlave(Node& node);
    bool NextOfSlave(Node& node);
    bool PassesFilter(bool withSlaves);
    [[nodiscard]] const std::vector<Row>& Rows();
    int Show(int64_t row);
};

template<typename Body>
int Relation::Answer(Body&& body)
{
    try {
        return body();
    } catch (const Failure& failure) {
        return m_engine.Report(failure, "a relation");
    }
}

} // namespace xbase::Private
