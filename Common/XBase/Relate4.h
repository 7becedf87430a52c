// Relate4: rows of a master table together with the rows of others that belong to them.
//
// A node is a table with a tag and an expression over its master that gives the key. Moving loads the current
// record of every table of the set. Between two moves callers may use the same tables freely: the relation keeps
// its own positions.
//
//     xbase::Relate4 relation(assets);
//     relation.createSlave(folders, "FOLDER_ID", folders.tag("ID_TAG"));
//     relation.querySet("RATING > 3 .AND. .NOT. DELETED()");
//     for (int status = relation.top(); status == xbase::Done; status = relation.skip(1))
//         ...
#pragma once

#include "Common/XBase/Data4.h"

#include <cstdint>
#include <memory>
#include <string_view>

namespace xbase {

namespace Private {
class Relation;
}

// Which rows of the slave belong to a master row.
enum RelationType : int { ExactRelation = 108, ScanRelation = 109, ApproximateRelation = 110 };
// What a master row without one becomes.
enum RelationMiss : int { BlankSlave = 105, SkipMaster = 106, EndRelation = 107 };

class Relate4 {
public:
    explicit Relate4(Data4& master);
    ~Relate4();
    Relate4(const Relate4&) = delete;
    Relate4& operator=(const Relate4&) = delete;

    // The new node belongs to the master's relation. Null: the expression is wrong, see Code4::errorCode.
    Relate4* createSlave(Data4& slave, std::string_view masterExpr, Tag4* slaveTag);
    Relate4* createSlave(IdSet& ids, std::string_view masterExpr);

    // How this node follows its master: RelationType and RelationMiss. They answer the former value.
    int type(int relationType);
    int errorAction(int relationMiss);

    // For the whole set
    int querySet(std::string_view filter);
    int sortSet(std::string_view key);

    int top(); // starts anew with what the tables hold now
    int bottom();
    int skip(long rows);
    int skipMaster(long rows); // to the first row of another master row
    uint32_t count();

private:
    explicit Relate4(Private::Relation* relation, int node);

    std::unique_ptr<Private::Relation> m_own; // of the master node
    Private::Relation* m_relation;
    std::vector<std::unique_ptr<Relate4>> m_slaves;
    int m_node = 0;

    Relate4* Added(int node);
};

} // namespace xbase
