#include "Common/ThemeLib/Wizard/CPathAnalyzer.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLoggingCategory>

#include <cerrno>

using namespace orv;

Q_LOGGING_CATEGORY(logCreation, "orv.creation")

QString CPathAnalyzer::FindProblem(uint64_t neededBytes) const
{
    const QString folder = GetParentPath(m_file);
    if (!IsFolder(folder))
        return Explain({.message = {}, .code = ENOENT});
    if (IsDiskAway(folder))
        return Str(111003, "“%1” lies on a drive that isn't connected.").arg(ToDisplayName(folder));
    if (!IsFolderWritable(folder))
        return Explain({.message = {}, .code = EACCES});
    const std::optional<DiskSpace> space = GetDiskSpace(folder);
    return space && space->free < neededBytes ? Explain({.message = {}, .code = ENOSPC}) : QString();
}

QString CPathAnalyzer::Explain(const Error& error) const
{
    qCWarning(logCreation) << m_file << error.code << error.message.c_str();
    switch (error.code) {
    case ENOENT:
        return Str(10390, "The output folder doesn't exist. Choose another");
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
        return Str(10395, "There isn't enough free space for the file. Choose");
    case EACCES:
    case EPERM:
    case EROFS:
        return Str(850, "This location can't be used. Choose another folder.");
    case ENAMETOOLONG:
        return Str(12019, "The name is too long. Enter a shorter name.");
    default:
        return Str(10388, "The file couldn't be created.");
    }
}
