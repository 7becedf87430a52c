// dbfdump TABLE [TAG]          prints a table's columns, tags and rows, in the order of the tag
// dbfdump --memo ROW FIELD TABLE   writes the contents of one field as they are
// dbfdump --check CATALOG          tests whether the tables of a catalog folder fit together
//
// Nothing is changed, and other programs may use the tables meanwhile.
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CatalogRepair.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/FieldAccess.h"
#include "Common/XBase/Code4.h"

#include <QCoreApplication>

#include <fmt/format.h>
#include <unistd.h>

namespace {

std::string Describe(xbase::Field4& field)
{
    switch (field.type()) {
    case 'D':
    case 'T':
    case '7':
        return FormatFileTime(ReadTime(field));
    case 'X':
        return fmt::format("({} bytes)", field.memo().size());
    case 'B':
    case 'I':
        return fmt::format("{}", field.asDouble());
    default:
        return ReadText(field).toStdString();
    }
}

std::unique_ptr<xbase::Data4> OpenTable(xbase::Code4& engine, const QString& path)
{
    engine.readOnly = true;
    auto table = engine.open(path.toStdString());
    if (!table)
        fmt::print(stderr, "{}: {}\n", path.toStdString(), xbase::Code4::errorText(engine.errorCode));
    return table;
}

int PrintMemo(uint32_t row, const QString& fieldName, const QString& path)
{
    xbase::Code4 engine;
    const auto table = OpenTable(engine, path);
    xbase::Field4* field = table ? table->field(fieldName.toStdString()) : nullptr;
    if (!field || table->go(row) != xbase::Done)
        return 1;
    const std::string_view bytes = field->memo();
    return std::fwrite(bytes.data(), 1, bytes.size(), stdout) == bytes.size() ? 0 : 1;
}

int PrintTable(const QString& path, const QString& tagName)
{
    xbase::Code4 engine;
    const auto table = OpenTable(engine, path);
    if (!table)
        return 1;
    xbase::Tag4* order = table->tag(tagName.toStdString());
    if (!tagName.isEmpty() && !order) {
        fmt::print(stderr, "There is no tag {}.\n", tagName.toStdString());
        return 1;
    }
    for (const auto& field : xbase::Field4info(*table).items)
        fmt::print("column {:10} {} {}{}\n", field.name, field.type, field.len,
            field.code == xbase::AutoIncrement       ? "  numbered by itself"
                : field.code == xbase::AutoTimestamp ? "  time of the last change"
                                                     : "");
    for (const auto& tag : xbase::Tag4info(*table).items)
        fmt::print("tag {:10} {}{}{}{}\n", tag.name, tag.key, tag.filter.empty() ? "" : "  for ", tag.filter,
            tag.unique ? "  unique" : "");

    table->tagSelect(order);
    for (int status = table->top(); status == xbase::Done; status = table->skip()) {
        fmt::print("\n{}{}", table->recNo(), table->deleted() ? " deleted" : "");
        for (int i = 0; i < table->fieldCount(); ++i) {
            if (const std::string text = Describe(*table->field(i)); !text.empty() && text != "0")
                fmt::print("  {}={}", table->field(i)->name(), text);
        }
    }
    fmt::print("\n");
    return 0;
}

int Check(const QString& folder)
{
    const std::vector<TableDamage> cut = FindCutTables(folder);
    for (const TableDamage& damage : cut)
        fmt::print("fault: {} is shorter than its header says\n", damage.file.toStdString());
    CDBConnectionCore core;
    if (const CatalogResult opened = core.Connect(folder, CatalogAccess::ReadOnly); !Succeeded(opened)) {
        fmt::print(
            stderr, "The catalog doesn't open: {} {}\n", static_cast<int>(opened), core.LastError().toStdString());
        return 2;
    }
    CatalogFindings found;
    const bool watched = isatty(STDERR_FILENO);
    const CatalogResult checked = CheckCatalog(core.Tables(), found, [&](const std::string& table) {
        if (watched)
            fmt::print(stderr, "\r{}\x1b[K", table);
    });
    if (watched)
        fmt::print(stderr, "\r\x1b[K");
    for (const QString& fault : found.faults)
        fmt::print("fault: {}\n", fault.toStdString());
    for (const QString& leftover : found.leftovers)
        fmt::print("left by a program that was ended: {}\n", leftover.toStdString());
    fmt::print("{} faults, {} leftovers\n", found.faults.size() + std::ssize(cut), found.leftovers.size());
    return Succeeded(checked) && found.faults.isEmpty() && cut.empty() ? 0 : 1;
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments().mid(1);
    if (arguments.size() == 2 && arguments[0] == u"--check")
        return Check(arguments[1]);
    if (arguments.size() == 4 && arguments[0] == u"--memo")
        return PrintMemo(arguments[1].toUInt(), arguments[2], arguments[3]);
    if ((arguments.size() == 1 || arguments.size() == 2) && !arguments[0].startsWith(u'-'))
        return PrintTable(arguments[0], arguments.value(1));
    fmt::print(stderr, "dbfdump TABLE [TAG] | --memo ROW FIELD TABLE | --check CATALOG\n");
    return 2;
}
