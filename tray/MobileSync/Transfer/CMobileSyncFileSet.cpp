#include "tray/MobileSync/Transfer/CMobileSyncFileSet.h"

#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

namespace {

orv::Result<> WriteAt(int file, uint64_t position, QByteArrayView bytes)
{
    for (qsizetype done = 0; done < bytes.size();) {
        const ssize_t count = pwrite(
            file, bytes.data() + done, static_cast<size_t>(bytes.size() - done), static_cast<off_t>(position) + done);
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0) {
            const int error = count == 0 ? ENOSPC : errno;
            return orv::Failure(std::string("write what a phone sends: ") + strerror(error), error);
        }
        done += count;
    }
    return {};
}

} // namespace

CMobileSyncFileSet::CMobileSyncFileSet(std::shared_ptr<const CIncomingFolder> incoming, CollisionResolution resolution)
    : m_incoming(std::move(incoming))
    , m_resolution(resolution)
{
}

CMobileSyncFileSet::~CMobileSyncFileSet()
{
    DeleteTemporaries();
}

void CMobileSyncFileSet::DeleteTemporaries()
{
    for (auto& [number, file] : m_files)
        if (!file.temporary.isEmpty())
            m_incoming->DeleteFile(std::exchange(file.temporary, {}));
}

void CMobileSyncFileSet::Skip()
{
    const std::lock_guard guard(m_lock);
    if (m_isFinalised)
        return;
    m_isSkipped = true;
    DeleteTemporaries();
}

// ---- what is announced

SyncCode CMobileSyncFileSet::AddFileMetadata(const FileTransferChunkMetadata& metadata)
{
    const std::lock_guard guard(m_lock);
    if (m_fileCount == 0 && metadata.fileCount <= MostFiles)
        m_fileCount = metadata.fileCount;
    if (metadata.fileCount != m_fileCount)
        return SyncCode::FileCount;
    if (metadata.fileNum > m_fileCount)
        return SyncCode::FileIndex;
    CReceivedFileName name;
    if (const SyncCode code = name.Set(metadata, m_incoming->SyncFolder()); code != SyncCode::Success)
        return code;
    if (const SyncCode code = CheckFile(metadata, name); code != SyncCode::Success)
        return code;
    if (!m_files.contains(metadata.fileNum))
        if (const SyncCode code = AddFile(metadata, name); code != SyncCode::Success)
            return code;
    return CheckBurst();
}

// Each chunk must say the same of its file.
SyncCode CMobileSyncFileSet::CheckFile(const FileTransferChunkMetadata& metadata, const CReceivedFileName& name) const
{
    if (metadata.chunkCount > MostChunks)
        return SyncCode::ChunkCount;
    if (metadata.chunkNum > metadata.chunkCount)
        return SyncCode::ChunkIndex;
    const auto known = m_files.find(metadata.fileNum);
    if (known == m_files.end()) {
        const bool isTaken = std::ranges::any_of(
            name.GetTargets(), [this](const QString& target) { return m_targets.contains(target); });
        return isTaken ? SyncCode::FileName : SyncCode::Success;
    }
    const FileTransferChunkMetadata& first = known->second.first;
    if (metadata.fileSize != first.fileSize)
        return SyncCode::FileSize;
    if (metadata.representation != first.representation)
        return SyncCode::Representation;
    if (metadata.burstFrameIndex != first.burstFrameIndex)
        return SyncCode::BurstFrameIndex;
    if (metadata.representativeFrame != first.representativeFrame)
        return SyncCode::RepresentativeFrame;
    if (metadata.filePath != first.filePath)
        return SyncCode::FilePath;
    if (metadata.fileNameSuffix != first.fileNameSuffix)
        return SyncCode::FileSuffix;
    if (metadata.fileName != first.fileName)
        return SyncCode::FileName;
    return metadata.chunkCount == first.chunkCount ? SyncCode::Success : SyncCode::ChunkCount;
}

SyncCode CMobileSyncFileSet::AddFile(const FileTransferChunkMetadata& metadata, const CReceivedFileName& name)
{
    const auto add = [&](const QString& temporary) {
        for (const QString& target : name.GetTargets())
            m_targets.insert(target);
        m_files.emplace(metadata.fileNum, File{.first = metadata, .name = name, .temporary = temporary});
        return SyncCode::Success;
    };
    if (m_isSkipped)
        return add({});

    const auto root = m_incoming->OpenSyncFolder();
    if (!root) {
        m_incoming->Failed(root.error());
        return SyncCode::CreatingPath;
    }
    for (const QString& target : name.GetTargets()) {
        const auto folder = root->OpenBelow(orv::GetParentPath(target), orv::CFolderHandle::Missing::Fail);
        if (!folder && folder.error().code != ENOENT) { // a file, or a link, which might lead anywhere
            m_incoming->Failed(folder.error());
            return SyncCode::CreatingPath;
        }
        if (m_resolution == CollisionResolution::Skip && folder
            && orv::FileExists(folder->GetPath(orv::GetFileNamePart(target)))) {
            m_isSkipped = true;
            DeleteTemporaries();
            return add({});
        }
    }
    if (const auto space = orv::GetDiskSpace(m_incoming->SyncFolder()); space && space->free < metadata.fileSize) {
        m_incoming->Failed({"no room for " + metadata.fileName.toStdString(), ENOSPC});
        return SyncCode::FileSize;
    }
    const auto temporary = m_incoming->CreateFile();
    if (!temporary) {
        m_incoming->Failed(temporary.error());
        return SyncCode::CreatingTempFile;
    }
    return add(*temporary);
}

