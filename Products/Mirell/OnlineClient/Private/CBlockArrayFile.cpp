#include "Products/Mirell/OnlineClient/Private/CBlockArrayFile.h"

#include "Common/Platform/Volumes.h"

#include <cerrno>

using namespace orv;

void CBlockArrayFile::Take(const BlockStateArray& states)
{
    m_states = states;
    if (m_states.GetCount() != BlockCount())
        m_states.Reset(BlockCount());
    for (size_t block = 0; block < m_states.GetCount(); ++block) {
        if (!m_states.IsDone(block))
            m_states.Set(block, BlockStateArray::State::Pending);
    }
}

Result<> CBlockArrayFile::OpenForReading(const QString& path, const BlockStateArray& states)
{
    m_path = path;
    auto file = OpenFile(path);
    if (!file)
        return tl::unexpected(file.error());
    auto info = GetFileInfo(path);
    if (!info)
        return tl::unexpected(info.error());
    m_file = std::move(*file);
    m_info = *info;
    m_size = m_info.size;
    Take(states);
    return {};
}

Result<> CBlockArrayFile::OpenForWriting(const QString& path, const BlockStateArray& states, uint64_t size)
{
    m_path = path;
    m_size = size;
    const auto before = GetFileInfo(path);
    const uint64_t there = before ? before->size : 0;
    if (const auto space = GetDiskSpace(path.left(path.lastIndexOf(u'/')));
        space && there < size && space->free < size - there)
        return Failure("no room for the download", ENOSPC);
    auto file = OpenFile(path, QIODevice::ReadWrite);
    if (!file)
        return tl::unexpected(file.error());
    m_file = std::move(*file);
    if (!m_file->resize(static_cast<qint64>(size)))
        return Failure("the download can't get its size", errno);
    Take(there == size ? states : BlockStateArray()); // without its file, nothing is done
    return {};
}

std::optional<size_t> CBlockArrayFile::NextBlock(size_t end)
{
    const std::lock_guard guard(m_lock);
    while (m_next < end && !m_states.IsPending(m_next))
        ++m_next;
    if (m_next >= end)
        return {};
    m_states.MarkInProgress(m_next);
    return m_next++;
}

QByteArray CBlockArrayFile::ReadBlock(size_t block)
{
    const auto size = static_cast<qint64>(BlockSize(block));
    const std::lock_guard guard(m_lock);
    if (!m_file->seek(static_cast<qint64>(block * BlockStateArray::BlockSize)))
        return {};
    QByteArray bytes = m_file->read(size);
    return bytes.size() == size ? bytes : QByteArray();
}

bool CBlockArrayFile::WriteBlock(size_t block, QByteArrayView bytes)
{
    if (static_cast<uint64_t>(bytes.size()) != BlockSize(block))
        return false;
    const std::lock_guard guard(m_lock);
    if (!m_file->seek(static_cast<qint64>(block * BlockStateArray::BlockSize))
        || m_file->write(bytes.data(), bytes.size()) != bytes.size() || !m_file->flush())
        return false;
    m_states.MarkDone(block);
    return true;
}

void CBlockArrayFile::MarkDone(size_t block)
{
    const std::lock_guard guard(m_lock);
    m_states.MarkDone(block);
}

void CBlockArrayFile::StartAgain()
{
    const std::lock_guard guard(m_lock);
    m_states.Reset(BlockCount());
    m_next = 0;
}

BlockStateArray CBlockArrayFile::GetStates() const
{
    const std::lock_guard guard(m_lock);
    return m_states;
}

bool CBlockArrayFile::IsUnchanged() const
{
    const auto info = GetFileInfo(m_path);
    return info && info->IsSameFile(m_info) && info->size == m_info.size && info->modified == m_info.modified;
}
