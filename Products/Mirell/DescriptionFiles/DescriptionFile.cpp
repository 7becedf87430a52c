#include "Products/Mirell/DescriptionFiles/DescriptionFile.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/DecodeText.h"

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 LargestFile = 64 << 20;

} // namespace

orv::Result<DescriptionFile> DescriptionFile::Read(const QString& path)
{
    const auto contents = orv::ReadWholeFile(path, LargestFile);
    if (!contents)
        return tl::unexpected(contents.error());
    return Parse(*contents);
}

DescriptionFile DescriptionFile::Parse(const QByteArray& contents)
{
    DescriptionFile file;
    const QString text = orv::DecodeText(contents);
    for (QStringView line : QStringView(text).split(u'\n')) {
        if (line.endsWith(u'\r'))
            line.chop(1);
        const bool isQuoted = line.startsWith(u'"');
        if (isQuoted)
            line = line.sliced(1);
        const qsizetype end = line.indexOf(isQuoted ? u'"' : u' ');
        if (end <= 0)
            continue;
        QStringView description = line.sliced(end + 1);
        if (isQuoted && description.startsWith(u' '))
            description = description.sliced(1);
        if (!description.isEmpty())
            file.SetDescription(orv::FromFileBytes(line.first(end).toUtf8().toStdString()), description.toString());
    }
    return file;
}

QString DescriptionFile::GetDescription(const QString& name, const QSet<QString>& files) const
{
    const QString small = name.toLower();
    if (const auto exact = m_lines.find({small, name}); exact != m_lines.end())
        return exact->second;
    constexpr QChar last(0xFFFF);
    for (auto alike = m_lines.lower_bound({small, last}); alike != m_lines.end() && alike->first.small == small;
         ++alike)
        if (!files.contains(alike->first.exact))
            return alike->second;
    return {};
}

bool DescriptionFile::CanName(const QString& name)
{
    const bool isQuoted = name.contains(u' ') || name.startsWith(u'"');
    return !name.contains(u'\n') && !name.contains(u'\r') && !(isQuoted && name.contains(u'"'));
}

void DescriptionFile::SetDescription(const QString& name, const QString& description)
{
    m_lines.insert_or_assign(Name{name.toLower(), name}, description);
}

QByteArray DescriptionFile::ToBytes() const
{
    QByteArray bytes;
    for (const auto& [name, description] : m_lines) {
        const QByteArray written = QByteArray::fromStdString(orv::ToFileBytes(name.exact));
        bytes += (written.contains(' ') ? '"' + written + '"' : written) + ' ' + description.simplified().toUtf8()
            + "\r\n";
    }
    return bytes;
}
