// CPropsAudioDlg: plays the audio note of the selected picture, and shows how far it is. It isn't there without a note.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Player/Playback/CPlayback.h"

class CMirellFancySlider;
class QLabel;
class QToolButton;

class CPropsAudioDlg : public CPropsGroup {
    Q_OBJECT
public:
    explicit CPropsAudioDlg(QWidget* parent = nullptr);
    ~CPropsAudioDlg() override;

    void UpdateProperties(const CDirRefTable& selection);

protected:
    void hideEvent(QHideEvent* event) override;

private:
    void Toggle();
    void ShowState();

    QToolButton* m_play;
    CMirellFancySlider* m_position;
    QLabel* m_time;
    std::shared_ptr<const QString> m_file; // a copy, when the note is inside the picture
    PlaybackPtr m_playback;                // begun with the first click
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    int m_run = 0;
};
