#include "Products/Mirell/FileOperations/ClipboardImage.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"

using namespace orv;
using namespace Qt::StringLiterals;

QString SaveClipboardImageAs(QWidget* owner, COptions& options, CDataManager& dataManager, const QImage& picture,
    const QString& folder, const QString& title, QString name)
{
    const auto settings = options.Get<CFileOperationOptions>();
    SaveAsParams params;
    params.owner = owner;
    params.pixels = FromQImage(picture);
    params.title = title.isEmpty() ? Str(644, "Save picture from clipboard") : title;
    params.optionsPrefix = u"ClipboardSaveOptions"_s;
    params.showKeepMetadata = params.showKeepCatalogData = false;
    params.originals = &dataManager.GetOriginalsController(); // the stars of a picture that it replaces aren't its own

    if (name.isEmpty())
        name = Str(963, "Clipboard.png");
    const auto lastFormat = static_cast<uint32_t>(settings->saveClipFormatID.Get());
    if (const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(lastFormat)) {
        params.targetFormat = lastFormat;
        name = ReplaceFileExtension(name, format->extensions.value(0));
    }
    params.targetPath = MakeUniqueFileName(PathCombine(folder, name), settings->renameSeparator.Get());
    // It lies in no file, and a screenshot can't be taken again: after a failure people choose another place.
    while (!SaveImageAs(params))
        if (params.error == PlugInCancelled || !params.pixels || !GetSaveDialogs())
            return {};
    settings->saveClipFormatID = static_cast<int>(params.targetFormat);
    return params.targetPath;
}

QString GetFolderForPictures(const DirEntryRefCountPtr& shown)
{
    return shown && shown->GetFolderKind() == FolderKind::FileSystem ? shown->GetPath()
                                                                     : GetKnownFolder(KnownFolder::Pictures);
}

void PasteImage(IBrowser& browser, const QImage& picture, const DirEntryRefCountPtr& folder)
{
    if (picture.isNull())
        return ShowScreenMessage(browser.GetFrameWnd(), Str(129005, "There is no picture to paste"));
    browser.GetFrameWnd()->Port().Post([&browser, picture, folder, choice = IFileList::GetChoiceIn(&browser)] {
        const QString path = SaveClipboardImageAs(browser.GetFrameWnd(), *browser.GetOptions(),
            *browser.GetDataManager(), picture, GetFolderForPictures(folder));
        if (path.isEmpty())
            return;
        const CDirRefTable saved({browser.GetDataManager()->GetEntryForPath(path)});
        saved[0]->ClearScanTime(); // it may have taken the place of another one
        BroadcastDirEntriesReplaced(saved);
        if (IFileList* list = browser.GetFileListController())
            list->SelectResults(saved, choice);
        if (const auto& tell = BrowseHost().OnDirEntriesAdded)
            tell(saved);
    });
}