// Once all frames are known, one of them stands for the burst.
SyncCode CMobileSyncFileSet::CheckBurst() const
{
    if (m_files.size() < m_fileCount)
        return SyncCode::Success;
    bool isBurst = false;
    uint32_t representative = 0;
    for (const auto& [number, file] : m_files) {
        isBurst |= file.first.burstFrameIndex != 0;
        if (!file.first.representativeFrame)
            continue;
        if (representative && representative != file.first.burstFrameIndex)
            return SyncCode::TooManyRepresentativeFrames;
        representative = file.first.burstFrameIndex;
    }
    return isBurst && !representative ? SyncCode::RepresentativeFrameRequired : SyncCode::Success;
}

// ---- what comes

SyncCode CMobileSyncFileSet::WriteChunk(const FileTransferChunkMetadata& metadata, ChunkInProgress& chunk,
    QByteArrayView piece, bool isLast, FileSetChunkResult& result)
{
    QString temporary;
    {
        const std::lock_guard guard(m_lock);
        if (m_isSkipped) {
            result.isFileComplete = result.isFileSkipped = result.isSetComplete = true;
            return SyncCode::Success;
        }
        const auto file = m_files.find(metadata.fileNum);
        if (file == m_files.end())
            return SyncCode::FileIndex;
        if (file->second.isComplete) { // it comes again: nobody touches what is whole
            result.isFileComplete = true;
            result.isSetComplete = IsWhole();
            return SyncCode::Success;
        }
        temporary = file->second.temporary;
        ++file->second.writers;
    }
    const SyncCode written = WritePiece(metadata, chunk, piece, temporary);
    if (isLast && chunk.file) { // the disk begins while the phone sends the next one
        sync_file_range(chunk.file->handle(), 0, 0, SYNC_FILE_RANGE_WRITE);
        chunk.file.reset();
    }
    std::unique_lock guard(m_lock);
    File& file = m_files.at(metadata.fileNum);
    --file.writers;
    m_pieceWritten.notify_all();
    if (m_isSkipped) { // since this piece began
        result.isFileComplete = result.isFileSkipped = result.isSetComplete = true;
        return SyncCode::Success;
    }
    if (written != SyncCode::Success || !isLast)
        return written;

    if (!file.isComplete) {
        if (file.chunks.size() < metadata.chunkNum)
            file.chunks.resize(metadata.chunkNum);
        if (!file.chunks[metadata.chunkNum - 1])
            ++file.chunkCount;
        file.chunks[metadata.chunkNum - 1] = true;
        AddPart(file, metadata.firstByteIndex, metadata.firstByteIndex + chunk.written);
        if (file.chunkCount < file.first.chunkCount)
            return SyncCode::Success;
        const bool isWhole = file.parts.size() == 1 && file.parts.begin()->first == 0
            && file.parts.begin()->second == file.first.fileSize;
        if (!isWhole)
            return SyncCode::FileSize; // each chunk has come, and there are holes between them
        // One that comes twice at once would change the file's date after it got its name.
        m_pieceWritten.wait(guard, [&file] { return file.writers == 0; });
    }
    file.isComplete = result.isFileComplete = true;
    file.chunks = {};
    file.parts = {};
    result.isSetComplete = IsWhole();
    return SyncCode::Success;
}

SyncCode CMobileSyncFileSet::WritePiece(const FileTransferChunkMetadata& metadata, ChunkInProgress& chunk,
    QByteArrayView piece, const QString& temporary) const
{
    const uint64_t position = metadata.firstByteIndex + chunk.written;
    if (metadata.firstByteIndex > metadata.fileSize || chunk.written > metadata.fileSize - metadata.firstByteIndex
        || static_cast<uint64_t>(piece.size()) > metadata.fileSize - position)
        return SyncCode::TooMuchFileData;
    if (!chunk.file) {
        auto opened = m_incoming->OpenFile(temporary);
        if (!opened) {
            if (!IsSettled()) // else the phone has just skipped it
                m_incoming->Failed(opened.error());
            return SyncCode::WritingFile;
        }
        chunk.file = std::move(*opened);
    }
    if (const auto written = WriteAt(chunk.file->handle(), position, piece); !written) {
        m_incoming->Failed(written.error());
        return SyncCode::WritingFile;
    }
    chunk.written += static_cast<uint64_t>(piece.size());
    return SyncCode::Success;
}

void CMobileSyncFileSet::AddPart(File& file, uint64_t begin, uint64_t end)
{
    auto next = file.parts.upper_bound(end);
    while (next != file.parts.begin() && std::prev(next)->second >= begin) { // it touches
        --next;
        begin = std::min(begin, next->first);
        end = std::max(end, next->second);
        next = file.parts.erase(next);
    }
    file.parts[begin] = end;
}

// ---- how far it is

bool CMobileSyncFileSet::IsWhole() const
{
    return m_isSkipped
        || (m_fileCount != 0 && m_files.size() == m_fileCount
            && std::ranges::all_of(m_files, [](const auto& file) { return file.second.isComplete; }));
}

bool CMobileSyncFileSet::IsComplete() const
{
    const std::lock_guard guard(m_lock);
    return IsWhole();
}

bool CMobileSyncFileSet::IsSettled() const
{
    const std::lock_guard guard(m_lock);
    return m_isSkipped || m_isFinalised;
}

QStringList CMobileSyncFileSet::ListFinalPaths(Skipped skipped) const
{
    const std::lock_guard guard(m_lock);
    QStringList paths;
    for (const auto& [number, file] : m_files)
        if (!m_isSkipped || skipped == Skipped::With)
            for (const QString& way : m_isSkipped ? file.name.GetTargets() : file.finalWays)
                paths.append(orv::PathCombine(m_incoming->SyncFolder(), way));
    return paths;
}
