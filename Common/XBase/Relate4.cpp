#include "Common/XBase/Relate4.h"

#include "Common/XBase/Private/Relation.h"
#include "Common/XBase/Private/Table.h"

namespace xbase {

Relate4::Relate4(Data4& master)
    : m_own(std::make_unique<Private::Relation>(master.table()))
    , m_relation(m_own.get())
{
}

Relate4::Relate4(Private::Relation* relation, int node)
    : m_relation(relation)
    , m_node(node)
{
}

Relate4::~Relate4() = default;

Relate4* Relate4::Added(int node)
{
    if (node < 0)
        return nullptr;
    m_slaves.emplace_back(new Relate4(m_relation, node));
    return m_slaves.back().get();
}

Relate4* Relate4::createSlave(Data4& slave, std::string_view masterExpr, Tag4* slaveTag)
{
    return Added(m_relation->AddTable(m_node, slave.table(), masterExpr, slaveTag ? slaveTag->index() : -1));
}

Relate4* Relate4::createSlave(IdSet& ids, std::string_view masterExpr)
{
    return Added(m_relation->AddIds(m_node, ids, masterExpr));
}

int Relate4::type(int relationType)
{
    return m_relation->SetType(m_node, relationType);
}
int Relate4::errorAction(int relationMiss)
{
    return m_relation->SetMiss(m_node, relationMiss);
}
int Relate4::querySet(std::string_view filter)
{
    return m_relation->SetFilter(filter);
}
int Relate4::sortSet(std::string_view key)
{
    return m_relation->SetOrder(key);
}
int Relate4::top()
{
    return m_relation->Top();
}
int Relate4::bottom()
{
    return m_relation->Bottom();
}
int Relate4::skip(long rows)
{
    return m_relation->Skip(rows);
}
int Relate4::skipMaster(long rows)
{
    return m_relation->SkipMaster(rows);
}
uint32_t Relate4::count()
{
    return m_relation->Count();
}

} // namespace xbase
