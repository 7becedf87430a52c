#include "glance/CMainFrameWnd.h"

#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileAssociations.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"

#include <QClipboard>
#include <QFileDialog>
#include <QGuiApplication>
#include <QLabel>
#include <QMenuBar>
#include <QToolBar>

using namespace Qt::StringLiterals;
using orv::Str;

CMainFrameWnd::CMainFrameWnd()
    : m_view(new PView(m_settings, this))
    , m_status(new CMirellStatusBar(this))
{
    TakeFileCommands();
    TakeViewCommands();
    TakeHandOffCommands();
    SetKeys();
    CreateBars();
    setCentralWidget(m_view);
    setStatusBar(m_status);

    connect(m_view, &PView::StatusChanged, this, &CMainFrameWnd::UpdateStatus);
    connect(m_view, &CImageViewWnd::LeaveRequested, this, [this] { OnCmdMsg(32841, nullptr); });
    connect(m_view, &CImageViewWnd::FullScreenRequested, this, [this] { OnCmdMsg(4415, nullptr); });
    setWindowFlag(Qt::WindowStaysOnTopHint, m_settings.alwaysOnTop);
    UpdateStatus();
}

// ---- Commands

void CMainFrameWnd::TakeFileCommands()
{
    const auto needsPicture = [this](CmdUI& ui) { ui.enabled = m_view->GetPage().HasPixels(); };
    const auto needsFile = [this](CmdUI& ui) { ui.enabled = bool(m_view->GetEntry()); };
    On(4427, [this] { ShowOpenDialog(); });
    On(
        32778, [this] { m_view->DeleteCurrentFile(); }, needsFile);
    On(
        4416, [this] { m_view->SaveAs(); }, needsPicture);
    On(4412, [this] { close(); });
    On(
        4414, [this] { CopyPicture(); }, needsPicture);
    On(32800, [this] {
        const auto made = orv::MakeDefaultProgram(u"MirellGlance"_s, Str(103),
            {u"image/jpeg"_s, u"image/png"_s, u"image/tiff"_s, u"image/gif"_s, u"image/bmp"_s, u"image/webp"_s,
                u"image/heif"_s});
        m_status->ShowNotice(made ? Str(153) : QString::fromStdString(made.error().message));
    });
}

void CMainFrameWnd::TakeViewCommands()
{
    const auto needsPicture = [this](CmdUI& ui) { ui.enabled = m_view->GetPage().HasPixels(); };
    const auto before = [this](CmdUI& ui) { ui.enabled = m_view->CanStep(-1); };
    const auto behind = [this](CmdUI& ui) { ui.enabled = m_view->CanStep(1); };
    On(
        4417, [this] { m_view->Step(-1); }, before);
    On(
        4418, [this] { m_view->Step(1); }, behind);
    On(
        4420, [this] { m_view->NavigateTo(0); }, before);
    On(
        4421, [this] { m_view->NavigateTo(m_view->GetCount() - 1); }, behind);

    const auto hasPages = [this](CmdUI& ui) {
        const orv::ViewPage& page = m_view->GetPage();
        const bool isBack = ui.id == 4422 || ui.id == 4424;
        ui.enabled
            = page.pageCount > 1 && !page.isAnimated && (isBack ? page.page > 0 : page.page + 1 < page.pageCount);
    };
    On(
        4422, [this] { m_view->StepPage(-1); }, hasPages);
    On(
        4423, [this] { m_view->StepPage(1); }, hasPages);
    On(
        4424, [this] { m_view->SetPage(0); }, hasPages);
    On(
        4425, [this] { m_view->SetPage(m_view->GetPage().pageCount - 1); }, hasPages);

    const auto canTurn = [this](CmdUI& ui) {
        const DirEntryRefCountPtr entry = m_view->GetEntry();
        ui.enabled = m_view->GetPage().HasPixels() && entry && !IsRawFileName(entry->GetName());
    };
    On(
        32796, [this] { m_view->Rotate(90); }, canTurn);
    On(
        32797, [this] { m_view->Rotate(-90); }, canTurn);
    On(
        4407, [this] { m_view->ZoomStep(1); }, needsPicture);
    On(
        4406, [this] { m_view->ZoomStep(-1); }, needsPicture);
    const auto zoomMode = [this](orv::ZoomMode mode) {
        return [this, mode](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = m_view->GetZoomMode() == mode;
        };
    };
    On(
        4408, [this] { m_view->SetZoomMode(orv::ZoomMode::ActualSize); }, zoomMode(orv::ZoomMode::ActualSize));
    On(
        32803, [this] { m_view->SetZoomMode(orv::ZoomMode::FitWindow); }, zoomMode(orv::ZoomMode::FitWindow));
    On(
        4410, [this] { m_view->Reload(); }, needsPicture);

    const auto toggle = [this](int id, orv::Option<bool>& option) {
        On(
            id,
            [this, &option] {
                option = !option;
                UpdateBars();
            },
            [&option](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = option;
            });
    };
    toggle(4415, m_settings.fullScreen);
    toggle(32795, m_settings.showToolbar);
    toggle(32788, m_settings.showStatus);
}

