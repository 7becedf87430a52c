// CDlgAudioEditor: people record what they want to say about a picture, listen to it, and cut it.
//
// The note is kept in memory. Nothing is written before Save, and then the picture's file is replaced whole or not at
// all. Without a microphone or speakers everything else still works.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/AudioNotes/CSoundClip.h"

#include <atomic>

class CSoundCurve;
class IBrowser;
class QComboBox;
class QLabel;
class QPushButton;

class CDlgAudioEditor : public CMirellDialog {
    Q_OBJECT

public:
    // Reads the note on a worker, and opens the editor then.
    static void Edit(IBrowser& browser, const DirEntryRefCountPtr& picture, std::function<void()> whenSaved);

    CDlgAudioEditor(QWidget* owner, const DirEntryRefCountPtr& picture, const CSoundClip& note);
    ~CDlgAudioEditor() override;

    void accept() override; // saves first
    void reject() override; // asks when something would be lost

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    enum class Activity { None, Playing, Recording, Saving };
    enum class Joins { Replaces, Follows, IsInserted, Overwrites, IsMixed }; // what a recording does with the note

    QLayout* MakeTransport();
    QLayout* MakeTools();
    QWidget* MakeChoices();
    void ListSources();
    void UpdateButtons();
    void ShowTime();
    void Tell(const QString& text);

    void Play();
    void Record();
    void Stop();
    void OnPlayed(bool wasHeard);
    void OnRecorded(const QString& problem);
    [[nodiscard]] SoundFormat GetRecordingFormat() const;

    void Change(const std::function<void(CSoundClip&)>& change);
    void Undo();
    void Trim();
    void DeleteSelection();
    void Open();
    void SaveAs();

    const DirEntryRefCountPtr m_picture;
    CSoundClip m_note, m_recording;
    FrameRange m_place;               // where the recording goes
    std::vector<CSoundClip> m_before; // for Undo
    bool m_isModified = false, m_mayAsk = true;
    Activity m_activity = Activity::None;

    CSoundCurve* m_curve;
    QLabel *m_time, *m_message;
    QPushButton *m_record = nullptr, *m_play = nullptr, *m_stop = nullptr, *m_save = nullptr, *m_open = nullptr,
                *m_saveAs = nullptr;
    QPushButton *m_trim = nullptr, *m_delete = nullptr, *m_undo = nullptr;
    QComboBox *m_joins = nullptr, *m_source = nullptr, *m_format = nullptr;
    bool m_hasSource = false;

    std::shared_ptr<std::atomic<bool>> m_goesOn; // of the sound that is played or recorded
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
