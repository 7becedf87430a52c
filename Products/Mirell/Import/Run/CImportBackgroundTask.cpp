#include "Products/Mirell/Import/Run/CImportBackgroundTask.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Import/Run/CImporter.h"

#include <cerrno>

CImportBackgroundTask::CImportBackgroundTask(std::shared_ptr<CImportSession> session, std::function<void()> showWindow)
    : CBackgroundTask(BackgroundTaskType::Import)
    , m_session(std::move(session))
    , m_showWindow(std::move(showWindow))
{
}

orv::Result<> CImportBackgroundTask::Run(const orv::Progress& progress)
{
    const CBackgroundEngine::CHold held; // the disks have enough to do
    const CFaceWorkPause paused(m_session->data.GetFaceWork());
    const auto goOn = [&] {
        const CImportSession::Progress now = m_session->GetProgress();
        return progress(now.bytes ? int(now.bytesDone * 100 / now.bytes) : 0, 100);
    };
    CImporter(*m_session, goOn).Run();
    return goOn() ? orv::Result<>() : orv::Failure("the import was ended", ECANCELED);
}

QString CImportBackgroundTask::GetDescription() const
{
    return orv::Str(21544, "Import from %1").arg(m_session->source.name);
}

bool CImportBackgroundTask::Activate()
{
    m_showWindow();
    return true;
}
