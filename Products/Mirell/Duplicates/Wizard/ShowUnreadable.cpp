#include "Products/Mirell/Duplicates/Wizard/ShowUnreadable.h"

#include "Common/Platform/FileName.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Duplicates/Engine/CDFinder.h"
#include "Products/Mirell/FileOperations/CImageProcessingErrorLog.h"

using orv::Str;

void ShowUnreadable(QWidget* owner, const CDFinder& finder)
{
    CImageProcessingErrorLog log;
    for (const QString& path : finder.GetUnreadable())
        log.AddEntry({orv::ToDisplayName(path), Str(282018, "It couldn't be read"), Str(282019, "It wasn't compared")});
    log.Show(owner, Str(282017, "Files that weren't compared"));
}
