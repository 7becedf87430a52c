#include "Products/Mirell/AudioNotes/CDlgAudioEditor.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/AudioNotes/Commands.h"
#include "Products/Mirell/AudioNotes/CSoundCurve.h"
#include "Products/Mirell/AudioNotes/ISoundServer.h"
#include "Products/Mirell/AudioNotes/WaveFile.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QCloseEvent>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_rates[] = {8000, 11025, 22050, 44100}, s_usualFormat = 9; // 22,050 Hz, 16 bits, one channel
constexpr size_t s_mostSteps = 20;                                        // to undo
constexpr double s_seenSeconds = 8;                                       // of a recording that goes on
constexpr int s_leastFrames = 128;

SoundFormat FormatOf(int index)
{
    return {s_rates[index / 4], index % 4 / 2 + 1, index % 2 ? 16 : 8};
}

QString Describe(const SoundFormat& format)
{
    return Str(268302, "%1 Hz, %2 bits, %3")
        .arg(QLocale().toString(format.rate))
        .arg(format.bits)
        .arg(format.channels == 1 ? Str(268303, "mono") : Str(268304, "stereo"));
}

QString Describe(const orv::Error& error, const QString& name)
{
    if (error.code == int(WaveFault::OtherFormat))
        return Str(268305, "“%1” has a format that can't be used here. Convert it to a WAV file with 16 bits.")
            .arg(name);
    if (error.code == int(WaveFault::Damaged))
        return Str(268306, "“%1” is damaged or holds no sound.").arg(name);
    return Str(268307, "“%1” can't be read.").arg(name);
}

QString CutShort(const QString& name)
{
    return Str(268308, "“%1” is cut short. What is left of it was opened.").arg(name);
}

QString& LastFolder()
{
    static QString s_folder = orv::GetKnownFolder(orv::KnownFolder::Music);
    return s_folder;
}

// Where nobody else can read a note while it is on its way. That of a private picture stays in memory.
QString GetFolderFor(const IDirEntry& picture)
{
    return orv::CFileToTempFileManager::Get().IsSecret(picture.GetPath())
        ? orv::GetFolderInMemory()
        : orv::GetKnownFolder(orv::KnownFolder::Temporary);
}

AudioNoteSaved SaveNote(IDirEntry& picture, const CSoundClip& note)
{
    const orv::CTemporaryFolder folder(GetFolderFor(picture));
    const QString file = folder.GetPath() + u"/note.wav"_s;
    return !folder.GetPath().isEmpty() && orv::ReplaceFile(file, MakeWave(note)) ? picture.SaveAudioNote(file)
                                                                                 : AudioNoteSaved::No;
}

} // namespace

void CDlgAudioEditor::Edit(IBrowser& browser, const DirEntryRefCountPtr& picture, std::function<void()> whenSaved)
{
    CModeFrameWnd* const frame = browser.GetFrameWnd();
    frame->Workers().Start(u"Read an audio note"_s, [=, port = frame->Port()](auto&) {
        const orv::CTemporaryFolder folder(GetFolderFor(*picture));
        const QString file = folder.GetPath() + u"/note.wav"_s;
        const bool hasNote = picture->HasAudio(LoadMode::CatalogOrFile);
        if (hasNote && (folder.GetPath().isEmpty() || !picture->CopyAudioNote(file))) {
            port.Post([=] { // a new one would take the place of what nobody has heard
                MirellMessageBox(frame,
                    Str(268341, "The audio note of “%1” can't be opened. The disk of your home folder may be full.")
                        .arg(picture->GetDisplayName()));
            });
            return;
        }
        const auto read = hasNote ? ReadWaveFile(file) : orv::Result<WaveFile>(WaveFile());
        port.Post([=] {
            const QString name = Str(268309, "The audio note of “%1”").arg(picture->GetDisplayName());
            if (!read)
                MirellMessageBox(frame, Describe(read.error(), name));
            if (!read && read.error().code != int(WaveFault::Damaged))
                return;
            CDlgAudioEditor editor(frame, picture, read ? read->clip : CSoundClip());
            if (read && read->isCut)
                editor.Tell(CutShort(name));
            if (editor.exec() == Accepted)
                whenSaved();
        });
    });
}

