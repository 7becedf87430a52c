#include "Products/Mirell/SlideShow/Engine/CSlideShowPackage.h"

#include "Common/Platform/Files.h"

#include <QFile>
#include <QtEndian>

#include <cerrno>

using orv::Failure;
using orv::Result;

namespace {

constexpr char Tag[] = "\x27\x3D\x26\x29\x31\x25\x3C\x36";
constexpr qint64 TagSize = 8, NumberSize = 4;
constexpr qint64 Most = 0xFFFFFFFF;
constexpr qint64 ChunkSize = 2 << 20;

void AddNumber(QByteArray& bytes, qint64 number)
{
    char stored[NumberSize];
    qToLittleEndian(uint32_t(number), stored);
    bytes.append(stored, NumberSize);
}

// Takes numbers and names from the front; false once it is too short.
class CDirectoryReader {
public:
    explicit CDirectoryReader(QByteArrayView bytes)
        : m_bytes(bytes)
    {
    }
    bool Take(uint32_t& number)
    {
        if (m_bytes.size() < NumberSize)
            return false;
        number = qFromLittleEndian<uint32_t>(m_bytes.data());
        m_bytes = m_bytes.sliced(NumberSize);
        return true;
    }
    bool Take(QByteArray& name, uint32_t size)
    {
        if (m_bytes.size() < qint64(size))
            return false;
        name = m_bytes.first(size).toByteArray();
        m_bytes = m_bytes.sliced(size);
        return true;
    }

private:
    QByteArrayView m_bytes;
};

} // namespace

CSlideShowPackage::CSlideShowPackage() = default;
CSlideShowPackage::~CSlideShowPackage() = default;

Result<> CSlideShowPackage::Fail(const QString& message, int code)
{
    m_hasFailed = true;
    return Failure(message.toStdString(), code);
}

// What the system said when the last step failed.
Result<> CSlideShowPackage::FailAs(const QFile& file)
{
    return Fail(file.errorString(), errno);
}

Result<> CSlideShowPackage::Open(const QString& path, Mode mode)
{
    m_path = path;
    m_entries.clear();
    m_hasFailed = false;
    auto file
        = orv::OpenFile(path, mode == Mode::Write ? QIODevice::ReadWrite | QIODevice::Unbuffered : QIODevice::ReadOnly);
    if (!file)
        return Fail(QString::fromStdString(file.error().message), file.error().code);
    m_file = std::move(*file);
    m_dataStart = m_file->size();
    return ReadDirectory();
}

Result<> CSlideShowPackage::ReadDirectory()
{
    const qint64 end = m_file->size() - TagSize - NumberSize;
    if (end < 0 || !m_file->seek(end))
        return {};
    const QByteArray tail = m_file->read(NumberSize + TagSize);
    if (tail.size() != NumberSize + TagSize || tail.last(TagSize) != QByteArrayView(Tag, TagSize))
        return {};

    const qint64 begin = qFromLittleEndian<uint32_t>(tail.constData());
    if (begin >= end || !m_file->seek(begin))
        return Fail(QStringLiteral("the directory lies outside the file"));
    const QByteArray bytes = m_file->read(end - begin);
    CDirectoryReader directory(bytes);
    uint32_t count = 0;
    bool isWhole = directory.Take(count);
    for (uint32_t i = 0; isWhole && i < count; ++i) {
        OffsetEntry entry;
        uint32_t nameSize = 0;
        isWhole = directory.Take(nameSize) && directory.Take(entry.name, nameSize) && directory.Take(entry.offset)
            && directory.Take(entry.size) && qint64(entry.offset) + entry.size <= begin;
        m_entries.push_back(entry);
    }
    if (!isWhole)
        return Fail(QStringLiteral("the directory is damaged"));
    m_dataStart = m_entries.empty() ? begin : m_entries.front().offset;
    return {};
}

Result<QByteArray> CSlideShowPackage::Read(const OffsetEntry& entry) const
{
    const auto file = orv::OpenFile(m_path); // of its own: several threads read
    if (!file || !(*file)->seek(entry.offset))
        return Failure("the file can't be read");
    QByteArray bytes = (*file)->read(entry.size);
    if (bytes.size() != qint64(entry.size))
        return Failure("the file is cut");
    return bytes;
}

qint64 CSlideShowPackage::GetDataEnd() const
{
    return m_entries.empty() ? m_dataStart : qint64(m_entries.back().offset) + m_entries.back().size;
}

// Moves the blocks behind the new one, from the last bytes to the first, and lists it.
Result<> CSlideShowPackage::MakeRoom(int& index, const QByteArray& name, qint64 size)
{
    if (m_hasFailed || !m_file)
        return Fail(QStringLiteral("the package isn't open"));
    const qint64 end = GetDataEnd();
    if (end + size > Most)
        return Fail(QStringLiteral("it would be larger than 4 GB"), EFBIG);
    if (index < 0 || index >= int(m_entries.size()))
        index = int(m_entries.size());
    const qint64 begin = index < int(m_entries.size()) ? m_entries[size_t(index)].offset : end;
    for (qint64 left = end - begin; left > 0;) {
        const qint64 length = std::min(left, ChunkSize);
        left -= length;
        if (!m_file->seek(begin + left))
            return FailAs(*m_file);
        const QByteArray chunk = m_file->read(length);
        if (chunk.size() != length || !m_file->seek(begin + left + size) || m_file->write(chunk) != length)
            return FailAs(*m_file);
    }
    for (size_t later = size_t(index); later < m_entries.size(); ++later)
        m_entries[later].offset += uint32_t(size);
    m_entries.insert(m_entries.begin() + index, {name, uint32_t(begin), uint32_t(size)});
    return m_file->seek(begin) ? Result<>() : FailAs(*m_file);
}

Result<> CSlideShowPackage::AddData(int index, const QByteArray& name, QByteArrayView data)
{
    if (const Result<> room = MakeRoom(index, name, data.size()); !room)
        return room;
    return m_file->write(data.data(), data.size()) == data.size() ? Result<>() : FailAs(*m_file);
}

Result<> CSlideShowPackage::AddFile(int index, const QByteArray& name, const QString& path)
{
    const auto opened = orv::OpenFile(path);
    if (!opened)
        return Fail(QString::fromStdString(opened.error().message), opened.error().code);
    QFile& source = **opened;
    const qint64 size = source.size();
    if (const Result<> room = MakeRoom(index, name, size); !room)
        return room;
    for (qint64 done = 0; done < size;) {
        const QByteArray chunk = source.read(std::min(size - done, ChunkSize));
        if (chunk.isEmpty())
            return FailAs(source);
        if (m_file->write(chunk) != chunk.size())
            return FailAs(*m_file);
        done += chunk.size();
    }
    return {};
}

Result<> CSlideShowPackage::Finish()
{
    if (m_hasFailed || !m_file)
        return Fail(QStringLiteral("the package isn't open"));
    const qint64 begin = GetDataEnd();
    QByteArray directory;
    AddNumber(directory, qint64(m_entries.size()));
    for (const OffsetEntry& entry : m_entries) {
        AddNumber(directory, entry.name.size());
        directory += entry.name;
        AddNumber(directory, entry.offset);
        AddNumber(directory, entry.size);
    }
    AddNumber(directory, begin);
    directory.append(Tag, TagSize);
    if (!m_file->seek(begin) || m_file->write(directory) != directory.size() || !m_file->resize(m_file->pos())
        || !m_file->flush())
        return FailAs(*m_file);
    m_file->close();
    const Result<> closed = m_file->error() == QFileDevice::NoError ? Result<>() : FailAs(*m_file);
    m_file.reset();
    return closed;
}
