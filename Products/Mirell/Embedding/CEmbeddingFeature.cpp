// What only the catalog knows goes into the pictures' files, on request and when the program is closed; and what files
// say of themselves is taken out of them.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CVirtualFolder.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/EmbedCatalogData.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Faces/FaceRegions.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/RImage/WriteMetadata.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Embedding/CEmbedDialog.h"
#include "Products/Mirell/Embedding/Commands.h"
#include "Products/Mirell/Embedding/ForEachFile.h"
#include "Products/Mirell/Embedding/Reminder.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"

#include <QApplication>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr auto LastReminder = "OrvMetadataEmbedLastReminder";

bool IsOnNetwork(const IDirEntry& entry)
{
    const DirEntryRefCountPtr parent = entry.GetParent();
    const auto folder = parent ? parent->GetFolder() : nullptr;
    return folder && folder->GetVolumeType(*parent) == orv::VolumeType::Remote;
}

// Files of such formats are never changed.
bool HasNoRoom(const orv::Error& error)
{
    return error.code == static_cast<int>(orv::MetaResult::Format);
}

class CEmbeddingFeature final : public IManageFeature {
public:
    explicit CEmbeddingFeature(IManageHost& host);

    bool MayClose() override;

private:
    [[nodiscard]] QWidget* Owner() const;
    [[nodiscard]] CDirRefTable GetSelectedFiles() const;
    [[nodiscard]] std::optional<PendingEntries> FindPending(const CDirRefTable* among) const;

    enum class WhenNothingWaits { Say, BeSilent };
    void Embed(const CDirRefTable* among, WhenNothingWaits whenNothing);
    void ForgetPending();
    void RemoveMetadata();

    IManageHost& m_host;
    CModeFrameWnd& m_frame = *m_host.GetFrameWnd();
};

CEmbeddingFeature::CEmbeddingFeature(IManageHost& host)
    : m_host(host)
{
    const auto takesValues = [&host](CmdUI& ui) {
        const CSelectionProperties selection = host.GetSelectionProperties(EntrySource::ItemSelection);
        ui.enabled = selection.hasFiles && !selection.allExcluded;
    };
    On(
        Cmd::EmbedSelected,
        [this] {
            const CDirRefTable selected = GetSelectedFiles();
            Embed(&selected, WhenNothingWaits::Say);
        },
        takesValues);
    On(Cmd::EmbedAll, [this] { Embed(nullptr, WhenNothingWaits::Say); });
    On(
        Cmd::ForgetPending, [this] { ForgetPending(); }, takesValues);
    On(
        Cmd::RemoveMetadata, [this] { RemoveMetadata(); }, takesValues);
}

QWidget* CEmbeddingFeature::Owner() const
{
    return m_frame.isVisible() ? &m_frame : QApplication::activeWindow(); // View may be closed in its place
}

CDirRefTable CEmbeddingFeature::GetSelectedFiles() const
{
    return m_host.GetEntries(EntrySource::ItemSelection).Filter([](const IDirEntry& entry) {
        return !entry.IsFolder();
    });
}

// Nothing: cancelled, or the catalog can't be asked.
std::optional<PendingEntries> CEmbeddingFeature::FindPending(const CDirRefTable* among) const
{
    std::optional<PendingEntries> pending;
    CDataManager& dataManager = *m_host.GetDataManager();
    const auto work = [&](MP_Callbacks& progress) {
        pending = among ? FindPendingEntries(dataManager, *among)
                        : FindPendingEntries(dataManager, [&] { return progress.IsCancelled(); });
        return pending.has_value();
    };
    const auto result = CMirellMarqueeProgressDialog::Run(Owner(),
        {.title = Str(21592, "Write into the files"), .text = Str(21590, "Looking for pictures…"), .work = work});
    if (result == ORV_ProgressMarqueeResult::Failed)
        MirellMessageBox(Owner(), Str(169100, "The catalog can't be read at the moment."));
    return result == ORV_ProgressMarqueeResult::Succeeded ? pending : std::nullopt;
}