CDlgAudioEditor::CDlgAudioEditor(QWidget* owner, const DirEntryRefCountPtr& picture, const CSoundClip& note)
    : CMirellDialog(owner, Str(1268, "Audio note for") + u' ' + picture->GetDisplayName(), 620)
    , m_picture(picture)
    , m_note(note)
    , m_curve(new CSoundCurve)
    , m_time(new QLabel)
    , m_message(Note({}))
{
    Body()->addWidget(m_curve, 1);
    Body()->addLayout(MakeTransport());
    Body()->addLayout(MakeTools());
    Body()->addWidget(MakeChoices());
    Body()->addWidget(m_message);
    m_message->hide();

    QToolButton* const help = IconButton(u"question-circle"_s, Str(41202, "Help"));
    m_open = PushButton(Str(268310, "&Open…"));
    m_saveAs = PushButton(Str(268311, "Save &as…"));
    auto* const cancel = PushButton(Str(268312, "Cancel"));
    m_save = PushButton(Str(268313, "Save"), ButtonKind::Default);
    SetButtons({help, m_open, m_saveAs, nullptr, cancel, m_save});
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::AudioNotes); });
    connect(m_open, &QPushButton::clicked, this, &CDlgAudioEditor::Open);
    connect(m_saveAs, &QPushButton::clicked, this, &CDlgAudioEditor::SaveAs);
    connect(cancel, &QPushButton::clicked, this, &CDlgAudioEditor::reject);
    connect(m_save, &QPushButton::clicked, this, &CDlgAudioEditor::accept);
    connect(new QShortcut(QKeySequence::Undo, this), &QShortcut::activated, this, &CDlgAudioEditor::Undo);

    connect(m_curve, &CSoundCurve::Moved, this, [this] {
        if (m_activity == Activity::Playing)
            Stop();
        ShowTime();
        UpdateButtons();
    });
    m_curve->Show(m_note);
    ShowTime();
    ListSources();
    UpdateButtons();
    m_record->setFocus();
}

CDlgAudioEditor::~CDlgAudioEditor()
{
    m_port.Close();
    Stop();
}

// ---- What it is made of

QLayout* CDlgAudioEditor::MakeTransport()
{
    auto* const row = new QHBoxLayout;
    row->setSpacing(8);
    const auto add
        = [&](QPushButton*& button, const QString& icon, const QString& text, void (CDlgAudioEditor::*run)()) {
              button = PushButton(text);
              button->setIcon(ThemeIcon(icon));
              button->setAutoDefault(false);
              connect(button, &QPushButton::clicked, this, run);
              row->addWidget(button);
          };
    add(m_record, u"record-circle"_s, Str(268314, "&Record"), &CDlgAudioEditor::Record);
    add(m_play, u"play-fill"_s, Str(1277, "&Play"), &CDlgAudioEditor::Play);
    add(m_stop, u"stop-fill"_s, Str(268315, "&Stop"), &CDlgAudioEditor::Stop);
    row->addStretch();
    row->addWidget(m_time);
    return row;
}

QLayout* CDlgAudioEditor::MakeTools()
{
    auto* const row = new QHBoxLayout;
    row->setSpacing(8);
    const auto add
        = [&](QPushButton*& button, const QString& text, const QString& tip, void (CDlgAudioEditor::*run)()) {
              button = PushButton(text);
              button->setToolTip(tip);
              button->setAutoDefault(false);
              connect(button, &QPushButton::clicked, this, run);
              row->addWidget(button);
          };
    add(m_trim, Str(268316, "&Keep only the selection"), Str(268317, "Drag over the part that you want to keep"),
        &CDlgAudioEditor::Trim);
    add(m_delete, Str(268318, "&Delete the selection"), Str(268319, "Drag over the part that shall go"),
        &CDlgAudioEditor::DeleteSelection);
    add(m_undo, Str(268320, "&Undo"), Str(268321, "As it was before the last change (Ctrl+Z)"), &CDlgAudioEditor::Undo);
    row->addStretch();
    return row;
}

