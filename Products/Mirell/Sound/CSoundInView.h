// CSoundInView: the View window plays what was spoken about its picture.
#pragma once

#include "Products/Mirell/Sound/CSoundCommands.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

class CSoundInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CSoundInView(IViewerHost& host);

    void PlayIfAny(); // without a word when there is none
    [[nodiscard]] bool IsPlaying() const { return m_commands.Player().IsPlaying(); }

    void OnActive(bool isActive) override;

private:
    [[nodiscard]] DirEntryRefCountPtr GetPicture() const; // films play by themselves

    CSoundCommands m_commands;
};