void CMainFrameWnd::TakeHandOffCommands()
{
    const auto needsFile = [this](CmdUI& ui) { ui.enabled = bool(m_view->GetEntry()); };
    On(
        32841,
        [this] {
            HandOff({u"--select-images"_s, m_view->GetEntry()->GetPath()});
        },
        needsFile);
    On(
        32842,
        [this] {
            HandOff({u"--"_s, m_view->GetEntry()->GetPath()});
        },
        needsFile);
}

void CMainFrameWnd::SetKeys()
{
    const QHash<int, QList<QKeySequence>> keys{
        {4427, {QKeySequence::Open}},
        {32778, {Qt::Key_Delete}},
        {4412, {Qt::Key_Escape, Qt::CTRL | Qt::Key_W}},
        {4414, {QKeySequence::Copy}},
        {4416, {QKeySequence::Save}},
        {4417, {Qt::Key_PageUp, Qt::Key_Backspace}},
        {4418, {Qt::Key_PageDown, Qt::Key_Space}},
        {4420, {Qt::Key_Home}},
        {4421, {Qt::Key_End}},
        {4422, {Qt::SHIFT | Qt::Key_PageUp}},
        {4423, {Qt::SHIFT | Qt::Key_PageDown}},
        {4424, {Qt::SHIFT | Qt::Key_Home}},
        {4425, {Qt::SHIFT | Qt::Key_End}},
        {4407, {Qt::Key_Plus, Qt::Key_Equal}},
        {4406, {Qt::Key_Minus}},
        {4408, {Qt::Key_Slash}},
        {32803, {Qt::Key_Asterisk}},
        {4410, {Qt::Key_F5}},
        {32796, {Qt::Key_BracketRight, Qt::CTRL | Qt::ALT | Qt::Key_Right}},
        {32797, {Qt::Key_BracketLeft, Qt::CTRL | Qt::ALT | Qt::Key_Left}},
        {4415, {Qt::Key_F, Qt::Key_F11}},
        {32795, {Qt::CTRL | Qt::SHIFT | Qt::Key_T}},
        {32788, {Qt::CTRL | Qt::SHIFT | Qt::Key_B}},
        {32841, {Qt::Key_Return, Qt::Key_Enter}},
    };
    for (auto entry = keys.begin(); entry != keys.end(); ++entry)
        m_actions.SetShortcuts(entry.key(), entry.value());
}

// ---- Bars

void CMainFrameWnd::CreateBars()
{
    m_actions.FillMenuBar(menuBar(), 4401);
    m_view->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_view, &QWidget::customContextMenuRequested, this,
        [this](QPoint at) { m_actions.MakeMenu(4402, m_view)->popup(m_view->mapToGlobal(at)); });

    const auto add = [this](int name, const std::vector<int>& commands) {
        QToolBar* bar = addToolBar(Str(name));
        bar->setObjectName(QString::number(name));
        bar->setMovable(false);
        for (const int id : commands)
            if (id)
                bar->addAction(m_actions.Get(id));
            else
                bar->addSeparator();
        return bar;
    };
    m_tools = add(154, {4417, 4418, 0, 32797, 32796, 0, 4407, 4406, 0, 32778});
    m_handOff = add(156, {32841, 32842});
    m_handOff->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    auto* space = new QWidget;
    space->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    auto* label = new QLabel(Str(156) + u"  "_s);
    label->setEnabled(false);
    m_handOff->insertWidget(m_handOff->actions().first(), label);
    m_handOff->insertWidget(m_handOff->actions().first(), space);
}

void CMainFrameWnd::ShowInPlace()
{
    resize(1000, 750);
    restoreGeometry(QByteArray::fromBase64(m_settings.windowPlace->toLatin1()));
    UpdateBars();
    show();
}

