#include "Products/Mirell/OpenWith/COtherPrograms.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"

#include <QMimeDatabase>

#include <algorithm>

using namespace Qt::StringLiterals;
using orv::DesktopProgram;

namespace {

orv::RegKey Key()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\OtherPrograms"_s};
}

constexpr auto OwnPrograms = "Own", Order = "Order", Preferred = "Preferred", KeysOfPrograms = "Keys";

// What is stored of the preferred one: entries of the desktop may change their names.
QString MarkOf(const DesktopProgram& program)
{
    return program.id.isEmpty() ? program.name : program.id;
}

bool Opens(const DesktopProgram& program, const QMimeType& type)
{
    return std::ranges::any_of(program.mimeTypes, [&](const QString& name) { return type.inherits(name); });
}

} // namespace

void COtherPrograms::Refresh()
{
    m_threads.Start(u"Read the desktop's programs"_s, [this, port = m_port](auto&) {
        port.Post([this, programs = orv::ReadDesktopPrograms()]() mutable {
            m_ofDesktop = std::move(programs);
            m_isRead = true;
            Q_EMIT Read();
        });
    });
}

std::vector<DesktopProgram> COtherPrograms::FindFor(const QStringList& fileNames) const
{
    const QMimeDatabase database;
    std::vector<QMimeType> types;
    for (const QString& name : fileNames)
        if (const QMimeType type = database.mimeTypeForFile(name, QMimeDatabase::MatchExtension);
            std::ranges::find(types, type) == types.end())
            types.push_back(type);
    std::vector<DesktopProgram> programs = GetOwn();
    std::ranges::copy_if(m_ofDesktop, std::back_inserter(programs), [&](const DesktopProgram& program) {
        return std::ranges::all_of(types, [&](const QMimeType& type) { return Opens(program, type); });
    });
    QStringList order;
    static_cast<void>(Key().GetMultiString(QLatin1String(Order), order)); // nobody has made one
    std::ranges::stable_sort(programs, {}, [&](const DesktopProgram& program) {
        const qsizetype place = order.indexOf(MarkOf(program));
        return place < 0 ? order.size() : place; // installed since
    });
    return programs;
}

std::vector<DesktopProgram> COtherPrograms::GetOwn()
{
    QStringList lines; // name and command in turn
    static_cast<void>(Key().GetMultiString(QLatin1String(OwnPrograms), lines));
    std::vector<DesktopProgram> programs;
    for (qsizetype i = 0; i + 1 < lines.size(); i += 2)
        if (const QStringList command = orv::SplitCommand(lines[i + 1]); !command.isEmpty())
            programs.push_back({.name = lines[i], .command = command});
    return programs;
}

void COtherPrograms::SetAll(const std::vector<DesktopProgram>& programs)
{
    QStringList own, order;
    for (const DesktopProgram& program : programs) {
        order << MarkOf(program);
        if (program.id.isEmpty())
            own << program.name << orv::JoinCommand(program.command);
    }
    static_cast<void>(Key().SetMultiString(QLatin1String(OwnPrograms), own));
    static_cast<void>(Key().SetMultiString(QLatin1String(Order), order));
}

std::optional<DesktopProgram> COtherPrograms::GetPreferred() const
{
    const QString mark = Key().GetString(QLatin1String(Preferred), {});
    for (const auto& programs : {GetOwn(), m_ofDesktop})
        for (const DesktopProgram& program : programs)
            if (!mark.isEmpty() && MarkOf(program) == mark)
                return program;
    return {};
}

void COtherPrograms::SetPreferred(const DesktopProgram& program)
{
    static_cast<void>(Key().SetString(QLatin1String(Preferred), MarkOf(program)));
}

std::map<QString, QKeySequence> COtherPrograms::LoadKeys()
{
    QStringList lines; // name and keys in turn
    static_cast<void>(Key().GetMultiString(QLatin1String(KeysOfPrograms), lines));
    std::map<QString, QKeySequence> keys;
    for (qsizetype i = 0; i + 1 < lines.size(); i += 2)
        keys[lines[i]] = QKeySequence(lines[i + 1], QKeySequence::PortableText);
    return keys;
}

bool COtherPrograms::SaveKeys(const QString& program, const QKeySequence& keys)
{
    std::map<QString, QKeySequence> all = LoadKeys();
    // Also from one that isn't installed now: when it comes back, neither of two would get them.
    std::erase_if(all, [&](const auto& each) { return each.first == program || each.second == keys; });
    if (!keys.isEmpty())
        all[program] = keys;
    QStringList lines;
    for (const auto& [name, sequence] : all)
        lines << name << sequence.toString(QKeySequence::PortableText);
    return Key().SetMultiString(QLatin1String(KeysOfPrograms), lines) == orv::RegResult::Done;
}
