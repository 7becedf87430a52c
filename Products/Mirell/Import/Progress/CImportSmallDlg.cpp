#include "Products/Mirell/Import/Progress/CImportSmallDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CNoticeBar.h"
#include "Products/Mirell/Import/Run/CImportBackgroundTask.h"
#include "Products/Mirell/Shell/BringsFiles.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Shell/ModeRegistry.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <QTimerEvent>
#include <QToolButton>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;
using orv::TextId;

namespace {

constexpr QSize PictureSize(96, 64);
constexpr int Width = 480, LookAgainMs = 100;

// "about 20 seconds"; empty as long as it would be a guess.
QString DescribeTimeLeft(const CImportSession::Progress& now, uint64_t bytesBefore, qint64 elapsedMs)
{
    constexpr qint64 LeastMs = 3000, Minute = 60;
    if (elapsedMs < LeastMs || now.bytesDone <= bytesBefore || now.bytesDone >= now.bytes)
        return {};
    const double bytesPerMs = double(now.bytesDone - bytesBefore) / double(elapsedMs);
    const qint64 seconds = qint64(double(now.bytes - now.bytesDone) / bytesPerMs / 1000);
    return seconds >= 2 * Minute ? Str(263091, "about %1 minutes left").arg((seconds + Minute / 2) / Minute)
                                 : Str(263092, "about %1 seconds left").arg(std::max<qint64>(5, (seconds + 4) / 5 * 5));
}

} // namespace

void CImportSmallDlg::Start(IManageHost& host, std::shared_ptr<CImportSession> session)
{
    auto* const window = new CImportSmallDlg(host, session);
    window->PutIntoCorner();
    window->show();
    const auto bringBack = [port = window->m_port, window] { port.Post([window] { window->BringBack(); }); };
    if (auto* const engine = CBackgroundEngine::Instance())
        engine->AddTask(std::make_shared<CImportBackgroundTask>(std::move(session), bringBack));
}

CImportSmallDlg::CImportSmallDlg(IManageHost& host, std::shared_ptr<CImportSession> session)
    : CMirellDialog(host.GetFrameWnd(), Str(21534, "Import from %1").arg(session->source.name), Width)
    , m_host(host)
    , m_session(std::move(session))
    , m_picture(new QLabel)
    , m_title(Heading({}))
    , m_detail(new CMirellLabel)
    , m_bar(new QProgressBar)
    , m_pause(IconButton(u"pause-fill"_s, Str(275, "Pause")))
    , m_fold(PushButton(Str(263090, "Continue in the background")))
    , m_stop(PushButton(Str(17421, "Cancel")))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setObjectName(BringsFiles);
    m_picture->setFixedSize(PictureSize);
    m_picture->setAlignment(Qt::AlignCenter);
    m_bar->setTextVisible(false);
    m_bar->setFixedHeight(Look::Step);
    m_detail->setProperty(StyleMark::Quiet, true);
    auto* texts = new QVBoxLayout;
    texts->setSpacing(6);
    for (QWidget* part : std::initializer_list<QWidget*>{m_title, m_detail, m_bar})
        texts->addWidget(part);
    auto* row = new QHBoxLayout;
    row->setSpacing(Look::GroupGap);
    row->addWidget(m_picture);
    row->addLayout(texts, 1);
    Body()->addLayout(row);
    SetButtons({m_pause, nullptr, m_stop, m_fold});
    connect(m_pause, &QToolButton::clicked, this, [this] { Pause(!m_isPaused); });
    connect(m_fold, &QPushButton::clicked, this, [this] { m_isOver ? ShowPictures() : hide(); });
    connect(m_stop, &QPushButton::clicked, this, &CImportSmallDlg::reject);
    OnMsg<ThumbnailsReadyMsg>([this](auto&) {
        m_thumbnails.TakeReady();
        ShowPicture(m_shown);
    });
    m_fold->setFocus(); // a key that was meant for something else does no harm there
    m_time.start();
    m_look.start(LookAgainMs, this);
    ShowProgress();
}

CImportSmallDlg::~CImportSmallDlg()
{
    m_port.Close();
    if (!m_isOver) // its window goes, after the person agreed
        m_session->RequestStop();
}

QString CImportSmallDlg::GetWorkInHand() const
{
    return m_isOver || m_session->IsStopRequested() ? QString() : windowTitle();
}

// Out of the way of what the person goes on with.
void CImportSmallDlg::PutIntoCorner()
{
    constexpr int FrameHeight = 40; // of the desktop's title bar
    const QRect room = m_host.GetFrameWnd()->screen()->availableGeometry();
    ensurePolished();
    resize(Width, sizeHint().height());
    move(room.bottomRight() - QPoint(width() + Look::GroupGap, height() + FrameHeight + Look::GroupGap));
}

// After the file that is being copied.
void CImportSmallDlg::Pause(bool isPaused)
{
    m_isPaused = isPaused;
    m_session->SetPaused(isPaused);
    m_pause->setIcon(ThemeIcon(isPaused ? u"play-fill"_s : u"pause-fill"_s));
    m_pause->setToolTip(Str(isPaused ? TextId(276, "Resume") : TextId(275, "Pause")));
    m_pause->setAccessibleName(m_pause->toolTip());
    m_bytesBefore = m_session->GetProgress().bytesDone; // the time that is left is reckoned anew
    m_time.restart();
    ShowProgress();
}

void CImportSmallDlg::BringBack()
{
    show();
    raise();
    activateWindow();
}

void CImportSmallDlg::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_look.timerId())
        return CMirellDialog::timerEvent(event);
    if (!m_session->GetProgress().hasEnded)
        return ShowProgress();
    m_look.stop();
    ShowOutcome();
}

