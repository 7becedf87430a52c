// Manage hands the folder that it shows to MirellReel, which puts picture frames on the desktop.
#include "Common/Messaging/CSenderProcessManager.h"
#include "Common/Messaging/FrameMessages.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DesktopFrames/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

enum class HandOver { Done, Refused, NotInstalled };

HandOver ShowInFrame(const QString& folder, const std::stop_token& stop)
{
    CSenderProcessManager frames;
    frames.Init(ProgramId::Main, ProgramId::Frames);
    if (!frames.IsPeerRunning() && !StartProgram(GetProgramFile(ProgramId::Frames), {u"--nodefaultfolder"_s}))
        return HandOver::NotInstalled;
    frames.WaitForPeer(std::chrono::seconds(20), stop);
    const bool isShown = frames.SendCommand(
        static_cast<int32_t>(FrameMessage::ShowFolder), stop, QByteArray::fromStdString(ToFileBytes(folder)));
    return isShown || stop.stop_requested() ? HandOver::Done : HandOver::Refused;
}

// Not a root of the tree, and nothing inside an archive or on a camera: the frames read folders of the disk.
bool CanBeShown(const DirEntryRefCountPtr& folder)
{
    return folder && folder->GetFolderKind() == FolderKind::FileSystem && folder->GetCapabilities().isFileSystem;
}

class CDesktopFramesFeature final : public IManageFeature {
public:
    explicit CDesktopFramesFeature(IManageHost& host)
        : m_frame(*host.GetFrameWnd())
    {
        On(
            Cmd::ShowOnDesktop, [this, &host] { Show(host.GetSingleFolder()->GetPath()); },
            [&host](CmdUI& ui) { ui.enabled = CanBeShown(host.GetSingleFolder()); });
    }
    ~CDesktopFramesFeature() override { m_port.Close(); }

private:
    void Show(const QString& folder)
    {
        m_threads.Start(u"To the picture frames"_s, [this, port = m_port, folder](CThreadStore::CQuitThread& quit) {
            const HandOver outcome = ShowInFrame(folder, quit.GetStopToken());
            if (outcome != HandOver::Done)
                port.Post([this, outcome] { Tell(outcome); });
        });
    }
    void Tell(HandOver outcome)
    {
        MirellMessageBox(&m_frame,
            outcome == HandOver::NotInstalled
                ? Str(286000, "The program for picture frames is missing. Install MirellDesk again.")
                : Str(286001,
                    "The folder can't be shown on the desktop now. Close a frame, or the options of one, and try "
                    "again."));
    }

    CModeFrameWnd& m_frame;
    UiPort m_port{this};
    CThreadStore m_threads;
};

} // namespace

void JoinDesktopFrames()
{
    AddManageFeature<CDesktopFramesFeature>();
}
