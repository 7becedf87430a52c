#include "Common/Platform/DesktopSavers.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"

#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// The file has a line for each setting, "name:	value". The programs are one value of several lines: each but the last
// ends in a backslash.
class CSaverFile {
public:
    CSaverFile()
        : m_path(GetKnownFolder(KnownFolder::Home) + u"/.xscreensaver"_s)
    {
        if (FileExists(m_path)) {
            const Result<QByteArray> bytes = ReadWholeFile(m_path);
            m_isReadable = bytes.has_value();
            m_lines = bytes.value_or(QByteArray()).split('\n');
        }
    }

    [[nodiscard]] QByteArray Get(const QByteArray& name) const
    {
        const qsizetype at = Find(name);
        return at < 0 ? QByteArray() : m_lines[at].sliced(name.size() + 1).trimmed();
    }
    void Set(const QByteArray& name, const QByteArray& value)
    {
        const QByteArray line = name + ":\t" + value;
        if (const qsizetype at = Find(name); at >= 0)
            m_lines[at] = line;
        else
            m_lines.insert(std::max<qsizetype>(Find("programs"), 0), line); // never within a value of several lines
    }

    // -1: it isn't there.
    [[nodiscard]] int FindProgram(const QByteArray& command) const
    {
        int index = 0;
        for (qsizetype at = Find("programs") + 1; at > 0 && at < m_lines.size() && m_lines[at - 1].endsWith('\\');
             ++at) {
            if (m_lines[at].contains(command))
                return index;
            index += m_lines[at].contains("\\n");
        }
        return -1;
    }
    void AddProgram(const QByteArray& name, const QByteArray& command) // as the first one
    {
        if (Find("programs") < 0) {
            m_lines.append("programs:\\");
            m_lines.append(QByteArray());
        }
        m_lines.insert(Find("programs") + 1, "  \"" + name + "\"  " + command + "\t\\n\\");
        if (const QByteArray selected = Get("selected"); selected.toInt() >= 0 && !selected.isEmpty())
            Set("selected", QByteArray::number(selected.toInt() + 1));
    }

    Result<> Save() const
    {
        return m_isReadable ? ReplaceFile(m_path, m_lines.join('\n'))
                            : Failure("~/.xscreensaver can't be read", EACCES);
    }

private:
    [[nodiscard]] qsizetype Find(const QByteArray& name) const
    {
        for (qsizetype at = 0; at < m_lines.size(); ++at)
            if (m_lines[at].startsWith(name + ':'))
                return at;
        return -1;
    }

    const QString m_path;
    QByteArrayList m_lines;
    bool m_isReadable = true;
};

// For a shell.
QByteArray CommandOf(const QString& program)
{
    return '\'' + QByteArray::fromStdString(ToFileBytes(program)).replace('\'', "'\\\\''") + "' --root";
}

} // namespace

bool TakesSavers()
{
    return !QStandardPaths::findExecutable(u"xscreensaver"_s).isEmpty();
}

Result<> AddDesktopSaver(const DesktopSaver& saver, SaverUse use)
{
    const QByteArray command = CommandOf(saver.program);
    CSaverFile settings;
    if (settings.FindProgram(command) < 0)
        settings.AddProgram(saver.name.toUtf8().replace('"', '\'').replace('\\', '/').simplified(), command);
    if (use == SaverUse::Current) {
        settings.Set("mode", "one");
        settings.Set("selected", QByteArray::number(settings.FindProgram(command)));
    }
    return settings.Save();
}

bool IsCurrentSaver(const QString& program)
{
    const CSaverFile settings;
    const int index = settings.FindProgram(CommandOf(program));
    return index >= 0 && settings.Get("mode") == "one" && settings.Get("selected") == QByteArray::number(index);
}

Result<> StopUsingSaver(const QString& program)
{
    if (!IsCurrentSaver(program))
        return {};
    CSaverFile settings;
    settings.Set("mode", "blank");
    return settings.Save();
}

} // namespace orv
