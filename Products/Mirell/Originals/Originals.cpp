#include "Products/Mirell/Originals/Originals.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Originals/Commands.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <cstring>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

struct Wording {
    int title, action, askOne, askMany, failure;
};
constexpr Wording s_restoring{TextId(129058, "Restore originals"), TextId(129059, "Restore"),
    TextId(129060, "Restore the original of “%1”? The edited picture goes to the trash."),
    TextId(22118, "Restore the originals of %1 pictures?"),
    TextId(21512, "The original of “%1” couldn't be restored.")};
constexpr Wording s_discarding{TextId(129061, "Discard originals"), TextId(129062, "Discard"),
    TextId(129063, "Move the original of “%1” to the trash? The edits are final then."),
    TextId(129064, "Move the originals of %1 pictures to the trash? Their edits are final then."),
    TextId(129065, "The original of “%1” couldn't be moved to the trash, and stays.")};

using Treatment = Result<> (COriginalsController::*)(const DirEntryRefCountPtr&);

// False: cancelled.
bool ForEach(QWidget* owner, const QString& title, const CDirRefTable& entries,
    const std::function<void(const DirEntryRefCountPtr&)>& step)
{
    const auto work = [&](MP_Callbacks& progress) {
        for (int i = 0; i < entries.GetCount() && !progress.IsCancelled(); ++i) {
            progress.SetProgress(i, entries.GetCount());
            progress.SetText(entries[i]->GetDisplayName());
            step(entries[i]);
        }
        return true;
    };
    return CMirellMarqueeProgressDialog::Run(owner, {.title = title, .work = work, .letsType = true})
        == ORV_ProgressMarqueeResult::Succeeded;
}

CDirRefTable Treat(IBrowser& browser, const CDirRefTable& entries, const Wording& words, Treatment treat)
{
    QWidget* const frame = browser.GetFrameWnd();
    CDirRefTable edited, doubtful, done, failed;
    if (!ForEach(frame, Str(words.title), entries, [&](const DirEntryRefCountPtr& listed) {
            const DirEntryRefCountPtr entry = listed->IsLink() ? listed->GetLinkTarget() : listed;
            if (!entry || entry->IsRaw() || !COriginalsController::FindOriginal(*entry))
                return;
            edited.Add(entry);
            if (!COriginalsController::IsOriginalCertain(entry->GetPath()))
                doubtful.Add(entry);
        }))
        return {};
    if (edited.IsEmpty()) {
        MirellMessageBox(frame,
            entries.GetCount() == 1 ? Str(299, "There is no original of this picture.")
                                    : Str(129066, "None of these pictures has an original."),
            MessageButtons::Ok, MessageIcon::Information);
        return {};
    }
    const auto andMore = [](const CDirRefTable& pictures) {
        return pictures.GetCount() > 1 ? u' ' + Str(129067, "The same holds for %1 more.").arg(pictures.GetCount() - 1)
                                       : QString();
    };
    QString question = edited.GetCount() == 1 ? Str(words.askOne).arg(edited[0]->GetDisplayName())
                                              : Str(words.askMany).arg(edited.GetCount());
    if (!doubtful.IsEmpty())
        question += u"\n\n"_s
            + Str(129080, "“%1” was changed or renamed by another program: the original may show another picture.")
                  .arg(doubtful[0]->GetDisplayName())
            + andMore(doubtful);
    if (MirellMessageBox(frame, question, MessageButtons::OkCancel, MessageIcon::Warning,
            {.action = Str(words.action), .title = Str(words.title), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return {};

    COriginalsController& originals = browser.GetDataManager()->GetOriginalsController();
    QString reason; // of the first failure
    ForEach(frame, Str(words.title), edited, [&](const DirEntryRefCountPtr& entry) {
        const CPictureTurn turn(entry);
        const Result<> treated = (originals.*treat)(entry);
        if (!treated && failed.IsEmpty() && treated.error().code > 0)
            reason = u' '
                + Str(129081, "The system says: %1.").arg(QString::fromLocal8Bit(std::strerror(treated.error().code)));
        (treated ? done : failed).Add(entry);
        entry->ClearScanTime();
    });
    if (!done.IsEmpty())
        BroadcastDirEntriesReplaced(done);
    if (!failed.IsEmpty())
        MirellMessageBox(frame, Str(words.failure).arg(failed[0]->GetDisplayName()) + reason + andMore(failed),
            MessageButtons::Ok, MessageIcon::Error);
    return done;
}

class COriginalsInManage final : public IManageFeature {
public:
    explicit COriginalsInManage(IManageHost& host)
    {
        const auto hasAny = [&host](CmdUI& ui) {
            const CSelectionProperties selection = host.GetSelectionProperties(EntrySource::ItemSelection);
            const bool hasOthers = selection.hasPictures && !selection.hasRaw; // layered ones, which only Edit writes
            ui.enabled = (selection.hasEncodable || hasOthers) && selection.hasFileSystemItems;
        };
        On(
            Cmd::RestoreOriginal, [&host] { RestoreOriginals(host, host.GetEntries(EntrySource::ItemSelection)); },
            hasAny);
        On(
            Cmd::DiscardOriginal,
            [&host] {
                Treat(host, host.GetEntries(EntrySource::ItemSelection), s_discarding,
                    &COriginalsController::DiscardOriginal);
            },
            hasAny);
    }
};

class COriginalsInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit COriginalsInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::RestoreOriginal,
            [this] {
                const auto staying = Listing().Stay();
                const CDirRefTable current({Listing().GetCurrent()});
                if (!RestoreOriginals(m_host, current).IsEmpty())
                    Listing().OnFilesChanged(current);
            },
            [this](CmdUI& ui) {
                const DirEntryRefCountPtr file = Listing().GetCurrentFile();
                ui.enabled = file && IsStillPicture(*file) && !file->IsRaw();
            });
    }
};

} // namespace

CDirRefTable RestoreOriginals(IBrowser& browser, const CDirRefTable& entries)
{
    return Treat(browser, entries, s_restoring, &COriginalsController::RestoreOriginal);
}

void JoinOriginals()
{
    AddManageFeature<COriginalsInManage>();
    AddViewerFeature<COriginalsInView>();
}
