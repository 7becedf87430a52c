#include "tray/MobileSync/Transfer/ReceivedFileName.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <climits>

using namespace Qt::StringLiterals;

namespace {

// Programs and settings: nothing that a phone has to send.
const QStringList s_refusedTypes{u"exe"_s, u"dll"_s, u"bat"_s, u"reg"_s, u"ini"_s, u"msi"_s, u"desktop"_s, u"sh"_s};

QString Without(QString text, QStringView letters)
{
    text.removeIf([=](QChar letter) { return letters.contains(letter); });
    return text;
}

bool IsHarmless(const QString& level)
{
    return !level.startsWith(u'.')
        && std::ranges::none_of(level, [](QChar letter) { return letter.category() == QChar::Other_Control; })
        && !orv::CFileReplacement::IsTemporaryName(level.toStdString());
}

} // namespace

SyncCode CReceivedFileName::Set(const FileTransferChunkMetadata& metadata, const QString& root)
{
    constexpr QStringView inFolders = u"?%*:|<>\"", inNames = u"?%*:|<>\"/\\";
    m_folder = Without(metadata.filePath, inFolders).replace(u'\\', u'/');
    for (const bool atEnd : {false, true})
        if (atEnd ? m_folder.endsWith(u'/') : m_folder.startsWith(u'/'))
            m_folder.remove(atEnd ? m_folder.size() - 1 : 0, 1);

    const qsizetype dot = metadata.fileName.lastIndexOf(u'.');
    m_baseName = Without(dot < 0 ? metadata.fileName : metadata.fileName.left(dot), inNames);
    m_extension = dot < 0 ? QString() : Without(metadata.fileName.mid(dot + 1), inNames);
    m_suffix = Without(metadata.fileNameSuffix, inNames);
    m_representation = metadata.representation;
    m_burstFrame = metadata.burstFrameIndex;
    m_isRepresentative = metadata.representativeFrame;
    return Check(root);
}

SyncCode CReceivedFileName::Check(const QString& root, int number) const
{
    if (!m_folder.isEmpty())
        for (const QString& level : m_folder.split(u'/'))
            if (level.isEmpty() || !IsHarmless(level))
                return SyncCode::FilePath;
    for (const QString& target : GetTargets(number)) {
        const QString name = orv::GetFileNamePart(target);
        // Some disks drop blanks and dots at the end.
        QString type = orv::ToDisplayName(name);
        while (type.endsWith(u' ') || type.endsWith(u'.'))
            type.chop(1);
        if (name.isEmpty() || s_refusedTypes.contains(type.section(u'.', -1).toLower()))
            return SyncCode::FileName;
        for (const QString& level : target.split(u'/')) {
            if (!IsHarmless(level) || level.isEmpty())
                return SyncCode::FileName;
            if (orv::ToFileBytes(level).size() > NAME_MAX)
                return SyncCode::PathTooLong;
        }
        if (orv::ToFileBytes(root).size() + orv::ToFileBytes(target).size() + 2 > PATH_MAX)
            return SyncCode::PathTooLong;
    }
    return SyncCode::Success;
}

QStringList CReceivedFileName::GetTargets(int number) const
{
    QStringList targets{GetTarget(number, m_burstFrame != 0)};
    if (m_isRepresentative && m_burstFrame)
        targets.prepend(GetTarget(number, false));
    return targets;
}

// A set is renamed as a whole: with the number in its base name a picture keeps its original, and a burst its folder.
QString CReceivedFileName::GetTarget(int number, bool isFrame) const
{
    const QString base = number ? m_baseName + u"[%1]"_s.arg(number, 3, 10, QChar(u'0')) : m_baseName;
    QStringList levels;
    if (!m_folder.isEmpty())
        levels << m_folder;
    if (isFrame)
        levels << base;
    if (m_representation != Representation::Current)
        levels << (m_representation == Representation::Developed ? GetDevelopedFolderName() : GetOriginalsFolderName());
    QString name = base;
    if (isFrame)
        name += u"_%1"_s.arg(m_burstFrame, 2, 10, QChar(u'0'));
    name += m_suffix;
    if (!m_extension.isEmpty())
        name += u'.' + m_extension;
    levels << name;
    // The program's own form of a name: letters that stand for bytes there are nothing else here.
    return orv::FromFileBytes(levels.join(u'/').toStdString());
}
