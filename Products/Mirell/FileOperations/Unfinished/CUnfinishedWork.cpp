#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedWork.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageHost.h"

static void Select(IManageHost& manage, const CDirRefTable& pictures)
{
    CDirRefTable folders;
    for (const DirEntryRefCountPtr& picture : pictures)
        if (const DirEntryRefCountPtr folder = picture->GetParent();
            std::ranges::find(folders, folder) == folders.end())
            folders.Add(folder);
    if (folders.GetCount() != 1 || manage.GetSingleFolder() != folders[0])
        manage.OnFoldersSelected(folders);
    manage.SelectEntries(pictures);
}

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
    if (!outcome.changed.IsEmpty())
        BroadcastDirEntriesReplaced(outcome.changed);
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
    constexpr qsizetype Most = 10;
    QStringList names;
    for (const QString& path : outcome.leftOut.first(std::min(Most, outcome.leftOut.size())))
        names << orv::ToDisplayName(path);
    if (outcome.leftOut.size() > Most)
        names << orv::Str(59113, "and %1 more").arg(outcome.leftOut.size() - Most);
    const QString text = outcome.text.arg(names.join(u'\n'));
    const auto findManage = [&] { return application.GetModeRegistry().FindManageWindowForCommand(); };
    if (outcome.toSelect.IsEmpty() || !findManage())
        MirellMessageBox(frame, text);
    else if (MirellMessageBox(frame, text, MessageButtons::OkCancel, MessageIcon::Warning,
                 {.action = orv::Str(133124, "Select them"), .cancel = orv::Str(59006, "Close")})
        == MessageAnswer::Ok)
        if (IManageHost* const manage = findManage())
            Select(*manage, outcome.toSelect);
}
