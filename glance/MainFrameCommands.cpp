// The commands of the small viewer. Their places and keys stand in the menus 4401 and 4402 of the resources.
#include "Common/Platform/FileAssociations.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Programs.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/UIControls/Wallpaper/SetDesktopWallpaper.h"
#include "Common/Utils/CHelpLauncher.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "glance/CGlanceOptionsDlg.h"
#include "glance/CMainFrameWnd.h"
#include "glance/Commands.h"
#include "Products/Mirell/Chrome/AboutBox.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/PictureView/ShownWallpaper.h"

#include <QTimer>
#include <QWindow>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const QString s_mainProgram = u"MirellDesk"_s;
constexpr int HelpTopic = 14;

} // namespace

void CMainFrameWnd::TakeFileCommands()
{
    const auto needsFile = [this](CmdUI& ui) { ui.enabled = m_view->HasFile(); };
    On(Cmd::GlanceOpen, [this] { ShowOpenDialog(); });
    On(Cmd::GlanceClose, [this] { close(); });
    On(
        Cmd::GlanceDelete, [this] { m_view->DeleteCurrentFile(); }, needsFile);
    On(
        Cmd::GlanceRename, [this] { m_view->RenameCurrentFile(); }, needsFile);
    On(
        Cmd::GlanceReload, [this] { m_view->Reload(); }, needsFile);
    On(
        Cmd::GlanceCopy, [this] { m_view->CopyToClipboard(); },
        [this](CmdUI& ui) { ui.enabled = m_view->HasPicture(); });
    On(
        Cmd::GlanceSaveAs, [this] { m_view->SaveImageAs(); },
        [this](CmdUI& ui) { ui.enabled = m_view->HasPicture() && !m_view->GetEntry()->IsRaw(); });
    for (const auto& [id, degrees] : {std::pair(Cmd::GlanceTurnRight, 90), std::pair(Cmd::GlanceTurnLeft, -90)})
        On(
            id, [this, degrees = degrees] { m_view->Rotate(degrees); },
            [this](CmdUI& ui) { ui.enabled = m_view->CanRotate(); });
}

void CMainFrameWnd::TakeStepCommands()
{
    const auto take = [this](int direction, int step, int end, int pageStep, int pageEnd) {
        const auto canStep = [this, direction](CmdUI& ui) { ui.enabled = m_view->CanStep(direction); };
        const auto hasPage = [this, direction](CmdUI& ui) { ui.enabled = m_view->CanStepPage(direction); };
        On(
            step, [this, direction] { m_view->Step(direction); }, canStep);
        On(
            end, [this, direction] { m_view->GoToEnd(direction); }, canStep);
        On(
            pageStep, [this, direction] { m_view->GoToPage(m_view->GetPage().page + direction); }, hasPage);
        On(
            pageEnd, [this, direction] { m_view->GoToPage(direction < 0 ? 0 : m_view->GetPage().pageCount - 1); },
            hasPage);
    };
    take(-1, Cmd::GlancePrevious, Cmd::GlanceFirst, Cmd::GlancePreviousPage, Cmd::GlanceFirstPage);
    take(+1, Cmd::GlanceNext, Cmd::GlanceLast, Cmd::GlanceNextPage, Cmd::GlanceLastPage);
}

void CMainFrameWnd::TakeViewCommands()
{
    const auto needsPicture = [this](CmdUI& ui) { ui.enabled = m_view->HasPicture(); };
    On(
        Cmd::GlanceZoomIn, [this] { m_view->ZoomStep(1); }, needsPicture);
    On(
        Cmd::GlanceZoomOut, [this] { m_view->ZoomStep(-1); }, needsPicture);
    for (const auto& [id, mode] :
        {std::pair(Cmd::GlanceActualSize, ZoomMode::ActualSize), std::pair(Cmd::GlanceFitWindow, ZoomMode::FitWindow)})
        On(
            id, [this, mode = mode] { m_view->SetUsualZoom(mode); },
            [this, needsPicture, mode = mode](CmdUI& ui) {
                needsPicture(ui);
                ui.checkable = true;
                ui.checked = m_view->GetUsualZoom() == mode;
            });

    const auto toggle = [this](int id, Option<bool>& option) {
        On(
            id,
            [this, &option] {
                SavePlacement(); // the window's own, before the whole screen
                option = !option;
                UpdateBars();
            },
            [this, &option](CmdUI& ui) {
                ui.enabled = !m_settings.fullScreen || &option == &m_settings.fullScreen; // there are no bars then
                ui.checkable = true;
                ui.checked = option;
            });
    };
    toggle(Cmd::GlanceFullScreen, m_settings.fullScreen);
    toggle(Cmd::GlanceToolBar, m_settings.showToolbar);
    toggle(Cmd::GlanceStatusBar, m_settings.showStatus);
}

