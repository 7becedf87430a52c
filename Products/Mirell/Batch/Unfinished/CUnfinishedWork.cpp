#include "Products/Mirell/Batch/Unfinished/CUnfinishedWork.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IApplication.h"

CUnfinishedWork::CUnfinishedWork(IApplication& application, Resume resume)
    : m_application(application)
    , m_resume(std::move(resume))
{
    Start();
}

void CUnfinishedWork::OnVolumeChanged(const orv::Volume& /*volume*/, bool isThere)
{
    if (isThere)
        Start();
}

void CUnfinishedWork::Start()
{
    m_threads.Start(QStringLiteral("Unfinished work"),
        [&application = m_application, port = m_application.Port(), resume = m_resume](auto& quit) {
            if (const auto outcome = resume(application.GetDataManager(), quit))
                port.Post([&application, outcome = *outcome] { Tell(application, outcome); });
        });
}

void CUnfinishedWork::Tell(IApplication& application, const Outcome& outcome)
{
    CModeFrameWnd* frame = nullptr;
    application.GetModeRegistry().ForEachBrowser([&](IBrowser& browser) {
        if (QWidget* const window = browser.GetFrameWnd(); !frame && window->isVisible())
            frame = browser.GetFrameWnd();
        browser.Refresh();
    });
    if (outcome.leftOut.isEmpty()) {
        if (frame)
            frame->StatusBar()->ShowNotice(outcome.text);
        return;
    }
    QStringList names;
    for (const QString& path : outcome.leftOut)
        names << orv::ToDisplayName(path);
    MirellMessageBox(frame, outcome.text.arg(names.first(std::min<qsizetype>(names.size(), 10)).join(u'\n')));
}