QWidget* CDlgAudioEditor::MakeChoices()
{
    auto* const page = new CFormPage;
    m_joins = new QComboBox;
    for (const int text :
        {orv::TextId(268322, "Takes the place of the note"), orv::TextId(268323, "Follows at its end"),
            orv::TextId(268324, "Is inserted at the mark"), orv::TextId(268325, "Overwrites it from the mark on"),
            orv::TextId(268326, "Is mixed with it from the mark on")})
        m_joins->addItem(Str(text));
    m_source = new QComboBox;
    m_format = new QComboBox;
    for (int index = 0; index < 16; ++index)
        m_format->addItem(Describe(FormatOf(index)));
    m_format->setCurrentIndex(s_usualFormat);
    page->AddRow(Str(268327, "What you record"), m_joins);
    page->AddRow(Str(268328, "Microphone"), m_source);
    page->AddRow(Str(268329, "Quality"), m_format);
    connect(m_joins, &QComboBox::currentIndexChanged, this, &CDlgAudioEditor::UpdateButtons);
    return page;
}

void CDlgAudioEditor::ListSources()
{
    m_threads.Start(u"Microphones"_s, [this, port = m_port](auto&) {
        ISoundServer* const server = GetSoundServer();
        const auto sources = server ? server->ListSources() : orv::Failure("no module");
        port.Post([this, sources] {
            for (const SoundSource& source : sources ? *sources : std::vector<SoundSource>()) {
                m_source->addItem(QString::fromStdString(source.name), QString::fromStdString(source.id));
                if (source.isUsual)
                    m_source->setCurrentIndex(m_source->count() - 1);
            }
            m_hasSource = m_source->count() > 0;
            if (!sources)
                Tell(Str(268330, "Nothing can be recorded or played: the sound system isn't available."));
            else if (!m_hasSource)
                Tell(Str(268331, "Nothing can be recorded: there is no microphone."));
            UpdateButtons();
        });
    });
}

void CDlgAudioEditor::UpdateButtons()
{
    const bool isIdle = m_activity == Activity::None, hasNote = !m_note.IsEmpty();
    const bool hasSelection = isIdle && m_curve->GetSelection().Length() > 0;
    const bool isRecording = m_activity == Activity::Recording, isPlaying = m_activity == Activity::Playing;
    m_record->setEnabled(m_hasSource && isIdle);
    m_play->setEnabled(isPlaying || (isIdle && hasNote));
    m_play->setText(isPlaying ? Str(1269, "&Pause") : Str(1277, "&Play"));
    m_play->setIcon(ThemeIcon(isPlaying ? u"pause-fill"_s : u"play-fill"_s));
    m_stop->setEnabled(isPlaying || isRecording);
    m_trim->setEnabled(hasSelection);
    m_delete->setEnabled(hasSelection);
    m_undo->setEnabled(isIdle && !m_before.empty());
    m_open->setEnabled(isIdle);
    m_saveAs->setEnabled(isIdle && hasNote);
    m_save->setEnabled(isIdle && hasNote && m_isModified);
    m_joins->setEnabled(isIdle && hasNote);
    m_source->setEnabled(isIdle && m_hasSource);
    m_format->setEnabled(isIdle && m_hasSource && (!hasNote || Joins(m_joins->currentIndex()) == Joins::Replaces));
}

