#include "Products/Mirell/View/CViewSaving.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/ClipboardImage.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/View/CAdvancing.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"

#include <QScopedValueRollback>
#include <QStandardPaths>

using namespace orv;
using namespace Qt::StringLiterals;

CViewSaving::CViewSaving(IViewerHost& host)
    : CViewerFeature(host)
    , m_view(host.Get<CViewMode>().View())
{
    const auto canSave = [this](CmdUI& ui) {
        const DirEntryRefCountPtr entry = Listing().GetCurrent();
        ui.enabled = entry && m_view.GetPage().formatId != 0 && !entry->IsMedia() && !entry->IsDocumentFormat()
            && !Listing().IsCurrentGone() && !m_isSaving;
    };
    On(
        Cmd::SavePictureAs, [this] { SaveImage(false); }, canSave);
    // Without a question only what has been saved here before: other pictures would lose by being encoded anew.
    On(
        Cmd::SavePicture, [this] { SaveImage(m_lastSaved == Listing().GetCurrent()); }, canSave);
}

// Asks with the choices of last time, unless it is silent.
bool CViewSaving::Save(SaveAsParams& params)
{
    const QScopedValueRollback saving(m_isSaving, true);
    const auto staying = Listing().Stay();
    m_host.Get<CAdvancing>().Stop();
    const auto options = m_host.GetOptions()->Get<CFileOperationOptions>();
    const bool asks = params.mode == SaveAsMode::Ask;
    params.owner = &Frame();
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

void CViewSaving::SaveImage(bool silent)
{
    const DirEntryRefCountPtr source = Listing().GetCurrent();
    SaveAsParams params;
    params.mode = silent ? SaveAsMode::AskWhenNeeded : SaveAsMode::Ask;
    params.sourcePath = source->GetPath();
    params.page = m_view.GetPage().page;
    params.crop = m_view.GetSelection();
    params.originals = &m_host.GetDataManager()->GetOriginalsController();
    params.keepOriginal = !params.crop.isEmpty(); // what is cut away can be brought back
    if (!Save(params))
        return;
    const DirEntryRefCountPtr saved = m_lastSaved = m_host.GetDataManager()->GetEntryForPath(params.targetPath);
    if (!saved)
        return;
    m_view.ClearSelection();
    BroadcastDirEntriesReplaced(CDirRefTable({saved}));
    if (Listing().GetEntries().Find(saved) >= 0)
        Listing().OnFilesChanged(CDirRefTable({saved}));
    Listing().Insert(saved);
    Listing().GoTo(Listing().GetEntries().Find(saved)); // it is what people want to see now

    Frame().Workers().Start(
        u"Catalog a saved file"_s, [this, port = Frame().Port(), source, saved, keeps = params.keepCatalogData](auto&) {
            saved->ClearScanTime();
            bool isDone = true;
            if (saved == source && !keeps)
                isDone = CMetadataUtility::ClearCatalogMetadata(saved);
            else if (saved != source && keeps && CMetadataUtility::TakesCatalogMetadata(source)
                && CMetadataUtility::TakesCatalogMetadata(saved))
                isDone = CMetadataUtility::CopyCatalogMetadata(source, saved);
            port.Post([this, saved, isDone] {
                m_host.OnDirEntriesChanged(CDirRefTable({saved}));
                if (!isDone)
                    MirellMessageBox(&Frame(), Str(122819, "The picture is saved, but the catalog didn't"));
            });
        });
}

void CViewSaving::SaveClipboardImage(const QImage& picture)
{
    static QString s_folder; // of the last one
    const QString folder = !s_folder.isEmpty() ? s_folder
        : Listing().GetCurrent()               ? GetParentPath(Listing().GetCurrent()->GetPath())
                                               : QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
    m_host.Get<CAdvancing>().Stop();
    const QString path = [&] {
        const auto staying = Listing().Stay();
        return SaveClipboardImageAs(&Frame(), *m_host.GetOptions(), picture, folder);
    }();
    if (path.isEmpty())
        return;
    s_folder = GetParentPath(path);
    Listing().OpenFiles({path}, CViewerListing::Placement::BeforeCurrent);
}
