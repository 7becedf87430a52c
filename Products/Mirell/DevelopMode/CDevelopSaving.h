// CDevelopSaving: storing the settings with the picture, and seeing to it that none are lost on the way out.
//
// Whatever fails leaves the picture open with its changes. Where nobody can be asked, they become a snapshot.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

class CDevelopMode;
struct Development;

namespace orv {
class CDevelopSession;
}

class CDevelopSaving final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Develop};
    explicit CDevelopSaving(IViewerHost& host);

    bool Save(); // false: cancelled or failed, and the person knows
    [[nodiscard]] bool ConfirmLeave(LeaveReason reason);

private:
    void SaveAs();
    [[nodiscard]] Development GetDevelopment() const;
    [[nodiscard]] bool ConfirmLosingEdits(bool& isAnother);
    [[nodiscard]] bool AskToSave();
    void Rescue();

    CDevelopMode& m_mode;
    orv::CDevelopSession& m_session;
    QString m_rescued;
};