void CDlgAudioEditor::ShowTime()
{
    m_time->setText(m_activity == Activity::Recording
            ? DescribeTime(m_recording.SecondsOf(m_recording.FrameCount()))
            : u"%1 / %2"_s.arg(DescribeTime(m_note.SecondsOf(m_curve->GetPosition())),
                DescribeTime(m_note.SecondsOf(m_note.FrameCount()))));
}

void CDlgAudioEditor::Tell(const QString& text)
{
    m_message->setText(text);
    m_message->setVisible(!text.isEmpty());
}

// ---- Playing

void CDlgAudioEditor::Play()
{
    if (m_activity == Activity::Playing)
        return Stop();
    const FrameRange selection = m_curve->GetSelection();
    int64_t from = m_curve->GetPosition();
    if (selection.Length() > 0 && (from < selection.first || from >= selection.end))
        from = selection.first;
    if (from >= m_note.FrameCount())
        from = 0;
    const FrameRange range{from, selection.Length() > 0 ? selection.end : m_note.FrameCount()};
    m_activity = Activity::Playing;
    m_goesOn = std::make_shared<std::atomic<bool>>(true);
    m_threads.Start(
        u"Play an audio note"_s, [this, port = m_port, goesOn = m_goesOn, note = m_note, range](auto& quit) {
            ISoundServer* const server = GetSoundServer();
            const bool wasHeard = server && server->Play(note, range, [&](int64_t frame) {
                port.Post([this, goesOn, frame] {
                    if (*goesOn) {
                        m_curve->SetPosition(frame);
                        ShowTime();
                    }
                });
                return *goesOn && !quit.IsQuitRequested();
            });
            port.Post([this, goesOn, wasHeard] {
                if (goesOn->exchange(false))
                    OnPlayed(wasHeard);
            });
        });
    UpdateButtons();
}

void CDlgAudioEditor::OnPlayed(bool wasHeard)
{
    m_activity = Activity::None;
    const FrameRange& selection = m_curve->GetSelection();
    if (wasHeard) // the next time from the beginning
        m_curve->SetPosition(selection.Length() > 0 ? selection.first : 0);
    else
        Tell(Str(268332, "The note can't be played: there is no speaker, or the sound system doesn't answer."));
    ShowTime();
    UpdateButtons();
}

// Of a recording the end still comes.
void CDlgAudioEditor::Stop()
{
    if (m_goesOn)
        *m_goesOn = false;
    if (m_activity == Activity::Playing)
        m_activity = Activity::None;
    UpdateButtons();
}

// ---- Recording

SoundFormat CDlgAudioEditor::GetRecordingFormat() const
{
    return m_note.IsEmpty() || Joins(m_joins->currentIndex()) == Joins::Replaces ? FormatOf(m_format->currentIndex())
                                                                                 : m_note.Format();
}

void CDlgAudioEditor::Record()
{
    Tell({});
    const SoundFormat format = GetRecordingFormat();
    m_recording = CSoundClip(format);
    m_place = m_curve->GetSelection();
    if (m_place.Length() == 0)
        m_place = {m_curve->GetPosition(), m_note.FrameCount()};
    m_activity = Activity::Recording;
    m_goesOn = std::make_shared<std::atomic<bool>>(true);
    m_threads.Start(u"Record an audio note"_s,
        [this, port = m_port, goesOn = m_goesOn, format, source = m_source->currentData().toString().toStdString()](
            auto& quit) {
            bool hasHeard = false;
            const auto recorded = GetSoundServer()->Record(source, format, [&](std::span<const int16_t> samples) {
                if (!samples.empty()) {
                    hasHeard = true;
                    port.Post([this, piece = CSoundClip(format, {samples.begin(), samples.end()})] {
                        m_recording.Insert(m_recording.FrameCount(), piece);
                        m_curve->ShowRecording(m_recording.GetLast(s_seenSeconds));
                        ShowTime();
                    });
                }
                return *goesOn && !quit.IsQuitRequested();
            });
            port.Post([this, recorded, hasHeard] {
                OnRecorded(recorded ? QString()
                        : hasHeard  ? Str(268333, "The microphone has gone. What was recorded until then is here.")
                                    : Str(268334, "Nothing can be recorded: the microphone doesn't answer."));
            });
        });
    UpdateButtons();
    m_stop->setFocus();
}

