#include "Products/Mirell/ScreenCapture/CScreenCapture.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/CPortalRequest.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/ClipboardImage.h"
#include "Products/Mirell/FileOperations/CopyPicture.h"
#include "Products/Mirell/OpenWith/COtherPrograms.h"
#include "Products/Mirell/ScreenCapture/CRegionPicker.h"
#include "Products/Mirell/ScreenCapture/CScreenCaptureDlg.h"
#include "Products/Mirell/ScreenCapture/X11Screen.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/Services.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QPainter>
#include <QScreen>
#include <QUrl>

#include <cerrno>

using namespace orv;
using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using Options = CScreenCaptureOptions;

namespace {

constexpr auto WindowsNeed = 600ms; // to be gone from the screen, with whatever the desktop does to them on their way

// In pixels of the screen. Qt scales sizes, but not where a screen begins.
QRect PixelsOf(const QScreen& screen)
{
    return {screen.geometry().topLeft(), (QSizeF(screen.size()) * screen.devicePixelRatio()).toSize()};
}

QRect AllScreens()
{
    QRect all;
    for (const QScreen* const screen : QGuiApplication::screens())
        all |= PixelsOf(*screen);
    return all;
}

QImage GrabDesktop()
{
    const QRect all = AllScreens();
    QImage desktop(all.size(), QImage::Format_RGB32);
    desktop.fill(Qt::black);
    QPainter painter(&desktop);
    for (QScreen* const screen : QGuiApplication::screens()) {
        QImage part = screen->grabWindow(0).toImage();
        if (part.isNull())
            return {};
        part.setDevicePixelRatio(1);
        painter.drawImage(PixelsOf(*screen).topLeft() - all.topLeft(), part);
    }
    return desktop;
}

bool IsOnScreen(const QWidget& window)
{
    return window.isVisible() && !window.isMinimized();
}

QPoint PointerPlace()
{
    const QScreen* const screen = QGuiApplication::screenAt(QCursor::pos());
    if (!screen)
        return QCursor::pos();
    const QPoint corner = screen->geometry().topLeft();
    return corner + (QPointF(QCursor::pos() - corner) * screen->devicePixelRatio()).toPoint();
}

} // namespace

void CScreenCapture::Begin(QWidget* owner, const QString& folder)
{
    static QPointer<CScreenCapture> s_running;
    if (s_running)
        return;
    s_running = new CScreenCapture(owner, folder);
    if (CScreenCaptureDlg(owner, s_running->m_options).exec() != QDialog::Accepted)
        return delete s_running;
    s_running->HideWindows();
    s_running->WaitForStart();
}

CScreenCapture::CScreenCapture(QWidget* owner, QString folder)
    : QObject(qApp)
    , m_owner(owner)
    , m_folder(std::move(folder))
{
}

CScreenCapture::~CScreenCapture()
{
    m_port.Close();
}

// ---- The windows

void CScreenCapture::HideWindows()
{
    Application()->GetModeRegistry().ForEachModeFrame([this](IModeInterface& each) {
        CModeFrameWnd* const frame = each.GetFrameWnd();
        if (!IsOnScreen(*frame))
            return;
        m_hidden.emplace_back(frame);
        if (X11Screen::IsThere())
            frame->setWindowState(frame->windowState() | Qt::WindowMinimized);
        else
            frame->hide(); // under Wayland only the person can bring a minimized window back
    });
}

void CScreenCapture::ShowWindows()
{
    m_start.stop();
    m_watch.stop();
    m_key.reset();
    for (const QPointer<CModeFrameWnd>& frame : std::exchange(m_hidden, {}))
        if (frame) {
            frame->show();
            BringToFront(*frame);
        }
}

void CScreenCapture::WaitForStart()
{
    const auto takeSoon = [this](std::chrono::milliseconds time) {
        m_start.setSingleShot(true);
        m_start.callOnTimeout(this, &CScreenCapture::Take);
        m_start.start(time);
    };
    if (m_options.start == Options::ByKey) {
        m_key = std::make_unique<CGlobalKey>(QKeySequence(m_options.key.Get()));
        if (!m_key->IsOurs()) {
            return Fail(Str(229430, "Another program uses this key. Choose another one."));
        }
        connect(m_key.get(), &CGlobalKey::Pressed, this, [takeSoon] { takeSoon(0ms); });
    } else
        takeSoon(std::max<std::chrono::milliseconds>(std::chrono::seconds(m_options.delay), WindowsNeed));

    m_watch.callOnTimeout(this, [this] {
        if (!std::ranges::all_of(m_hidden, [](const auto& frame) { return frame && !IsOnScreen(*frame); }))
            CallOff();
    });
    QTimer::singleShot(WindowsNeed, this, [this] {
        if (!m_hidden.empty())
            m_watch.start(300ms);
    });
}

// ---- The picture

void CScreenCapture::Take()
{
    m_start.stop();
    m_watch.stop();
    m_key.reset();
    if (!X11Screen::IsThere())
        return AskPortal();
    QImage desktop = GrabDesktop();
    if (desktop.isNull())
        return Fail(Str(4549, "The screenshot couldn't be taken."));
    if (m_options.withPointer && m_options.source != Options::FixedRegion && m_options.source != Options::DrawnRegion) {
        const X11Screen::Pointer pointer = X11Screen::ReadPointer();
        QPainter(&desktop).drawImage(pointer.place - AllScreens().topLeft(), pointer.picture);
    }
    Cut(desktop);
}

