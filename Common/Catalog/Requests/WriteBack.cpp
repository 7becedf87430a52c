#include "Common/Catalog/Requests/WriteBack.h"

#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

#include <fcntl.h>

void StartWritingBack(const QString& catalogFolder)
{
    // The tables' locks belong to their own descriptors: they outlive these.
    for (orv::CFolderReader folder(catalogFolder); folder.Next();)
        if (folder.Kind() == orv::FileKind::File)
            if (const auto file = orv::OpenFile(orv::PathCombine(catalogFolder, folder.Name())))
                sync_file_range((*file)->handle(), 0, 0, SYNC_FILE_RANGE_WRITE);
}
