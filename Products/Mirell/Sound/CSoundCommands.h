// CSoundCommands: plays what was spoken about the picture that a window means, and takes it away.
//
// A feature of that window owns it, and Includes it.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Sound/SoundPlayer.h"

class CModeFrameWnd;
class IBrowser;
class IManageHost;

class CSoundCommands
    : public QObject
    , public CommandTarget {
public:
    using GetEntry = std::function<DirEntryRefCountPtr()>;
    using MayChange = std::function<bool()>;
    CSoundCommands(IBrowser& browser, GetEntry getEntry, const MayChange& mayChange);

    [[nodiscard]] SoundPlayer& Player() { return m_sound; }
    [[nodiscard]] const SoundPlayer& Player() const { return m_sound; }

private:
    void RemoveAudioNote(const DirEntryRefCountPtr& picture);

    IBrowser& m_browser;
    CModeFrameWnd& m_frame;
    SoundPlayer m_sound;
};

// One picture is selected in the list.
[[nodiscard]] bool CanChangeNote(IManageHost& host);
[[nodiscard]] DirEntryRefCountPtr GetHeardEntry(IManageHost& host); // the selected one; of several the focused one
