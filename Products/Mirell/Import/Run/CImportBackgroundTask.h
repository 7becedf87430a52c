// CImportBackgroundTask: an import among the tasks of the background engine.
#pragma once

#include "Products/Mirell/Background/CBackgroundTask.h"
#include "Products/Mirell/Import/Run/CImportSession.h"

class CImportBackgroundTask final : public CBackgroundTask {
public:
    // `showWindow` brings the window of the import forward; on the user-interface thread.
    CImportBackgroundTask(std::shared_ptr<CImportSession> session, std::function<void()> showWindow);

    orv::Result<> Run(const orv::Progress& progress) override;
    [[nodiscard]] QString GetDescription() const override;
    bool Activate() override;

private:
    const std::shared_ptr<CImportSession> m_session;
    const std::function<void()> m_showWindow;
};
