#include "Products/Mirell/DevelopMode/CDevelopSaving.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDevelopedMarks.h"
#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Settings/CEditModeOptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/DevelopScope.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopMode/CDevelopMode.h"
#include "Products/Mirell/Edit/EditSource.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/SubModes/Commands.h"
#include "Products/Mirell/SubModes/SavedPictures.h"

#include <QDateTime>
#include <QGuiApplication>
#include <QPointer>
#include <QRegularExpression>
#include <QSessionManager>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

Progress Reporting(MP_Callbacks& progress)
{
    return [&progress](int done, int total) {
        progress.SetPos(done, total);
        return !progress.IsCancelled();
    };
}

QString NowForNames()
{
    return QLocale().toString(QDateTime::currentDateTime(), u"yyyy-MM-dd HH:mm:ss");
}

QString WithoutMark(const QString& snapshot) // of the one that is shown
{
    return snapshot.startsWith(u'>') ? snapshot.sliced(1) : snapshot;
}

// Of two that have one name, the second gets a number, and each window may take another one for the second.
bool IsSameSnapshot(const QString& one, const QString& other)
{
    static const QRegularExpression s_numbers(uR"(( \(\d+\))+$)"_s);
    const auto nameOf = [](const QString& text) { return WithoutMark(text.section(u'<', 0, 0)).remove(s_numbers); };
    const auto settingsOf = [](const QString& text) { return QStringView(text).mid(text.indexOf(u'<')); };
    return nameOf(one) == nameOf(other) && settingsOf(one) == settingsOf(other);
}

// Another window, program or computer may have worked on the picture since we read it. What would be overwritten stays
// as snapshots.
QStringList JoinWithOthers(QStringList own, const IDirEntry& file, const CDevelopMode::Source& known, bool hasSettings)
{
    for (const QString& snapshot : file.GetSnapshots(LoadMode::File)) {
        // Not by its name alone: two windows both propose "Snapshot 1".
        const auto isIt = [&](const QString& other) { return IsSameSnapshot(snapshot, other); };
        if (std::ranges::none_of(known.snapshots, isIt) && std::ranges::none_of(own, isIt))
            own << WithoutMark(snapshot);
    }
    if (const QString stored = hasSettings ? CImageProxyUtil::GetSettings(file) : QString();
        !stored.isEmpty() && stored != known.settings)
        own << Str(150268, "From elsewhere, %1").arg(NowForNames()) + stored;
    return own;
}

// Others may also have written only texts into the file.
bool ShowsAnotherPicture(const DirEntryRefCountPtr& file, const CDIBPtr& opened, const Progress& progress)
{
    const auto now = CImageProxyUtil::Load(file, progress);
    return now && ToQImage(now->source.pixels) != ToQImage(opened);
}

} // namespace

CDevelopSaving::CDevelopSaving(IViewerHost& host)
    : CViewerFeature(host)
    , m_mode(host.Get<CDevelopMode>())
    , m_session(m_mode.Session())
{
    On(
        Cmd::SavePicture, [this] { Save(); }, [this](CmdUI& ui) { ui.enabled = m_session.IsModified(); });
    On(
        Cmd::SavePictureAs, [this] { SaveAs(); }, [this](CmdUI& ui) { ui.enabled = m_session.IsOpen(); });
    connect(qGuiApp, &QGuiApplication::commitDataRequest, this, &CDevelopSaving::Rescue, Qt::DirectConnection);
    RescueWithoutDisplay([saving = QPointer<CDevelopSaving>(this)] {
        if (saving)
            saving->Rescue();
    });
}

Development CDevelopSaving::GetDevelopment() const
{
    const DevelopPicture& picture = m_session.GetPicture();
    const CDevelopParams untouched(picture.raw ? CDevelopParams::Defaults::Raw : CDevelopParams::Defaults::Plain);
    const QStringList snapshots = m_session.Snapshots().SaveSnapshots();
    const bool isTakenBack = AreStoredAlike(m_session.GetParams(), untouched);
    return {.settings = isTakenBack ? QString() : SerializeDevelopParams(m_session.GetParams()),
        .snapshots = snapshots,
        .source = {picture.source, picture.raw, m_mode.GetSource().profile},
        .variant = m_host.GetOptions()->Get<CDevelopModeOptions>()->alwaysGenerateRIPs ? Development::Variant::Now
                                                                                       : Development::Variant::Later};
}

