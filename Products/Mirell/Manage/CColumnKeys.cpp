#include "Products/Mirell/Manage/CColumnKeys.h"

#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileList/FileListHeader.h"

using namespace Qt::StringLiterals;

namespace {

const QString s_value = u"KeysOfColumns"_s; // numbers of fields, each followed by its keys

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\Browser"_s};
}

QString NameOf(int field)
{
    return CMetadataFieldDefn::GetBuiltIn(field).GetDisplayName();
}

QStringList ReadLines()
{
    QStringList lines;
    static_cast<void>(Settings().GetMultiString(s_value, lines)); // nobody has given any
    return lines;
}

} // namespace

CColumnKeys::CColumnKeys(CModeFrameWnd& frame, const CFileListController& list)
    : CNamedKeys(frame, orv::TextId(18390, "Sort by"))
    , m_frame(frame)
    , m_list(list)
{
}

std::vector<int> CColumnKeys::GetFields() const
{
    if (m_commands.empty())
        for (const auto& [command, heading] : m_frame.Actions().GetMenuCommands(m_frame.Actions().GetKeysMenu()))
            m_commands.insert(command);
    std::vector<int> fields;
    for (const FileListColumn& column : m_list.GetColumns())
        if (!m_commands.contains(Cmd::FirstSort + column.field))
            fields.push_back(column.field);
    return fields;
}

QStringList CColumnKeys::GetNames() const
{
    QStringList names;
    for (const int field : GetFields())
        names << NameOf(field);
    return names;
}

// Those of columns that aren't shown rest.
CNamedKeys::Keys CColumnKeys::Load() const
{
    const QStringList lines = ReadLines();
    if (lines.isEmpty()) // mostly, and the window is waiting
        return {};
    const std::vector<int> fields = GetFields();
    Keys keys;
    for (qsizetype i = 0; i + 1 < lines.size(); i += 2)
        if (std::ranges::count(fields, lines[i].toInt()) > 0)
            keys[NameOf(lines[i].toInt())] = QKeySequence(lines[i + 1], QKeySequence::PortableText);
    return keys;
}

bool CColumnKeys::Save(const QString& name, const QKeySequence& keys)
{
    const std::vector<int> fields = GetFields();
    const auto field = std::ranges::find(fields, name, NameOf);
    if (field == fields.end())
        return false;
    QStringList lines = ReadLines();
    for (qsizetype i = 0; i + 1 < lines.size(); i += 2)
        if (lines[i].toInt() == *field) {
            lines.remove(i, 2);
            break;
        }
    if (!keys.isEmpty())
        lines << QString::number(*field) << keys.toString(QKeySequence::PortableText);
    return Settings().SetMultiString(s_value, lines) == orv::RegResult::Done;
}

void CColumnKeys::Run(const QString& name)
{
    const std::vector<int> fields = GetFields();
    if (const auto field = std::ranges::find(fields, name, NameOf); field != fields.end())
        m_frame.OnCmdMsg(Cmd::FirstSort + *field, nullptr);
}