void CEmbeddingFeature::Embed(const CDirRefTable* among, WhenNothingWaits whenNothing)
{
    std::optional<PendingEntries> pending = FindPending(among);
    if (!pending)
        return;
    CDirRefTable all = pending->ofCatalog;
    all.MergeNew(pending->ofFaces);
    const auto sayNothingWaits = [&] {
        if (whenNothing == WhenNothingWaits::Say)
            MirellMessageBox(Owner(), Str(21601, "There is nothing new to write into the files."), MessageButtons::Ok,
                MessageIcon::Information);
    };
    if (all.IsEmpty())
        return sayNothingWaits();
    orv::COptions& options = *m_host.GetOptions();
    if (CEmbedDialog(Owner(), options, all.GetCount(), among != nullptr).exec() != QDialog::Accepted)
        return;

    const auto chosen = options.Get<orv::CBrowserOptions>();
    const bool writesCatalog = chosen->embedORVMetadata, writesFaces = chosen->embedFaceData,
               writesNetwork = chosen->includeNetworkFiles;
    const bool writesSidecars = chosen->writeSidecarFiles;
    const auto* const service = Service<CPeopleService>();
    const auto people = service ? service->People() : nullptr;
    const auto embed = [=](const DirEntryRefCountPtr& entry, int /*index*/) -> orv::Result<> {
        const bool needsSidecar = entry->IsRaw() || (!entry->CanSave() && !orv::QueryMetadataSupport(entry->GetPath()));
        if ((!writesNetwork && IsOnNetwork(*entry)) || (!writesSidecars && needsSidecar))
            return {}; // as the person wants it; it goes on waiting
        const CPictureTurn turn(entry);
        if (!IsAsCataloged(*entry))
            return orv::Failure("it may be another picture now", ESTALE);
        if (writesCatalog && entry->IsMetadataPending()) {
            auto written = EmbedCatalogData(entry, writesSidecars ? IfNoRoom::UseSidecar : IfNoRoom::Fail);
            if (!written)
                return !writesSidecars && HasNoRoom(written.error()) ? orv::Result<>() : written;
        }
        MetadataValue value;
        if (writesFaces && people && entry->GetMetadata(MDSF_DB_FACEDATAPENDING, value, LoadMode::Loaded)
            && !people->WriteFacesIntoFile(entry))
            return orv::Failure("the faces couldn't be written");
        return {};
    };
    const auto explain = [](const orv::Error& error) {
        return error.code == ESTALE
            ? Str(228022, "Another program has changed it. Open its folder once, then write again.")
            : ExplainWriteError(error);
    };
    m_host.RunPaused([&] {
        BroadcastFileChanges({.changed = ForEachFile(Owner(),
                                  {.title = Str(228009, "Write into the files"),
                                      .failure = Str(228010, "Nothing was written; it still waits"),
                                      .files = all,
                                      .change = embed,
                                      .explain = explain}),
            .faces = FacesThere::AreKnown});
    });
}

void CEmbeddingFeature::ForgetPending()
{
    const CDirRefTable selected = GetSelectedFiles();
    orv::COptions& options = *m_host.GetOptions();
    if (selected.IsEmpty() || CClearEmbedPendingFlagsDialog(Owner(), options).exec() != QDialog::Accepted)
        return;
    const auto chosen = options.Get<orv::CBrowserOptions>();
    const auto forget = [&, ofCatalog = bool(chosen->clearMetadataPendingFlag),
                            ofFaces = bool(chosen->clearFaceDataPendingFlag)](MP_Callbacks&) {
        const auto pending = FindPendingEntries(*m_host.GetDataManager(), selected);
        bool isDone = pending && (!ofCatalog || SetMetadataPending(pending->ofCatalog, false));
        if (pending && ofFaces)
            for (const DirEntryRefCountPtr& entry : pending->ofFaces)
                isDone = SetFacesPending(entry, false) && isDone;
        return isDone;
    };
    const auto result = CMirellMarqueeProgressDialog::Run(
        Owner(), {.title = Str(228019, "Don't write into the files"), .work = forget, .canCancel = false});
    BroadcastFileChanges({.changed = selected, .faces = FacesThere::AreKnown});
    if (result != ORV_ProgressMarqueeResult::Succeeded)
        MirellMessageBox(Owner(), Str(124005, "The catalog didn't take the change."));
}

struct Removal {
    bool exif, own, ownOfCatalog, faces, facesOfCatalog;
};

// A sidecar also has what a camera file was developed with. That stays.
orv::Result<> RemoveFromSidecar(const QString& path, const Removal& removal)
{
    OrvMetadata gone;
    if (removal.own)
        for (const OwnKey key : {OwnKey::Caption, OwnKey::Date, OwnKey::Author, OwnKey::Rating, OwnKey::Tagged,
                 OwnKey::Notes, OwnKey::Keywords, OwnKey::Categories, OwnKey::Label, OwnKey::Collections})
            gone.Set(key, QStringList());
    if (removal.faces) {
        gone.Set(OwnKey::Regions, QStringList());
        gone.Set(OwnKey::ForeignRegions, QStringList());
    }
    return gone.IsEmpty() || ReadSidecar(path).isEmpty() ? orv::Result<>() : WriteSidecar(path, {.own = &gone});
}

orv::Result<> RemoveFromFile(const QString& path, const Removal& removal)
{
    const unsigned kinds = (removal.exif ? RemoveExif | RemoveIptc : 0U) | (removal.own ? RemoveOwn : 0U)
        | (removal.faces ? RemoveFaces : 0U);
    auto removed = RemoveFileMetadata(path, kinds);
    if (removed || !HasNoRoom(removed.error()))
        return removed;
    const auto ofSidecar = RemoveFromSidecar(path, removal);
    return removal.exif && ofSidecar ? removed : ofSidecar; // what the camera wrote stays in its file
}