// Also those that were saved since the picture was opened, by another window or program. `isAnother`: the settings go
// to pixels that nobody has seen here.
bool CDevelopSaving::ConfirmLosingEdits(bool& isAnother)
{
    const DirEntryRefCountPtr file = m_mode.GetFile();
    bool losesEdits = false;
    const auto look
        = [&, known = m_mode.GetSource().file, opened = m_session.GetPicture().source](MP_Callbacks& progress) {
              const QString path = file->GetPath();
              const auto now = GetFileInfo(path);
              const bool isChanged = now && !(known && known->IsStill(*now));
              losesEdits = CImageProxyUtil::HasEdits(*file)
                  || (isChanged && file->CanSave() && COriginalsController::HasOriginal(path)
                      && !CDevelopOutputController::IsAsWritten(path));
              isAnother = isChanged && known && !losesEdits && ShowsAnotherPicture(file, opened, Reporting(progress));
              return true;
          };
    if (CMirellMarqueeProgressDialog::Run(&Frame(),
            {.title = Str(21865, "Develop"),
                .text = Str(129011, "Waiting for the disk…"),
                .work = look,
                .canCancel = false,
                .letsType = true})
        != ORV_ProgressMarqueeResult::Succeeded)
        return false;
    if (isAnother)
        return MirellMessageBox(&Frame(),
                   Str(150270,
                       "“%1” shows another picture than when you opened it. That newer one gets your settings. “Save "
                       "as” keeps what you see here.")
                       .arg(file->GetDisplayName()),
                   MessageButtons::OkCancel, MessageIcon::Warning,
                   {.action = CommandName(Cmd::SavePicture), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok;
    return !losesEdits
        || MirellMessageBox(&Frame(),
               Str(150208,
                   "“%1” was changed in Edit or another program. The developed picture is made from the original, "
                   "without those changes.")
                   .arg(file->GetDisplayName()),
               MessageButtons::OkCancel, MessageIcon::Warning,
               {.action = Str(129014, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

bool CDevelopSaving::Save()
{
    m_session.Settle();
    if (!m_session.IsModified())
        return true;
    const auto staying = Listing().Stay();
    const DirEntryRefCountPtr file = m_mode.GetFile();
    const bool hasSettings = m_session.HasUnsavedSettings();
    bool isAnother = false;
    if (!WaitForOthers(Frame(), file) || (hasSettings && !ConfirmLosingEdits(isAnother)))
        return false;

    CDevelopMode::Source source = m_mode.GetSource();
    Development development = GetDevelopment();
    Result<> stored;
    const auto store = [&](MP_Callbacks& progress) {
        const CPictureTurn turn(file);
        const auto before = GetFileInfo(file->GetPath());
        const bool isStill = before && source.file && source.file->IsStill(*before);
        if (!isStill) // the settings must fit what is kept as the original
            development.source = {};
        development.snapshots = JoinWithOthers(*development.snapshots, *file, source, hasSettings);
        if (hasSettings)
            stored = CImageProxyUtil::Store(file, development, Reporting(progress));
        else if (!file->Exists(true) || !file->SetSnapshots(*development.snapshots))
            stored = Failure(
                Str(150209, "The snapshots of “%1” couldn't be saved.").arg(file->GetDisplayName()).toStdString());
        if (const auto after = GetFileInfo(file->GetPath()); after && isStill)
            source.file = std::make_shared<CKnownFile>(*after);
        source.settings = CImageProxyUtil::GetSettings(*file);
        source.snapshots = file->GetSnapshots(LoadMode::File);
        return true;
    };
    const auto outcome = CMirellMarqueeProgressDialog::Run(&Frame(),
        {.title = Str(21865, "Develop"),
            .text = Str(21942, "Saving the develop settings…"),
            .work = store,
            .showDelayMs = 1500, // until then the arrow for the next picture waits; afterwards it is dropped
            .letsType = true});
    if (!stored && stored.error().code != ECANCELED)
        MirellMessageBox(&Frame(),
            QString::fromStdString(stored.error().message) + u' '
                + Str(150210, "The picture stays open with your changes."),
            MessageButtons::Ok, MessageIcon::Error);
    if (!stored || outcome == ORV_ProgressMarqueeResult::Failed)
        return false;

    if (auto* const tasks = CBackgroundEngine::Instance(); tasks && hasSettings && !file->CanSave()
        && !development.settings.isEmpty() && development.variant == Development::Variant::Later)
        tasks->AddRIPGenerationTask(file);
    m_mode.GetSource() = source;
    if (hasSettings && !development.settings.isEmpty())
        RememberLastUsedSettings(m_session.GetParams());
    if (const QStringList& joined = *development.snapshots; joined != m_session.Snapshots().SaveSnapshots())
        m_session.Snapshots().ReplaceSnapshots(joined);
    m_session.MarkSaved();
    AnnounceSavedPicture(m_host, file, file, true);
    Frame().StatusBar()->ShowNotice(Str(129015, "“%1” is saved.").arg(file->GetDisplayName()));
    if (isAnother)
        m_mode.Load(Listing().GetCurrent());
    return true;
}

// The developed picture as a file of its own; the settings stay unsaved.
void CDevelopSaving::SaveAs()
{
    m_session.Settle();
    const auto staying = Listing().Stay();
    const DirEntryRefCountPtr file = m_mode.GetFile();
    if (!WaitForOthers(Frame(), file))
        return;
    const DevelopPicture picture = m_session.GetPicture();
    CDevelopParams settings = m_session.GetParams();
    SaveAsParams params;
    const auto metadata = std::make_shared<CMetadataList>();
    const auto develop = [&, source = m_mode.GetSource()](MP_Callbacks& progress) {
        settings.m_progress = Reporting(progress);
        params.pixels = ApplyDevelopProcessing(picture.source, settings, {.raw = picture.raw});
        params.targetPath = ProposePath(file->GetPath(), source.drives);
        Image image(file->GetPath());
        if (!image.CanOpen())
            metadata->Add(*source.metadata);
        const QString stored = file->CanSave() ? CImageProxyUtil::GetSettings(*file) : QString();
        // The copy of a camera file would get its marks as the stored settings place them.
        if (const CDevelopedMarks marks(file, stored, SerializeDevelopParams(settings));
            marks.AreElsewhere() || !file->CanSave()) {
            CMetadataList moved = *image.GetMetadataList();
            marks.Move(moved);
            if (const auto item = moved.FindItem(MetadataKind::Xmp))
                metadata->Add(item);
        }
        return true;
    };
    if (CMirellMarqueeProgressDialog::Run(
            &Frame(), {.title = Str(21865, "Develop"), .text = Str(150211, "Developing…"), .work = develop})
        != ORV_ProgressMarqueeResult::Succeeded)
        return;
    if (!params.pixels)
        return void(MirellMessageBox(
            &Frame(), Str(150212, "There isn't enough memory to develop “%1”.").arg(file->GetDisplayName())));

    // Also when it is empty: the stored settings may name another one.
    metadata->Add(std::make_shared<CMetadataItem>(MetadataKind::ColorProfile, m_mode.GetColourProfile()));
    params.metadata = metadata;
    params.sourcePath = file->GetPath();
    params.protectSource = true;
    params.originals = &m_host.GetDataManager()->GetOriginalsController();
    if (const DirEntryRefCountPtr saved = SavePicture(m_host, params, file))
        AnnounceSavedPicture(m_host, file, saved, params.keepCatalogData);
}

// ---- Leaving

bool CDevelopSaving::ConfirmLeave(LeaveReason reason)
{
    if (!m_session.IsModified())
        return true;
    switch (reason) {
    case LeaveReason::FileGone:
        return false;
    case LeaveReason::Delete:
        return MirellMessageBox(&Frame(), Str(25688, "The develop settings of this picture aren't saved yet."),
                   MessageButtons::OkCancel, MessageIcon::Warning,
                   {.action = CommandName(Cmd::DeletePicture), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok;
    case LeaveReason::EndOfProgram:
        Rescue();
        return true;
    default:
        return AskToSave();
    }
}

bool CDevelopSaving::AskToSave()
{
    const auto options = m_host.GetOptions()->Get<CDevelopModeOptions>();
    // After a failure the question comes all the same, or a full disk would leave no way out.
    if (options->autoSaveDevelopSettings && Save())
        return true;
    MessageAnswer always = MessageAnswer::None;
    const MessageAnswer chosen
        = MirellMessageBox(&Frame(), Str(129016, "Save the changes to “%1”?").arg(m_mode.GetFile()->GetDisplayName()),
            MessageButtons::YesNoCancel, MessageIcon::Question,
            {.action = CommandName(Cmd::SavePicture),
                .checkText = options->autoSaveDevelopSettings ? QString() : Str(129019, "Always save without asking"),
                .remembered = &always,
                .checkDisablesCancel = true,
                .refusal = Str(129020, "Don't save")});
    if (always == MessageAnswer::Yes)
        options->autoSaveDevelopSettings = true;
    return chosen == MessageAnswer::Yes ? Save() : chosen == MessageAnswer::No;
}

// The program or the desktop ends, so nobody minds that this thread waits. The picture itself stays as it is.
void CDevelopSaving::Rescue()
{
    if (!m_session.IsModified())
        return;
    CSnapshotController& snapshots = m_session.Snapshots();
    const QString settings = SerializeDevelopParams(m_session.GetParams());
    if (m_session.HasUnsavedSettings() && std::exchange(m_rescued, settings) != settings) { // both may ask for it
        snapshots.AddSnapshot(Str(150213, "Not saved on %1").arg(NowForNames()), settings);
        snapshots.ClearCurrentSnapshot();
    }
    const DirEntryRefCountPtr file = m_mode.GetFile();
    if (StaysSilent(file->GetPath()) || !file->Exists(true) // a share whose server is gone never answers
        || !file->SetSnapshots(JoinWithOthers(snapshots.SaveSnapshots(), *file, m_mode.GetSource(), false))) {
        RememberLastUsedSettings(m_session.GetParams(), DevelopGroupSelection::All()); // the repairs are work, too
        NoteCutOffWork(
            {Str(150271, "Saving the develop settings of “%1” (now your last used ones)").arg(file->GetDisplayName())});
    }
}