void CDlgAudioEditor::OnRecorded(const QString& problem)
{
    m_activity = Activity::None;
    m_goesOn.reset();
    if (m_recording.IsEmpty())
        m_curve->Show(m_note);
    else
        Change([&](CSoundClip& note) {
            const Joins joins = note.IsEmpty() ? Joins::Replaces : Joins(m_joins->currentIndex());
            switch (joins) {
            case Joins::Replaces:
                note = m_recording;
                break;
            case Joins::Follows:
                note.Insert(note.FrameCount(), m_recording);
                break;
            case Joins::IsInserted:
                note.Insert(m_place.first, m_recording);
                break;
            case Joins::Overwrites:
            case Joins::IsMixed:
                note.LayOver(m_place, m_recording,
                    joins == Joins::Overwrites ? CSoundClip::Over::Replaces : CSoundClip::Over::Mixes);
                break;
            }
        });
    m_recording = {};
    Tell(problem);
    ShowTime();
    UpdateButtons();
    m_play->setFocus();
}

// ---- Changes

void CDlgAudioEditor::Change(const std::function<void(CSoundClip&)>& change)
{
    m_before.push_back(m_note);
    if (m_before.size() > s_mostSteps)
        m_before.erase(m_before.begin());
    change(m_note);
    m_isModified = true;
    m_curve->Show(m_note);
    ShowTime();
    UpdateButtons();
}

void CDlgAudioEditor::Undo()
{
    if (m_activity != Activity::None || m_before.empty())
        return;
    m_note = std::move(m_before.back());
    m_before.pop_back();
    m_isModified = true;
    Tell({});
    m_curve->Show(m_note);
    ShowTime();
    UpdateButtons();
}

void CDlgAudioEditor::Trim()
{
    const FrameRange range = m_curve->GetSelection();
    if (m_note.FrameCount() - range.Length() < s_leastFrames)
        return Tell(Str(1292, "The selection is almost the whole note, so there is nothing to trim."));
    Tell({});
    Change([&](CSoundClip& note) { note.Keep(range); });
}

void CDlgAudioEditor::DeleteSelection()
{
    const FrameRange range = m_curve->GetSelection();
    if (range.Length() == m_note.FrameCount())
        return Tell(Str(1294, "The whole note is selected. Select only a part of it."));
    if (m_note.FrameCount() - range.Length() < s_leastFrames)
        return Tell(Str(1295, "Almost nothing of the note would remain. Select a smaller part."));
    Tell({});
    Change([&](CSoundClip& note) { note.Remove(range); });
    m_curve->SetPosition(range.first);
    ShowTime();
}

// ---- Files

void CDlgAudioEditor::Open()
{
    const QString path = orv::BrowseForFile(this,
        {.title = Str(1272, "Open a sound file"),
            .kinds = Str(268335, "WAV files (*.wav *.WAV);;All files (*)"),
            .path = LastFolder()});
    if (path.isEmpty())
        return;
    LastFolder() = orv::GetParentPath(path);
    m_activity = Activity::Saving;
    UpdateButtons();
    m_threads.Start(u"Open a sound"_s, [this, port = m_port, path](auto&) {
        port.Post([this, path, read = ReadWaveFile(path)] {
            const QString name = orv::ToDisplayName(orv::GetFileNamePart(path));
            m_activity = Activity::None;
            if (read)
                Change([&](CSoundClip& note) { note = read->clip; });
            Tell(!read ? Describe(read.error(), name) : read->isCut ? CutShort(name) : QString());
            UpdateButtons();
            m_open->setFocus();
        });
    });
}

