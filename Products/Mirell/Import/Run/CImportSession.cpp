#include "Products/Mirell/Import/Run/CImportSession.h"

#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <cerrno>

using orv::Str;

void CImportSession::RequestStop()
{
    const std::lock_guard guard(m_lock);
    m_isStopping = true;
    m_changed.notify_all();
}

bool CImportSession::IsStopRequested() const
{
    const std::lock_guard guard(m_lock);
    return m_isStopping;
}

void CImportSession::SetPaused(bool isPaused)
{
    const std::lock_guard guard(m_lock);
    m_isPaused = isPaused;
    m_changed.notify_all();
}

void CImportSession::WaitWhilePaused()
{
    std::unique_lock lock(m_lock);
    m_changed.wait(lock, [this] { return !m_isPaused || m_isStopping; });
}

CImportSession::Progress CImportSession::GetProgress() const
{
    const std::lock_guard guard(m_lock);
    return m_progress;
}

void CImportSession::Begin()
{
    const std::lock_guard guard(m_lock);
    m_progress.files = int(items.size());
    for (const ImportItem& item : items)
        m_progress.bytes += 2 * item.size;
}

void CImportSession::SetCurrent(const DirEntryRefCountPtr& entry)
{
    const std::lock_guard guard(m_lock);
    m_progress.current = entry;
}

void CImportSession::AddBytesDone(uint64_t count)
{
    const std::lock_guard guard(m_lock);
    m_progress.bytesDone += count;
}

void CImportSession::AddFileDone()
{
    const std::lock_guard guard(m_lock);
    ++m_progress.filesDone;
}

void CImportSession::SetEnded()
{
    const std::lock_guard guard(m_lock);
    m_progress.hasEnded = true;
}

CImportSession::Outcome CImportSession::GetOutcome() const
{
    const std::lock_guard guard(m_lock);
    return m_outcome;
}

void CImportSession::AddImported(const DirEntryRefCountPtr& entry, const QString& folder, bool wasThere)
{
    const std::lock_guard guard(m_lock);
    (wasThere ? m_outcome.thereBefore : m_outcome.imported).Add(entry);
    if (!folder.isEmpty() && !m_outcome.folders.contains(folder))
        m_outcome.folders << folder;
}

void CImportSession::AddProblem(const QString& path, const QString& why, const QString& outcome)
{
    const std::lock_guard guard(m_lock);
    m_outcome.problems.push_back({orv::ToDisplayName(orv::GetFileNamePart(path)), why, outcome});
}

QString ExplainImportError(const orv::Error& error)
{
    switch (error.code) {
    case 0: // of a camera: a sentence for people
        return QString::fromStdString(error.message);
    case ENOSPC:
    case EDQUOT:
        return Str(59102, "The disk is full.");
    case ENOENT:
        return Str(59103, "The file isn't there any more.");
    case ENODEV:
        return Str(263001, "The folder isn't there any more.");
    case ESTALE:
        return Str(59104, "Another program changed the file meanwhile.");
    case EBADMSG:
        return Str(263002, "The new file didn't read back as it was written.");
    case EEXIST:
        return Str(263003, "Another program has put a file of this name");
    case EPERM:
        return Str(263006, "The file is protected.");
    case EACCES:
    case EROFS:
        return Str(263004, "Files can't be saved or deleted there.");
    default:
        return Str(263005, "It can't be read or written.");
    }
}
