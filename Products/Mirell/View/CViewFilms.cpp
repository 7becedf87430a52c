#include "Products/Mirell/View/CViewFilms.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Player/CPlugInView.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"

#include <QKeyEvent>

using namespace orv;

CViewFilms::CViewFilms(IViewerHost& host)
    : CViewerFeature(host)
    , m_mode(host.Get<CViewMode>())
{
    TakeCommands();
    connect(&Listing(), &CViewerListing::CurrentChanged, this, &CViewFilms::Follow);
    connect(&m_mode.View(), &CImageViewWnd::PlayRequested, this, [this] { Film().SetPlaying(!Film().IsPlaying()); });
    m_mode.View().installEventFilter(this);
    host.Attach(this);
}

CViewFilms::~CViewFilms()
{
    m_host.Detach(this);
}

bool CViewFilms::HasFilm() const
{
    return m_film && m_film->GetEntry();
}

bool CViewFilms::IsPlaying() const
{
    return m_film && m_film->IsPlaying();
}

CPlugInView& CViewFilms::Film()
{
    if (!m_film) {
        m_film = new CPlugInView(*m_host.GetOptions(), PlayerPlace::Window, &m_mode.View());
        connect(m_film, &CPlugInView::Changed, &Frame().Actions(), &CommandActions::ScheduleUpdate);
        connect(
            m_film, &CPlugInView::FullScreenRequested, this, [this] { m_host.SetFullScreen(!Frame().isFullScreen()); });
    }
    return *m_film;
}

void CViewFilms::TakeCommands()
{
    On(
        Cmd::PlayFilm, [this] { Film().SetPlaying(!Film().IsPlaying()); },
        [this](CmdUI& ui) {
            ui.enabled = HasFilm();
            ui.checkable = true;
            ui.checked = ui.enabled && m_film->IsPlaying();
        });
    On(
        Cmd::FilmFit, Cmd::FilmDoubleSize,
        [this](int id) { Film().SetScale(FilmScale(id - Cmd::FilmFit + int(FilmScale::Fit))); },
        [this](CmdUI& ui) {
            ui.enabled = HasFilm();
            ui.checkable = true;
            ui.checked = ui.enabled && int(m_film->GetScale()) == ui.id - Cmd::FilmFit + int(FilmScale::Fit);
        });
}

void CViewFilms::Follow()
{
    const DirEntryRefCountPtr entry = Listing().GetCurrent();
    const bool isWanted = entry && entry->IsMedia() && m_mode.View().isVisible() && !m_isAway;
    if (isWanted)
        Film().ShowEntry(entry);
    else if (m_film)
        m_film->Close();
    Frame().Actions().ScheduleUpdate();
}

void CViewFilms::Update(Observable* /*subject*/, const UpdateType* notification)
{
    if (!notification
        || (notification->code != Notification::BeforeModeHandOver
            && notification->code != Notification::AfterModeHandOver))
        return;
    m_isAway = notification->code == Notification::BeforeModeHandOver;
    Follow();
}

// While a film is there, its keys come before those of the menus.
bool CViewFilms::eventFilter(QObject* /*object*/, QEvent* event)
{
    switch (event->type()) {
    case QEvent::Show:
        m_isAway = false;
        [[fallthrough]];
    case QEvent::Hide:
        QMetaObject::invokeMethod(this, &CViewFilms::Follow, Qt::QueuedConnection); // when the window has settled
        return false;
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress: {
        const bool isTest = event->type() == QEvent::ShortcutOverride;
        const bool isOurs = HasFilm() && m_film->TakeKey(*static_cast<QKeyEvent*>(event), isTest);
        if (isOurs)
            event->accept();
        return isOurs;
    }
    default:
        return false;
    }
}