void CImportSmallDlg::ShowProgress()
{
    const CImportSession::Progress now = m_session->GetProgress();
    if (m_isOver)
        return;
    constexpr int Steps = 1000;
    m_bar->setRange(0, Steps);
    m_bar->setValue(now.bytes ? int(now.bytesDone * Steps / now.bytes) : 0);
    m_title->setText(Str(263093, "%1 of %2 files")
                         .arg(orv::FormatNumberForLocale(std::min(now.filesDone + 1, now.files)),
                             orv::FormatNumberForLocale(now.files)));
    if (!now.current)
        return;
    const QString left = m_isPaused ? Str(21936, "Paused") : DescribeTimeLeft(now, m_bytesBefore, m_time.elapsed());
    const QString name = now.current->GetDisplayName();
    m_detail->setText(left.isEmpty() ? name : Str(263094, "%1, %2").arg(name, left));
    ShowPicture(now.current);
}

void CImportSmallDlg::ShowPicture(const DirEntryRefCountPtr& entry)
{
    const QSize box = PictureSize * devicePixelRatioF();
    if (m_shown != entry) {
        m_shown = entry;
        m_thumbnails.Want(CDirRefTable({entry}), box);
    }
    if (const auto found = m_thumbnails.Lookup(entry, box); found && !found->image.isNull()) {
        QPixmap picture = QPixmap::fromImage(found->image);
        picture.setDevicePixelRatio(devicePixelRatioF());
        m_picture->setPixmap(picture);
    }
}

void CImportSmallDlg::ShowOutcome()
{
    m_isOver = true;
    QTimer::singleShot(3s, this, [this] { setObjectName(QString()); }); // the windows hear of files a little later
    const CImportSession::Outcome outcome = m_session->GetOutcome();
    const int newCount = outcome.imported.GetCount(), oldCount = outcome.thereBefore.GetCount();
    const int count = newCount + oldCount;
    for (const auto& problem : outcome.problems)
        m_problems.AddEntry(problem);
    if (count == 0 && (outcome.problems.empty() || isVisible()))
        return reject();
    m_title->setText(count == 0 ? Str(263010, "Nothing was imported")
            : newCount == 0     ? Str(263103, "No new pictures")
            : newCount == 1     ? Str(263095, "One picture was imported")
                                : Str(263096, "%1 pictures were imported").arg(orv::FormatNumberForLocale(newCount)));
    QStringList details;
    if (oldCount > 0)
        details << Str(263104, "Already there: %1").arg(orv::FormatNumberForLocale(oldCount));
    const CImportSession::Progress done = m_session->GetProgress();
    if (const int left = done.files - done.filesDone; left > 0 && m_session->IsStopRequested())
        details << Str(263119, "Not imported: %1").arg(orv::FormatNumberForLocale(left));
    if (!outcome.problems.empty())
        details << Str(263098, "Problems: %1").arg(outcome.problems.size());
    m_detail->setText(
        details.isEmpty() ? Str(263097, "All copies were read back and compared.") : details.join(u". "_s));
    m_fold->setText(newCount > 0 ? Str(263099, "Show the new pictures") : Str(263105, "Show them"));
    if (!isVisible())
        return Announce(count);
    m_bar->hide();
    m_pause->hide();
    ShowPicture(outcome.GetShown()[0]);
    m_fold->setDefault(true);
    m_stop->setText(Str(59006, "Close"));
    if (isActiveWindow())
        TellProblems(this);
}

// A window that comes up by itself takes the keys of whoever is typing, and Enter would mean something else.
void CImportSmallDlg::Announce(int count)
{
    auto* const notice = new CNoticeBar(m_host.GetFrameWnd(), m_title->text() + u". "_s + m_detail->text(),
        count > 0 ? m_fold->text() : Str(263102, "See what failed"),
        [this, count] { count > 0 ? ShowPictures() : reject(); });
    connect(this, &QObject::destroyed, notice, &QObject::deleteLater);
    connect(notice, &QObject::destroyed, this, &QObject::deleteLater);
}

void CImportSmallDlg::TellProblems(QWidget* owner)
{
    std::exchange(m_problems, {}).Show(owner, windowTitle());
}

void CImportSmallDlg::ShowPictures()
{
    const CImportSession::Outcome outcome = m_session->GetOutcome();
    CDirRefTable folders;
    for (const QString& folder : outcome.folders)
        folders.Add(m_session->data.GetEntryForPath(folder));
    if (folders.IsEmpty()) // all of them were put apart
        folders.Add(outcome.GetShown()[0]->GetParent());
    if (folders.GetCount() > 1 || m_host.GetSingleFolder() != folders[0]) // which would end the selection
        m_host.OnFoldersSelected(folders);
    m_host.GetFileListController()->SelectWhenListed(outcome.GetShown());
    BringToFront(*m_host.GetFrameWnd());
    reject();
}

void CImportSmallDlg::reject()
{
    if (m_isOver) {
        TellProblems(m_host.GetFrameWnd());
        return CMirellDialog::reject();
    }
    m_session->SetPaused(true);
    m_look.stop(); // an import that ends now, with nothing to show, would close this window below its question
    const bool stops
        = MirellMessageBox(this, Str(21547, "An import is still running. Stop it?"), MessageButtons::YesNo,
              MessageIcon::Question,
              {.action = Str(263100, "Stop"), .defaultAnswer = MessageAnswer::No, .refusal = Str(263101, "Continue")})
        == MessageAnswer::Yes;
    m_look.start(LookAgainMs, this);
    m_session->SetPaused(m_isPaused);
    if (stops)
        m_session->RequestStop(); // what has arrived is still finished
}
