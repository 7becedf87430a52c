// A blank picture is written into the folder that a window shows, and opened in Edit.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Presets/CToolPreset.h"
#include "Common/RImage/OutputPage.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/NewPicture/CNewImageDlg.h"
#include "Products/Mirell/NewPicture/Commands.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Modes.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/SubModes/SavedPictures.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype LongestNameInBytes = 255;

// Null without memory.
std::shared_ptr<const DocumentState> MakeDocument(const CNewImageParams& values)
{
    const bool isDeep = values.bitDepth == 64 || values.bitDepth == 16;
    const CDIBPtr pixels = CDIBFactory::GetInstance()->GetDIB(values.width, values.height, isDeep ? 64 : 32);
    const QColor colour = values.isTransparent ? Qt::black : ToQColor(values.fillColour);
    if (!pixels
        || !IP_Fill(pixels, {uint8_t(colour.blue()), uint8_t(colour.green()), uint8_t(colour.red())},
            values.isTransparent ? 0 : 0xFFFF))
        return {};
    const int perMetre = qRound(values.pixelsPerInch / 0.0254);
    pixels->SetResolution(perMetre, perMetre);
    CEMMultiLayerManager document;
    document.SetPixelFormat(values.bitDepth == 16 ? FormatGray16 : pixels->GetPixelFormat());
    return document.InsertLayer(pixels) == 0 ? std::make_shared<const DocumentState>(document.GetState()) : nullptr;
}

// Nothing when it was cancelled or failed; the person knows.
DirEntryRefCountPtr CreatePicture(IBrowser& browser, const DirEntryRefCountPtr& folder)
{
    QWidget* const frame = browser.GetFrameWnd();
    const QString title = Str(27868, "New picture");
    const auto waitFor = [&](const std::function<bool()>& work) {
        return CMirellMarqueeProgressDialog::Run(
                   frame, {.title = title, .text = title, .work = [&](auto&) { return work(); }, .canCancel = false})
            == ORV_ProgressMarqueeResult::Succeeded;
    };
    const auto refuse = [&](const QString& why) {
        MirellMessageBox(frame, why, MessageButtons::Ok, MessageIcon::Warning, {.title = title});
        return DirEntryRefCountPtr();
    };
    if (!folder || folder->GetFolderKind() != FolderKind::FileSystem // a private one takes what is moved there
        || !waitFor([&] { return folder->CanCreateFiles(); }))
        return refuse(Str(27869, "New pictures can't be saved in this folder."));

    CNewImageDlg dialog(frame);
    const CNewImageParams& values = dialog.GetValues();
    SaveAsParams params;
    for (bool isAgreed = false; !isAgreed;) {
        if (dialog.exec() != QDialog::Accepted)
            return {};
        const QString name = AppendExtension(values.fileName.trimmed(), values.fileExtension).replace(u'/', u'_');
        params.targetPath = PathCombine(folder->GetPath(), name);
        if (name.toUtf8().size() > LongestNameInBytes)
            refuse(Str(27931, "The name is too long."));
        else
            isAgreed = !waitFor([&] { return FileExists(params.targetPath); })
                || MirellMessageBox(frame, name + Str(27871, " already exists. Replace it?"), MessageButtons::OkCancel,
                       MessageIcon::Warning,
                       {.action = Str(129014, "Replace"),
                           .title = Str(27870, "Replace file"),
                           .defaultAnswer = MessageAnswer::Cancel})
                    == MessageAnswer::Ok;
    }
    if (!waitFor([&] { return bool(params.document = MakeDocument(values)); }))
        return refuse(Str(27872, "The picture can't be created."));
    params.owner = frame;
    params.mode = SaveAsMode::AskWhenNeeded;
    params.originals = &browser.GetDataManager()->GetOriginalsController();
    SetResolution(params.exifOverrides, {values.pixelsPerInch, values.pixelsPerInch});
    if (!SaveImageAs(params))
        return {};
    const DirEntryRefCountPtr made = browser.GetDataManager()->GetEntryForPath(params.targetPath);
    if (made) {
        BroadcastFileChanges({.added = CDirRefTable({made})});
        BroadcastDirEntriesReplaced(CDirRefTable({made}));
    }
    return made;
}

class CNewPictureInManage final : public IManageFeature {
public:
    explicit CNewPictureInManage(IManageHost& host)
    {
        On(
            Cmd::NewPicture,
            [&host] {
                CModeFrameWnd& frame = *host.GetFrameWnd();
                if (const auto made = CreatePicture(host, host.GetSingleFolder());
                    made && MayOpenMode(AppMode::Edit, frame))
                    SwitchMode(frame.GetGroup(), AppMode::Edit, {.current = made});
            },
            [&host](CmdUI& ui) { ui.enabled = !host.GetSingleFolder().IsEmpty(); });
    }
};

class CNewPictureInEdit final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CNewPictureInEdit(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(Cmd::NewPicture, [this] { Create(); });
    }

private:
    void Create()
    {
        const DirEntryRefCountPtr made = [this] {
            const auto staying = Listing().Stay();
            return CreatePicture(m_host, Listing().GetFolder());
        }();
        if (!made)
            return;
        Listing().Insert(made);
        if (made == Listing().GetCurrent())
            Listing().Leave(LeaveReason::OtherPicture, [this, made] { m_host.SubMode().Load(made); });
        else
            Listing().GoTo(Listing().GetEntries().Find(made));
    }
};

} // namespace

void JoinNewPicture()
{
    AddManageFeature<CNewPictureInManage>();
    AddViewerFeature<CNewPictureInEdit>();
    RegisterToolPresets<CNewImageParams>({CORVPreset::PRESET_NEW_IMAGE, u"NewImage"_s});
}
