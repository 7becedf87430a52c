#include "Products/Mirell/FileOperations/CRotateCommand.h"

#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/SmallWork.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"

#include <unordered_map>
#include <unordered_set>

using orv::Str;

namespace {

void TellTurned(const WaitingTurn& turn)
{
    CDirRefTable seen = turn.links;
    seen.Add(turn.picture);
    BroadcastDirEntriesReplaced(seen, FacesThere::AreKnown); // they were turned, too
}

} // namespace

void CRotateCommand::Rotate(IBrowser& browser, const CDirRefTable& entries, int degrees)
{
    auto* command = browser.GetFrameWnd()->findChild<CRotateCommand*>(QString(), Qt::FindDirectChildrenOnly);
    if (!command)
        command = new CRotateCommand(browser);
    command->Add(entries, degrees);
    if (!command->m_isTurning)
        command->TurnNext();
}

void CRotateCommand::Add(const CDirRefTable& entries, int degrees)
{
    constexpr int Whole = 360;
    std::unordered_map<const IDirEntry*, WaitingTurn*> waiting;
    for (WaitingTurn& turn : m_waiting)
        waiting.emplace(turn.picture.Get(), &turn);
    std::unordered_set<const WaitingTurn*> added; // several groups may show a picture, and a link stand beside it
    for (const DirEntryRefCountPtr& entry : entries) {
        if (!IsStillPicture(*entry))
            continue;
        const DirEntryRefCountPtr target = entry->GetLinkTarget();
        const DirEntryRefCountPtr& file = target ? target : entry;
        WaitingTurn*& turn = waiting[file.Get()];
        if (!turn)
            turn = &m_waiting.emplace_back(file, 0);
        if (target)
            turn->links.Add(entry);
        if (added.insert(turn).second) {
            turn->degrees = (turn->degrees + degrees) % Whole;
            turn->storesUpright |= degrees == 0;
        }
    }
    std::erase_if(m_waiting, [](const WaitingTurn& turn) { return turn.degrees == 0 && !turn.storesUpright; });
    m_isNoted = false;
}

void CRotateCommand::StoreUpright(
    IBrowser& browser, const CDirRefTable& entries, orv::Option<bool> orv::CGenericOptions::*asks)
{
    const auto options = browser.GetOptions()->Get<orv::CGenericOptions>();
    if (const bool warns = (*options.Lock()).*asks; warns) {
        MessageAnswer remembered = MessageAnswer::None;
        if (MirellMessageBox(browser.GetFrameWnd(), Str(11005, "The picture can be rotated without loss"),
                MessageButtons::OkCancel, MessageIcon::Question,
                {.action = Str(22091, "Rotate"), .checkText = Str(165, "Don't ask again"), .remembered = &remembered})
            != MessageAnswer::Ok)
            return;
        (*options.Lock()).*asks = remembered == MessageAnswer::None;
    }
    Rotate(browser, entries, 0);
}

CRotateCommand::CRotateCommand(IBrowser& browser)
    : QObject(browser.GetFrameWnd())
    , m_browser(browser)
    , m_progress(new CMirellStatusBarAnimation(browser.GetFrameWnd()->StatusBar(), [this] { Cancel(); }))
{
    m_progress->AskBeforeClosing(Str(22090, "Rotating picture"), [self = QPointer(this)] {
        if (self)
            self->Cancel();
    });
    m_progress->SetNoted();
}

CRotateCommand::~CRotateCommand()
{
    m_port.Close();
    if (!m_waiting.empty())
        TurnRest();
    LeaveSmallWork(m_threads);
}

// The program's end stops it. What couldn't be turned stays noted, so the next start tells of it.
void CRotateCommand::TurnRest()
{
    const auto turn = [waiting = m_waiting, isNoted = m_isNoted, note = m_note ? m_note : std::make_shared<CTurnNote>(),
                          turned = m_turned, port = Application() ? Application()->Port() : orv::UiPort()](auto& quit) {
        TurnOutcome outcome = turned.get();
        bool areAllDone = !outcome.fault;
        if (!isNoted)
            note->Keep(waiting, {});
        for (const WaitingTurn& next : waiting) {
            CPendingWrites::Get().WaitFor(CDirRefTable({next.picture}), quit.GetStopToken());
            if (outcome.endsAll || quit.IsQuitRequested())
                return;
            note->Begin(*next.picture);
            outcome = TurnPicture(*next.picture, next.degrees, {});
            areAllDone &= !outcome.fault;
            port.Post([next] { TellTurned(next); });
        }
        if (areAllDone)
            note->End();
    };
    if (CModeFrameWnd::s_smallWork)
        CModeFrameWnd::s_smallWork->Start(QStringLiteral("Turn the rest"), turn);
}

void CRotateCommand::Cancel()
{
    m_waiting.clear();
    std::exchange(m_cancel, {}).request_stop();
    EndNote();
}

void CRotateCommand::EndNote()
{
    if (m_note)
        m_threads.Start(
            QStringLiteral("All are turned"), [note = std::exchange(m_note, nullptr)](auto&) { note->End(); });
}

void CRotateCommand::TurnNext()
{
    m_isTurning = !m_waiting.empty();
    if (!m_isTurning) {
        EndNote();
        m_done = 0;
        m_progress->Stop();
        std::exchange(m_log, {}).Show(m_browser.GetFrameWnd(), Str(22023, "Problems"));
        return;
    }
    const int count = m_done + static_cast<int>(m_waiting.size());
    m_progress->SetProgress(Str(22092, "%1 %2 %3 %4")
                                .arg(Str(22090, "Rotating picture"), QLocale().toString(m_done + 1), Str(11057, "of"),
                                    QLocale().toString(count)),
        m_done, count);
    if (!m_note && m_waiting.size() > 1)
        m_note = std::make_shared<CTurnNote>();
    const bool notes = m_note && !std::exchange(m_isNoted, true);
    const auto turned = std::make_shared<std::promise<TurnOutcome>>();
    m_turned = turned->get_future();
    const auto turnFirst = [this, port = m_port, stop = m_cancel.get_token(), turn = m_waiting.front(), note = m_note,
                               all = notes ? m_waiting : std::deque<WaitingTurn>(), turned](auto&) {
        if (!all.empty())
            note->Keep(all, stop);
        CPendingWrites::Get().WaitFor(CDirRefTable({turn.picture}), stop);
        if (note)
            note->Begin(*turn.picture);
        const TurnOutcome outcome = TurnPicture(*turn.picture, turn.degrees, stop);
        turned->set_value(outcome);
        port.Post([this, turn, outcome] {
            if (outcome.endsAll)
                m_waiting.clear();
            OnTurned(turn, outcome.fault);
        });
    };
    m_threads.Start(QStringLiteral("Turn a picture"), turnFirst);
    m_waiting.pop_front();
}

void CRotateCommand::OnTurned(const WaitingTurn& turn, const std::optional<CImageProcessingErrorLog::Entry>& fault)
{
    ++m_done;
    if (fault)
        m_log.AddEntry(*fault);
    else
        TellTurned(turn);
    TurnNext();
}