void CScreenCapture::AskPortal()
{
    const bool isDrawn = m_options.source == Options::DrawnRegion;
    const bool choosesThere = m_options.source != Options::Desktop && !isDrawn;
    CPortalRequest::Ask(this, u"Screenshot"_s, u"Screenshot"_s, {QString()}, {{u"interactive"_s, choosesThere}},
        [this, isDrawn](const Result<QVariantMap>& answer) {
            const QImage picture = answer ? QImage(QUrl(answer->value(u"uri"_s).toString()).toLocalFile()) : QImage();
            if (!answer && answer.error().code == ECANCELED)
                CallOff();
            else if (picture.isNull())
                Fail(Str(4549, "The screenshot couldn't be taken."));
            else if (isDrawn)
                Cut(picture);
            else
                Deliver(picture);
        });
}

void CScreenCapture::Cut(const QImage& desktop)
{
    const QRect all = AllScreens();
    QRect part = all;
    switch (m_options.source) {
    case Options::ActiveWindow:
        part = X11Screen::FindActiveWindow(X11Screen::Part::WithFrame);
        break;
    case Options::WindowContent:
        part = X11Screen::FindActiveWindow(X11Screen::Part::Content);
        break;
    case Options::WindowAtPointer:
        part = X11Screen::FindWindowAtPointer();
        break;
    case Options::FixedRegion: {
        const QSize size = QSize(m_options.width, m_options.height).boundedTo(all.size());
        part = QRect(PointerPlace() - QPoint(size.width(), size.height()) / 2, size);
        part.moveLeft(std::clamp(part.left(), all.left(), all.right() + 1 - size.width()));
        part.moveTop(std::clamp(part.top(), all.top(), all.bottom() + 1 - size.height()));
        break;
    }
    case Options::DrawnRegion: {
        auto* const picker = new CRegionPicker(desktop, QGuiApplication::primaryScreen()->virtualGeometry());
        connect(picker, &CRegionPicker::Picked, this,
            [this, desktop](const QRect& drawn) { drawn.isEmpty() ? CallOff() : Deliver(desktop.copy(drawn)); });
        return;
    }
    default:
        break;
    }
    part &= all;
    Deliver(desktop.copy((part.isEmpty() ? all : part).translated(-all.topLeft()))); // no window: all of it
}

// ---- Where it goes

void CScreenCapture::Deliver(const QImage& picture)
{
    ShowWindows();
    if (m_options.destination == Options::Editor)
        return OpenInEditor(picture);
    deleteLater();
    if (m_options.destination == Options::Clipboard) {
        PutPictureOnClipboard(picture, {});
        if (auto* const frame = qobject_cast<CModeFrameWnd*>(m_owner))
            frame->StatusBar()->ShowNotice(Str(229431, "The screenshot is on the clipboard."));
        return;
    }
    SaveAs(picture);
}

void CScreenCapture::SaveAs(const QImage& picture)
{
    const QString path = SaveClipboardImageAs(m_owner, *Application()->GetOptions(), Application()->GetDataManager(),
        picture, GetFolder(), Str(4544, "Save screenshot"), Str(4543, "Screenshot") + u".png"_s);
    if (path.isEmpty() || !m_folder.isEmpty())
        return;
    m_options.lastFolder = GetParentPath(path);
    m_options.Save();
}

QString CScreenCapture::GetFolder() const
{
    if (!m_folder.isEmpty())
        return m_folder;
    return IsFolder(m_options.lastFolder) ? m_options.lastFolder.Get() : GetKnownFolder(KnownFolder::Pictures);
}

// In the other program that people use most, else in Edit.
void CScreenCapture::OpenInEditor(const QImage& picture)
{
    m_threads.Start(u"Save a screenshot"_s, [=, this, port = m_port, folder = GetFolder()](auto&) {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::WriteOnly);
        const QString path = MakeUniqueFileName(PathCombine(folder, Str(4543, "Screenshot") + u".png"_s));
        const bool isSaved
            = !IsDiskAway(folder) && picture.save(&buffer, "PNG") && CreateFolders(folder) && ReplaceFile(path, bytes);
        port.Post([=, this] {
            if (!isSaved) {
                Fail(Str(4550, "The screenshot couldn't be saved."));
                return SaveAs(picture); // elsewhere
            }
            deleteLater();
            const auto* const programs = Service<COtherPrograms>();
            const auto program = programs ? programs->GetPreferred() : std::nullopt;
            if (!program || !StartProgramWithFiles(*program, {path}))
                Application()->ShowFiles(
                    CDirRefTable({Application()->GetDataManager().GetEntryForPath(path)}), AppMode::Edit);
        });
    });
}

void CScreenCapture::Fail(const QString& text)
{
    CallOff();
    MirellMessageBox(m_owner, text);
}

void CScreenCapture::CallOff()
{
    ShowWindows();
    deleteLater();
}
