// Manage makes one picture of several files: a focus stack, or an HDR merge with a style.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/MergePictures/Commands.h"
#include "Products/Mirell/MergePictures/HDRManageDialog.h"
#include "Products/Mirell/MergePictures/MergeFiles.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/SubModes/SavedPictures.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int MostPictures = 50;

class CMergeFeature final : public IManageFeature {
public:
    explicit CMergeFeature(IManageHost& host)
        : m_host(host)
    {
        for (const auto& [id, method] :
            {std::pair{Cmd::FocusStackFiles, BlendMethod::Focus}, {Cmd::HdrMergeFiles, BlendMethod::HDR}})
            On(
                id, [this, method = method] { Merge(method); },
                [this](CmdUI& ui) {
                    const CSelectionProperties selection = m_host.GetSelectionProperties(EntrySource::ItemSelection);
                    ui.enabled = selection.allImages && selection.count >= 2 && selection.count <= MostPictures;
                });
    }

private:
    void Merge(BlendMethod method)
    {
        const CBackgroundEngine::CHold backgroundRests; // all cores are for this
        const bool isHDR = method == BlendMethod::HDR;
        const QString title = isHDR ? Str(32966, "HDR merge") : Str(32965, "Focus stack");
        const CDirRefTable files = m_host.GetEntries(EntrySource::ItemSelection);
        m_choice = IFileList::GetChoiceIn(&m_host);
        std::optional<PicturesToMerge> loaded = Work<PicturesToMerge>(title, Str(32589, "Opening pictures…"),
            [&](const Progress& progress) { return LoadPicturesToMerge(files, progress); });
        if (!loaded)
            return;
        std::optional<LayerFusion::ToneStyle> style;
        if (isHDR) {
            HDRManageDialog dialog(m_host.GetFrameWnd(), loaded->pictures);
            if (dialog.exec() != QDialog::Accepted)
                return;
            style = dialog.GetStyle();
        }
        bool isStyled = true;
        const auto merge = [&](const Progress& progress) {
            Result<MergedPicture> merged = MergePictures(std::exchange(loaded->pictures, {}), method, progress);
            if (merged && style) {
                const CDIBPtr styled = style->apply(merged->picture, progress);
                isStyled = bool(styled);
                merged->picture = styled ? styled : merged->picture;
            }
            return merged;
        };
        const auto merged = Work<MergedPicture>(title, Str(32602, "Merging pictures…"), merge);
        if (!merged)
            return;
        if (!isStyled)
            Tell(title, Str(146063, "The pictures were merged, but the style “%1” failed.").arg(style->name));
        TellDoubtful(title, files, merged->doubtful);
        Save(title, merged->picture, *loaded, files[0], isHDR ? u"Mirell HDR"_s : Str(32973, "Focus stack"));
    }

    // Nothing when it was stopped or failed, which the person knows then.
    template<typename Value>
    std::optional<Value> Work(
        const QString& title, const QString& text, const std::function<Result<Value>(const Progress&)>& work)
    {
        Result<Value> made = Failure({});
        const auto outcome = CMirellMarqueeProgressDialog::Run(
            m_host.GetFrameWnd(), {.title = title, .text = text, .work = [&](MP_Callbacks& progress) {
                                       made = work(progress.GetProgressCallback());
                                       return true;
                                   }});
        if (outcome != ORV_ProgressMarqueeResult::Succeeded)
            return {};
        if (!made && !made.error().message.empty())
            Tell(title, QString::fromStdString(made.error().message));
        return made ? std::optional(std::move(*made)) : std::nullopt;
    }

    void Tell(const QString& title, const QString& text)
    {
        MirellMessageBox(m_host.GetFrameWnd(), text, MessageButtons::Ok, MessageIcon::Warning, {.title = title});
    }

    void TellDoubtful(const QString& title, const CDirRefTable& files, const std::vector<int>& doubtful)
    {
        QStringList names;
        for (const int index : doubtful)
            names << Str(146061, "“%1”").arg(files[index]->GetDisplayName());
        if (!names.isEmpty())
            Tell(title, Str(221043, "These pictures couldn't be matched to the others").arg(names.join(u", ")));
    }

    // Fifty pictures take minutes, and Escape is soon pressed.
    bool Discards(const QString& title)
    {
        return MirellMessageBox(m_host.GetFrameWnd(), Str(221045, "The merged picture isn't saved. Discard it?"),
                   MessageButtons::OkCancel, MessageIcon::Question,
                   {.action = Str(129062, "Discard"), .title = title, .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok
            || AreDialogsDismissed();
    }

    // A full disk doesn't cost the work: the person is asked again, for another place.
    void Save(const QString& title, const CDIBPtr& picture, const PicturesToMerge& sources,
        const DirEntryRefCountPtr& first, const QString& name)
    {
        SaveAsParams params;
        DirEntryRefCountPtr saved;
        do {
            params = {};
            params.pixels = picture;
            params.metadata = sources.metadata;
            params.exifOverrides.Add(ExifMetadataItem::Short(ExifTag::Orientation, uint16_t(sources.orientation)));
            params.initialFolder = GetParentPath(first->GetPath());
            params.targetPath = name;
            params.targetFormat = sources.format;
            params.originals = &m_host.GetDataManager()->GetOriginalsController();
            saved = SavePicture(m_host, params, {});
        } while (!saved && !AreDialogsDismissed() && (params.error != PlugInCancelled || !Discards(title)));
        if (!saved)
            return;
        m_host.BroadcastFileChanges({.added = CDirRefTable({saved})}, m_choice);
        AnnounceSavedPicture(m_host, first, saved, params.keepCatalogData);
    }

    IManageHost& m_host;
    uint64_t m_choice = 0; // of the list, when the work began
};

} // namespace

void JoinMergePictures()
{
    AddManageFeature<CMergeFeature>();
}
