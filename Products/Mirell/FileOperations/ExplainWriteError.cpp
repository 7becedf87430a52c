#include "Products/Mirell/FileOperations/ExplainWriteError.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/Utils/ResourceLibrary.h"

#include <cerrno>

using orv::Str;

QString ExplainWriteError(const orv::Error& error)
{
    switch (error.code) {
    case static_cast<int>(orv::MetaResult::Format):
        return Str(228017, "Files of this format are never changed.");
    case EACCES:
    case EPERM:
    case EROFS:
        return Str(59101, "The file is write-protected.");
    case ENOSPC:
    case EDQUOT:
        return Str(59102, "The disk is full.");
    case ENOENT:
        return Str(59103, "The file isn't there any more.");
    case EIO:
    case ENXIO:
    case ENODEV:
    case ENOTCONN:
        return Str(228023, "Its drive doesn't answer. Connect it, and try again.");
    case ESTALE:
        return Str(59104, "Another program changed the file meanwhile.");
    case EBUSY:
        return Str(228000, "The catalog is busy. Try it again later.");
    default:
        return Str(59105, "The file is damaged, or its format has no");
    }
}
