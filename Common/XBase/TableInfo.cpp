#include "Common/XBase/TableInfo.h"

#include "Common/Base/UpperCase.h"
#include "Common/XBase/Data4.h"
#include "Common/XBase/Private/Table.h"

#include <algorithm>

namespace xbase {

namespace {

std::string StoredName(std::string_view name)
{
    constexpr size_t longest = 10;
    return orv::ToUpper(name.substr(0, longest));
}

} // namespace

Field4info::Field4info(Data4& table)
    : Field4info(table.table().FieldList())
{
}

int Field4info::add(std::string_view name, char type, int len, int dec, int code)
{
    if (name.empty())
        return ArgumentMissing;
    items.push_back({StoredName(name), type, len, dec, code});
    return Done;
}

int Field4info::del(std::string_view name)
{
    return std::erase_if(items, [&](const Item& item) { return item.name == StoredName(name); }) > 0 ? Done
                                                                                                     : ArgumentMissing;
}

Tag4info::Tag4info(Data4& table)
    : Tag4info(table.table().TagList())
{
}

int Tag4info::add(std::string_view name, std::string_view key, std::string_view filter, int unique, bool descending)
{
    if (name.empty() || key.empty())
        return ArgumentMissing;
    items.push_back({StoredName(name), std::string(key), std::string(filter), unique, descending});
    return Done;
}

} // namespace xbase
