#include "Products/Mirell/Online/Model/COnlineFile.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/PathUtils.h"

#include <QRegularExpression>
#include <QtEndian>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

// Lengths of texts: as short as they can be.
constexpr uint8_t s_longer = 0xFF;
constexpr uint16_t s_wideMark = 0xFFFE, s_muchLonger = 0xFFFF;

template<class Number>
QByteArray ToBytes(Number number)
{
    const Number little = qToLittleEndian(number);
    return {reinterpret_cast<const char*>(&little), sizeof(little)};
}

} // namespace

COnlineFileWriter& COnlineFileWriter::Put(int32_t number)
{
    m_bytes += ToBytes(number);
    return *this;
}

COnlineFileWriter& COnlineFileWriter::Put(const QByteArray& bytes)
{
    m_bytes += bytes;
    return *this;
}

COnlineFileWriter& COnlineFileWriter::Put(const QString& text)
{
    m_bytes += ToBytes(s_longer) + ToBytes(s_wideMark);
    if (text.size() < s_longer)
        m_bytes += ToBytes(uint8_t(text.size()));
    else if (text.size() < s_wideMark)
        m_bytes += ToBytes(s_longer) + ToBytes(uint16_t(text.size()));
    else
        m_bytes += ToBytes(s_longer) + ToBytes(s_muchLonger) + ToBytes(uint32_t(text.size()));
    for (const QChar c : text)
        m_bytes += ToBytes(uint16_t(c.unicode()));
    return *this;
}

orv::Result<> WriteOnlineFile(const QString& path, const QByteArray& bytes)
{
    if (auto made = orv::CreateFolders(orv::GetParentPath(path)); !made)
        return made;
    orv::CFileReplacement file(path);
    if (auto opened = file.Open(); !opened)
        return opened;
    if (auto written = file.Write(bytes); !written)
        return written;
    return file.Commit();
}

orv::Result<QByteArray> ReadOnlineFile(const QString& path)
{
    constexpr qint64 Most = 256 << 20; // a file of 5 GB has 80,000 blocks
    const auto bytes = orv::ReadWholeFile(path, Most);
    return bytes || bytes.error().code != ENOENT ? bytes : QByteArray();
}

orv::Result<> MoveOnlineFiles(const QString& from, const QString& to)
{
    static const QRegularExpression s_names(u"^(UploadTransferQueue|DownloadTransferQueue|OnlineSyncList)-.*\\.dat$"_s);
    QStringList moved;
    if (auto made = orv::CreateFolders(to); !made)
        return made;
    if (orv::IsSameFile(from, to)) // by another name: what was moved would be deleted
        return {};
    orv::CFolderReader folder(from);
    while (folder.Next()) {
        if (folder.Kind() != orv::FileKind::File || !s_names.match(folder.Name()).hasMatch())
            continue;
        const QString path = orv::PathCombine(from, folder.Name());
        if (auto copied = orv::CopyFile(path, orv::PathCombine(to, folder.Name()), orv::IfThere::Replace); !copied)
            return copied;
        moved << path;
    }
    if (!folder.Outcome() && folder.Outcome().error().code != ENOENT)
        return folder.Outcome();
    for (const QString& path : moved)
        static_cast<void>(orv::DeleteFile(path)); // one that stays is an old copy
    return {};
}

QByteArray COnlineFileReader::GetBytes(uint64_t count)
{
    m_isBroken |= count > uint64_t(m_bytes.size() - m_at);
    if (m_isBroken)
        return {};
    m_at += qsizetype(count);
    return m_bytes.mid(m_at - qsizetype(count), qsizetype(count));
}

int32_t COnlineFileReader::GetNumber()
{
    const QByteArray bytes = GetBytes(4);
    return m_isBroken ? 0 : qFromLittleEndian<int32_t>(bytes.constData());
}

QString COnlineFileReader::GetText()
{
    const auto get = [this]<class Number>(Number) {
        const QByteArray bytes = GetBytes(sizeof(Number));
        return m_isBroken ? Number() : qFromLittleEndian<Number>(bytes.constData());
    };
    bool isWide = false;
    uint64_t size = get(uint8_t());
    if (size == s_longer) {
        size = get(uint16_t());
        if (size == s_wideMark) {
            isWide = true;
            size = get(uint8_t());
            if (size == s_longer)
                size = get(uint16_t());
        }
        if (size == s_muchLonger)
            size = get(uint32_t());
    }
    const QByteArray bytes = GetBytes(isWide ? size * 2 : size);
    if (!isWide)
        return QString::fromLatin1(bytes);
    QString text(bytes.size() / 2, Qt::Uninitialized);
    for (qsizetype i = 0; i < text.size(); ++i)
        text[i] = QChar(qFromLittleEndian<uint16_t>(bytes.constData() + 2 * i));
    return text;
}
