// Saving the picture that the Viewer shows, or the one of the clipboard.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/ClipboardImage.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/Viewer.h"

#include <QScopedValueRollback>
#include <QStandardPaths>

using namespace orv;
using namespace Qt::StringLiterals;

void Viewer::TakeSavingCommands()
{
    const auto canSave = [this](CmdUI& ui) {
        const DirEntryRefCountPtr entry = GetCurrentEntry();
        ui.enabled = entry && m_view->GetPage().formatId != 0 && !entry->IsMedia() && !entry->IsDocumentFormat()
            && !m_isCurrentGone && !m_isSaving;
    };
    On(
        Cmd::SavePictureAs, [this] { SaveImage(false); }, canSave);
    // Without a question only what has been saved here before: other pictures would lose by being encoded anew.
    On(
        Cmd::SavePicture, [this] { SaveImage(m_lastSaved == GetCurrentEntry()); }, canSave);
}

// Asks with the choices of last time, unless it is silent.
bool Viewer::Save(SaveAsParams& params)
{
    const QScopedValueRollback saving(m_isSaving, true);
    StopAdvancing();
    const auto options = GetOptions()->Get<CFileOperationOptions>();
    const bool asks = params.mode == SaveAsMode::Ask;
    params.owner = this;
    if (asks) {
        params.embedProfile = options->saveAsEmbedColorProfile;
        params.keepMetadata = options->saveAsPreserveMetadata;
        params.keepCatalogData = options->saveAsPreserveDBInfo;
    }
    if (!SaveImageAs(params))
        return false;
    if (asks) {
        options->saveAsEmbedColorProfile = params.embedProfile;
        options->saveAsPreserveMetadata = params.keepMetadata;
        options->saveAsPreserveDBInfo = params.keepCatalogData;
    }
    options->openFolder = GetParentPath(params.targetPath);
    return true;
}

void Viewer::SaveImage(bool silent)
{
    const DirEntryRefCountPtr source = GetCurrentEntry();
    SaveAsParams params;
    params.mode = silent ? SaveAsMode::AskWhenNeeded : SaveAsMode::Ask;
    params.sourcePath = source->GetPath();
    params.page = m_view->GetPage().page;
    params.crop = m_view->GetSelection();
    if (!params.crop.isEmpty()) // what is cut away can be brought back
        params.originals = &GetDataManager()->GetOriginalsController();
    if (!Save(params))
        return;
    const DirEntryRefCountPtr saved = m_lastSaved = GetDataManager()->GetEntryForPath(params.targetPath);
    if (!saved)
        return;
    m_view->ClearSelection();
    BroadcastDirEntriesReplaced(CDirRefTable({saved}));
    if (m_listing.Find(saved) >= 0) {
        OnFilesChanged(CDirRefTable({saved}));
    } else { // it stands behind the one it came from, and is what people want to see now
        CDirRefTable listing = m_listing;
        listing.InsertAt(m_currentIndex + 1, saved);
        SetListing(listing, m_currentIndex);
    }
    GoToItem(m_listing.Find(saved));

    Workers().Start(
        u"Catalog a saved file"_s, [this, port = Port(), source, saved, keeps = params.keepCatalogData](auto&) {
            saved->ClearScanTime();
            bool isDone = true;
            if (saved == source && !keeps)
                isDone = CMetadataUtility::ClearCatalogMetadata(saved);
            else if (saved != source && keeps && CMetadataUtility::TakesCatalogMetadata(source)
                && CMetadataUtility::TakesCatalogMetadata(saved))
                isDone = CMetadataUtility::CopyCatalogMetadata(source, saved);
            port.Post([this, saved, isDone] {
                OnDirEntriesChanged(CDirRefTable({saved}));
                if (!isDone)
                    MirellMessageBox(this, Str(122819, "The picture is saved, but the catalog didn't"));
            });
        });
}

void Viewer::SaveClipboardImage(const QImage& picture)
{
    static QString s_folder; // of the last one
    const QString folder = !s_folder.isEmpty() ? s_folder
        : GetCurrentEntry()                    ? GetParentPath(GetCurrentEntry()->GetPath())
                                               : QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
    const QScopedValueRollback saving(m_isSaving, true);
    StopAdvancing();
    const QString path = SaveClipboardImageAs(this, *GetOptions(), picture, folder);
    if (path.isEmpty())
        return;
    s_folder = GetParentPath(path);
    OpenFiles({path}, Placement::BeforeCurrent);
}