// What the catalog still says of it waits to be written again; what goes from there, too, doesn't.
orv::Result<> RemoveFromCatalog(const DirEntryRefCountPtr& entry, const Removal& removal, CCatalogPeople* people)
{
    const CDirRefTable one({entry});
    bool done = true;
    if (removal.own) {
        if (removal.ownOfCatalog)
            done = CMetadataUtility::ClearCatalogMetadata(entry) && entry->SetLabel({}) && entry->SetTagged(false);
        done = SetMetadataPending(one, !(removal.ownOfCatalog && done)) && done;
    }
    if (removal.faces && people) {
        if (removal.facesOfCatalog)
            done
                = people->Faces().RemoveFacesOfFile(entry, {.manualToo = true, .searchAgain = false, .markFile = false})
                && done;
        done = SetFacesPending(entry, !removal.facesOfCatalog) && done;
    }
    return done ? orv::Result<>() : orv::Result<>(orv::Failure("the catalog didn't take it", EBUSY));
}

void CEmbeddingFeature::RemoveMetadata()
{
    const CDirRefTable selected = GetSelectedFiles();
    orv::COptions& options = *m_host.GetOptions();
    if (selected.IsEmpty() || CRemoveMetadataDialog(Owner(), options).exec() != QDialog::Accepted
        || MirellMessageBox(Owner(), Str(22483, "Remove the chosen metadata from the selected files?"),
               MessageButtons::OkCancel, MessageIcon::Warning,
               {.action = Str(228011, "Remove"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    const Removal removal = [&] {
        const auto chosen = options.Get<orv::CBrowserOptions>().Lock();
        return Removal{chosen->removeExifandIPTC, chosen->removeORVMetadata, chosen->removeORVMetadataFromDB,
            chosen->removeORVFaceData, chosen->removeORVFaceDataFromDB};
    }();
    const auto* const service = Service<CPeopleService>();
    const auto people = service ? service->People() : nullptr;
    const auto remove = [=](const DirEntryRefCountPtr& listed, int /*index*/) -> orv::Result<> {
        const DirEntryRefCountPtr entry = listed->IsLink() ? listed->GetLinkTarget() : listed;
        if (!entry)
            return orv::Failure("the link leads nowhere", ENOENT);
        const CPictureTurn turn(entry);
        FollowOthers(CDirRefTable({entry})); // once it is written, nothing tells whose record it has
        const auto removed = RemoveFromFile(entry->GetPath(), removal);
        if (!removed && !HasNoRoom(removed.error())) // else the sidecar has lost the rest
            return removed;
        const auto noted = CMetadataUtility::TakesCatalogMetadata(entry)
            ? RemoveFromCatalog(entry, removal, people.get())
            : orv::Result<>();
        entry->GetWidth(LoadMode::FileAndStore); // reads all of it again
        return noted ? removed : noted;
    };
    m_host.RunPaused([&] {
        BroadcastFileChanges({.changed = ForEachFile(Owner(),
                                  {.title = Str(22360, "Remove metadata"),
                                      .failure = Str(228016, "The file keeps its metadata"),
                                      .files = selected,
                                      .change = remove})});
    });
}

// The last Manage window closes: what only the catalog knows may go into the files now.
bool CEmbeddingFeature::MayClose()
{
    const auto options = m_host.GetOptions()->Get<orv::CBrowserOptions>();
    const bool isLast = std::ranges::none_of(QApplication::topLevelWidgets(),
        [this](const QWidget* window) { return window != &m_frame && dynamic_cast<const IManageHost*>(window); });
    if (options->dontShowEmbedORVInfo || !isLast || !m_host.GetDataManager()->IsConnected())
        return true;
    const orv::RegKey key(orv::RegRoot::User, options->GetKeyPath());
    const auto seconds = static_cast<qint64>(key.GetQWORD(QLatin1String(LastReminder)));
    const QDateTime now = QDateTime::currentDateTimeUtc(),
                    last = seconds ? QDateTime::fromSecsSinceEpoch(seconds, Qt::UTC) : QDateTime();
    const bool isDue
        = IsReminderDue(static_cast<ReminderInterval>(static_cast<int>(options->metadataEmbedTimeInterval)), last, now);
    if (isDue)
        Embed(nullptr, WhenNothingWaits::BeSilent);
    if (isDue || !last.isValid())
        key.SetQWORD(QLatin1String(LastReminder), static_cast<uint64_t>(now.toSecsSinceEpoch()));
    return true;
}

} // namespace

void JoinEmbedding()
{
    AddManageFeature<CEmbeddingFeature>();
}