void CMainFrameWnd::TakeProgramCommands()
{
    for (const auto& [id, how] :
        {std::pair(Cmd::GlanceToManage, u"--select-images"_s), std::pair(Cmd::GlanceToView, u"--"_s),
            std::pair(Cmd::GlanceToEdit, u"--edit"_s), std::pair(Cmd::GlanceToDevelop, u"--develop"_s)})
        On(
            id,
            [this, how = how] {
                if (m_view->HasFile() && m_view->ConfirmLeaveImage())
                    HandOffToMainProgram({how, m_view->GetEntry()->GetPath()});
            },
            [this](CmdUI& ui) { ui.enabled = m_view->HasFile(); });
    On(Cmd::GlanceToMedia, [this] {
        if (m_view->ConfirmLeaveImage())
            HandOffToMainProgram({u"--media"_s});
    });
    On(
        Cmd::GlancePrint,
        [this] {
            if (m_view->HasFile() && m_view->ConfirmLeaveImage())
                HandOffToMainProgram({u"--print"_s, m_view->GetEntry()->GetPath()}, Afterwards::Stay);
        },
        [this](CmdUI& ui) { ui.enabled = m_view->HasFile(); });
    On(Cmd::GlanceOptions, [this] { ShowOptions(); });
    On(Cmd::GlanceUseForAll, [this] {
        const auto made = MakeDefaultProgram(u"MirellGlance"_s, Str(103, "MirellGlance"), GetPictureTypes());
        MirellMessageBox(this,
            Str(made ? TextId(153, "Pictures open with this viewer from now on.")
                     : TextId(168, "The desktop's settings couldn't be changed.")),
            MessageButtons::Ok, made ? MessageIcon::Information : MessageIcon::Warning);
    });
    On(Cmd::GlanceAbout, [this] { ShowAboutBox(this); });
    const CHelpLauncher help(QString::fromUtf16(ApplicationKeyPath));
    On(Cmd::GlanceHelp, [this, help] { OpenOrTell(this, help.GetAddress(HelpTopic)); });
}

// For who wants to be told, as the main program does at its start.
void CMainFrameWnd::AskAboutDefaultViewer()
{
    COptions options;
    const auto wish = options.Get<CDefaultPhotoViewerOptions>();
    const auto opensHere = [](const QString& type) {
        return OpensByDefault(u"MirellGlance"_s, type) || OpensByDefault(u"MirellDesk"_s, type);
    };
    if (!wish->alwaysCheckDefaultPhotoViewerAtStartup || QApplication::activeModalWidget()
        || std::ranges::all_of(GetPictureTypes(), opensHere))
        return;
    MessageAnswer remembered = MessageAnswer::None;
    const MessageAnswer answer
        = MirellMessageBox(this, Str(223013, "Pictures that you open in the file manager open with another program."),
            MessageButtons::OkCancel, MessageIcon::Question,
            {.action = Str(222246, "Open pictures with MirellDesk"),
                .checkText = Str(223014, "Don't tell me again"),
                .remembered = &remembered});
    if (remembered != MessageAnswer::None)
        wish->alwaysCheckDefaultPhotoViewerAtStartup = false;
    if (answer == MessageAnswer::Ok)
        OnCmdMsg(Cmd::GlanceUseForAll, nullptr);
}

void CMainFrameWnd::TakeWallpaperCommands()
{
    for (const auto& [id, style] : {std::pair(Cmd::GlanceWallpaper, WallpaperStyle::Fitted),
             std::pair(Cmd::GlanceWallpaperCentred, WallpaperStyle::Centred),
             std::pair(Cmd::GlanceWallpaperTiled, WallpaperStyle::Tiled)})
        On(
            id,
            [this, style = style] {
                if (m_view->ConfirmLeaveImage())
                    SetDesktopWallpaper(this, MakeShownWallpaper(*m_view, m_view->GetEntry()->GetPath(), style));
            },
            [this](CmdUI& ui) { ui.enabled = m_view->HasFile() && m_view->HasPicture(); });
    On(Cmd::GlanceWallpaperBack, [this] { RestoreDesktopWallpaper(this); });
}

void CMainFrameWnd::ShowOptions()
{
    SavePlacement(); // the window's own, before the whole screen
    if (CGlanceOptionsDlg(this, m_settings).exec() != QDialog::Accepted)
        return;
    if (windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint) != m_settings.alwaysOnTop)
        windowHandle()->setFlag(Qt::WindowStaysOnTopHint, m_settings.alwaysOnTop);
    m_view->ApplySettings();
    UpdateBars();
}

// A viewer without a picture has nothing to do.
void CMainFrameWnd::ShowOpenDialog()
{
    if (!m_view->ConfirmLeaveImage())
        return;
    const DirEntryRefCountPtr entry = m_view->GetEntry();
    const QString chosen = BrowseForFile(this,
        {.title = Str(124, "Open a picture"),
            .kinds
            = PlugInManager::GetInstance().BuildOpenFilter().value(0) + u";;"_s + Str(40120, "All files") + u" (*)"_s,
            .path = entry ? entry->GetPath() : QString(),
            .folder = GetKnownFolder(KnownFolder::Pictures)});
    if (!chosen.isEmpty())
        OpenPath(chosen);
    else if (!m_view->GetEntry())
        close();
}

void CMainFrameWnd::HandOffToMainProgram(const QStringList& arguments, Afterwards afterwards)
{
    const bool wasRunning = FindProgram(s_mainProgram).has_value();
    if (const auto started = StartProgram(s_mainProgram, arguments); !started) {
        const int code = started.error().code;
        MirellMessageBox(this,
            Str(code == ENOMEM        ? TextId(113, "MirellDesk couldn't be started because there")
                    : code == ENOENT  ? TextId(116, "MirellDesk couldn't be found.")
                    : code == ENOEXEC ? TextId(114, "MirellDesk couldn't be started because")
                                      : TextId(115, "MirellDesk couldn't be started.")),
            MessageButtons::Ok, MessageIcon::Warning, {.title = Str(107, "Open in MirellDesk")});
    } else if (afterwards == Afterwards::Stay) {
        return;
    } else if (wasRunning)
        close();
    else {
        setEnabled(false);
        WaitForMainProgram(100);
    }
}

// The picture stays on the screen until the other window has had time to come.
void CMainFrameWnd::WaitForMainProgram(int looksLeft)
{
    if (looksLeft > 0 && !FindProgram(s_mainProgram))
        QTimer::singleShot(100, this, [this, looksLeft] { WaitForMainProgram(looksLeft - 1); });
    else
        QTimer::singleShot(1000, this, &QWidget::close);
}