void CMainFrameWnd::UpdateBars()
{
    const bool full = m_settings.fullScreen;
    menuBar()->setVisible(!full);
    m_tools->setVisible(!full && m_settings.showToolbar);
    m_handOff->setVisible(!full && m_settings.showToolbar);
    m_status->setVisible(!full && m_settings.showStatus);
    m_view->HidePointerWhenIdle(full && m_settings.hideCursorInFullScreen);
    setWindowState(windowState().setFlag(Qt::WindowFullScreen, full));
}

void CMainFrameWnd::UpdateStatus()
{
    m_actions.ScheduleUpdate();
    const DirEntryRefCountPtr entry = m_view->GetEntry();
    if (!entry) {
        setWindowTitle(Str(103));
        m_status->SetFacts({Str(150)});
        return;
    }
    const orv::ViewPage& page = m_view->GetPage();
    setWindowTitle(entry->GetDisplayName());
    QStringList facts{u"%1/%2"_s.arg(m_view->GetIndex() + 1).arg(m_view->GetCount()), entry->GetDisplayName()};
    if (const auto size = entry->GetFileSize())
        facts.append(orv::FormatByteSize(uint64_t(*size)));
    if (page.HasPixels())
        facts.append(u"%1 × %2, %3 bit, %4"_s.arg(page.nativeSize.width())
                         .arg(page.nativeSize.height())
                         .arg(page.bitsPerPixel)
                         .arg(orv::GetExtension(entry->GetName()).toUpper()));
    if (const auto time = entry->GetModifiedTime(); time != orv::FileTime::None)
        facts.append(orv::FormatDateTime(ToQDateTime(time)));
    facts.append(u"%1 %"_s.arg(int(m_view->GetZoom() * 100)));
    if (!page.errorText.isEmpty() && page.HasPixels())
        facts.append(page.errorText); // what could be read is shown
    m_status->SetFacts(facts);
}

void CMainFrameWnd::changeEvent(QEvent* event)
{
    QMainWindow::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange && isFullScreen() != m_settings.fullScreen) { // by the desktop
        m_settings.fullScreen = isFullScreen();
        UpdateBars();
    }
}

// Arrows move a picture that is larger than the view. Otherwise they go on to the next one, with Shift to the next
// page.
void CMainFrameWnd::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    const int direction = key == Qt::Key_Left || key == Qt::Key_Up ? -1
        : key == Qt::Key_Right || key == Qt::Key_Down              ? 1
                                                                   : 0;
    if (m_view->ScrollByKey(*event))
        return;
    if (direction == 0)
        QMainWindow::keyPressEvent(event);
    else if (event->modifiers() & Qt::ShiftModifier)
        m_view->StepPage(direction);
    else
        m_view->Step(direction);
}

void CMainFrameWnd::closeEvent(QCloseEvent* event)
{
    if (!m_view->ConfirmLeave())
        return event->ignore();
    if (!isFullScreen())
        m_settings.windowPlace = QString::fromLatin1(saveGeometry().toBase64());
    const QSize seen = m_view->GetFitBox({});
    m_settings.viewWidth = seen.width();
    m_settings.viewHeight = seen.height();
    m_settings.autoFitWindow = m_view->GetZoomMode() != orv::ZoomMode::ActualSize;
    m_settings.Save();
    QMainWindow::closeEvent(event);
}

// ---- Files

void CMainFrameWnd::OpenPath(const QString& path)
{
    if (!(GetFormatFlags(path) & FormatImage))
        return HandOff({u"--"_s, path});
    if (m_view->ConfirmLeave())
        m_view->Open(path);
    if (isMinimized())
        showNormal();
    raise();
    activateWindow();
}

void CMainFrameWnd::ShowOpenDialog()
{
    const DirEntryRefCountPtr entry = m_view->GetEntry();
    const QString folder = entry ? orv::GetParentPath(entry->GetPath()) : QString();
    const QString chosen = QFileDialog::getOpenFileName(this, Str(124), folder, Str(40120) + u" (*)"_s);
    if (!chosen.isEmpty())
        OpenPath(orv::FromFileBytes(QFile::encodeName(chosen).toStdString()));
}

// What is on the screen, at the size at which it was decoded.
void CMainFrameWnd::CopyPicture()
{
    QGuiApplication::clipboard()->setImage(orv::ToQImage(m_view->GetPage().dib));
}

void CMainFrameWnd::HandOff(const QStringList& arguments)
{
    if (const auto started = orv::StartProgram(u"MirellDesk"_s, arguments))
        close();
    else
        MirellMessageBox(this, started.error().code == ENOENT ? Str(116) : Str(115), MessageButtons::Ok,
            MessageIcon::Warning, {.title = Str(107)});
}
