// The files of a new, empty table.
#pragma once

#include "Common/XBase/Code4.h"
#include "Common/XBase/Private/Expression.h"
#include "Common/XBase/Private/File.h"
#include "Common/XBase/Private/Layout.h"
#include "Common/XBase/TableInfo.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace xbase::Private {

struct Column {
    std::string name;
    char type = 'C';
    int offset = 0; // in the row
    int length = 0;
    int decimals = 0;
    int code = PlainField;

    [[nodiscard]] bool IsMemo() const { return type == 'M' || type == 'X'; }
};

// The names of one table.
class TableNames : public Names {
public:
    TableNames(const std::vector<Column>& columns, std::string_view alias)
        : m_columns(columns)
        , m_alias(alias)
    {
    }
    [[nodiscard]] std::optional<FieldPlace> FindField(std::string_view alias, std::string_view name) const override;

private:
    const std::vector<Column>& m_columns;
    std::string m_alias;
};

// Fields with their places in the row. Throws Failure for a type that tables don't have.
std::vector<Column> MakeColumns(const Field4info& fields);
int RowLength(const std::vector<Column>& columns);
std::vector<char> BlankRow(const std::vector<Column>& columns, size_t length);
// Sets what the header tells about the columns and writes it with them.
void WriteEmptyData(File& file, const std::vector<Column>& columns, DataHeader& header);
// Tags with their expressions checked; every tree is empty.
void WriteEmptyIndex(const std::shared_ptr<File>& file, const Names& names, const Tag4info& tags, uint32_t stamp);

// See Code4
int ReplaceTable(const std::string& fromBase, const std::string& toBase);
int RepairHeader(const std::string& dataPath);
Code4::Survey SurveyTable(const std::string& base);
int FillCutMemos(const std::string& base);

constexpr KeyFormat DirectoryFormat{10, ' '};

} // namespace xbase::Private