void CDlgAudioEditor::SaveAs()
{
    const QString path = orv::BrowseForNewFile(this,
        {.title = Str(1270, "Save audio note"),
            .kinds = Str(268335, "WAV files (*.wav *.WAV);;All files (*)"),
            .path = LastFolder(),
            .name = orv::ReplaceFileExtension(m_picture->GetName(), u"wav"_s),
            .extension = u"wav"_s});
    if (path.isEmpty())
        return;
    LastFolder() = orv::GetParentPath(path);
    m_activity = Activity::Saving;
    UpdateButtons();
    m_threads.Start(u"Save a sound"_s, [this, port = m_port, note = m_note, path](auto&) {
        const bool isSaved
            = (!orv::FileExists(path) || KeepInTrash(path)) && orv::ReplaceFile(path, MakeWave(note)).has_value();
        port.Post([this, isSaved, name = orv::ToDisplayName(orv::GetFileNamePart(path))] {
            m_activity = Activity::None;
            UpdateButtons();
            m_saveAs->setFocus(); // not the next button, which is Cancel
            Tell(isSaved ? Str(268336, "“%1” is saved.").arg(name)
                         : Str(268337, "“%1” can't be written. The disk may be full, or the folder write-protected.")
                               .arg(name));
        });
    });
}

void CDlgAudioEditor::accept()
{
    if (m_activity != Activity::None || !m_isModified || m_note.IsEmpty())
        return;
    m_activity = Activity::Saving;
    Tell(Str(1287, "Saving the audio note in the picture…"));
    UpdateButtons();
    m_threads.Start(u"Save an audio note"_s, [this, port = m_port, picture = m_picture, note = m_note](auto&) {
        const AudioNoteSaved saved = SaveNote(*picture, note);
        port.Post([this, saved, isContained = orv::FindContainer(picture->GetPath()) != nullptr] {
            m_activity = Activity::None;
            UpdateButtons();
            if (saved == AudioNoteSaved::No && isContained)
                return Tell(Str(268342,
                    "The note can't be saved in this picture: what is in archives, on cameras or in the private folder "
                    "isn't changed. Save it elsewhere."));
            if (saved == AudioNoteSaved::No) // the picture and its old note are as they were
                return Tell(Str(268338,
                    "The note isn't saved: the picture or its folder is write-protected, or the disk is full. Save it "
                    "elsewhere, or make room."));
            if (saved == AudioNoteSaved::BesideInstead)
                MirellMessageBox(this,
                    Str(1289,
                        "The audio note couldn't be saved in the picture. It was saved as a WAV file next to the "
                        "picture."));
            CMirellDialog::accept();
        });
    });
}

void CDlgAudioEditor::reject()
{
    if (m_activity == Activity::Saving)
        return;
    Stop();
    if (m_activity == Activity::Recording) // it becomes the note first
        return;
    if (m_isModified && !m_note.IsEmpty() && !m_mayAsk) {
        if (!orv::StaysSilent(m_picture->GetPath()) && SaveNote(*m_picture, m_note) != AudioNoteSaved::No)
            return CMirellDialog::accept();
        NoteCutOffWork({windowTitle()});
    } else if (m_isModified && !m_note.IsEmpty()) {
        const MessageAnswer answer
            = MirellMessageBox(this, Str(1276, "Save the changes to this audio note?"), MessageButtons::YesNoCancel,
                MessageIcon::Question, {.action = Str(268313, "Save"), .refusal = Str(268339, "Don't save")});
        if (answer == MessageAnswer::Yes)
            return accept();
        if (answer != MessageAnswer::No)
            return;
    }
    CMirellDialog::reject();
}

// A program that ends closes its dialogs until they are gone, and asks nothing: what was recorded is saved.
void CDlgAudioEditor::closeEvent(QCloseEvent* event)
{
    m_mayAsk = event->spontaneous();
    CMirellDialog::closeEvent(event);
    m_mayAsk = true;
}
