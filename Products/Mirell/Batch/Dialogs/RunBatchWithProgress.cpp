#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"

#include <QElapsedTimer>

#include <atomic>

using orv::Str;

namespace {

class CProgressHost final : public IBatchHost {
public:
    CProgressHost(MP_Callbacks& progress, QString title)
        : m_progress(progress)
        , m_title(std::move(title))
    {
        m_time.start();
    }

    void OnProgress(int done, int total, const QString& path) override
    {
        constexpr qint64 LeastMs = 40; // the window must not wait for threads that tell of thousands
        const qint64 now = m_time.elapsed();
        qint64 last = m_shown;
        if (done < total && (now - last < LeastMs || !m_shown.compare_exchange_strong(last, now)))
            return;
        m_progress.SetPos(done, total);
        m_progress.SetText(
            Str(32931, "File %1 of %2")
                .arg(orv::FormatNumberForLocale(std::min(done + 1, total)), orv::FormatNumberForLocale(total)));
        m_progress.SetDetail(orv::ToDisplayName(orv::GetFileNamePart(path)));
    }
    void OnNoted() override { m_progress.SetNoted(); }
    [[nodiscard]] bool IsCancelled() const override { return m_progress.IsCancelled(); }
    [[nodiscard]] BatchAnswer Ask(const QString& what, const BatchQuestion& question) override
    {
        BatchAnswer answer = BatchAnswer::NoToAll; // of a window that has gone
        m_progress.RunOnUIThread([&](QWidget* dialog) {
            answer = AskYesNoAll(dialog->isVisible() ? dialog : dialog->parentWidget(), what, question, m_title);
        });
        return answer;
    }

private:
    MP_Callbacks& m_progress;
    QString m_title;
    QElapsedTimer m_time;
    std::atomic<qint64> m_shown = -1000;
};

} // namespace

BatchAnswer AskYesNoAll(QWidget* owner, const QString& what, const BatchQuestion& question, const QString& title)
{
    MessageAnswer forAll = MessageAnswer::None;
    const bool agrees
        = MirellMessageBox(owner, orv::ToDisplayName(orv::GetFileNamePart(what)) + u'\n' + question.text,
              MessageButtons::YesNo, MessageIcon::Question,
              {.action = question.action,
                  .title = title,
                  .checkText = question.isForOneOfMany ? Str(122061, "Do the same for all that follow") : QString(),
                  .remembered = &forAll,
                  .defaultAnswer = MessageAnswer::No,
                  .refusal = question.refusal.isEmpty() ? Str(122053, "Skip") : question.refusal})
        == MessageAnswer::Yes;
    if (forAll == MessageAnswer::None)
        return agrees ? BatchAnswer::Yes : BatchAnswer::No;
    return agrees ? BatchAnswer::YesToAll : BatchAnswer::NoToAll;
}

BatchReport RunWithProgress(
    QWidget* owner, const QString& title, const std::function<BatchReport(IBatchHost& host)>& work)
{
    BatchReport report;
    const auto run = [&](MP_Callbacks& progress) {
        CProgressHost host(progress, title);
        report = work(host);
        return true;
    };
    // Who clicks the next picture at once and gives it stars later must not find them at this one.
    CMirellMarqueeProgressDialog::Run(
        owner, {.title = title, .text = title, .work = run, .hasSecondLine = false, .letsType = true});
    return report;
}

BatchReport RunBatchWithProgress(
    QWidget* owner, const QString& title, CDataManager& dataManager, const BatchJob& job, const BatchRunner& run)
{
    return RunWithProgress(owner, title, [&](IBatchHost& host) {
        // What was saved in Develop a moment ago is in the new files, and nothing else needs the machine meanwhile.
        CBackgroundEngine::CHold held;
        static_cast<void>(held.FinishTasksOf(job.pictures, [&host](int, int) { return !host.IsCancelled(); }));
        BatchJob named = job;
        named.title = title;
        return run(dataManager, named, host);
    });
}

void ShowBatchLog(QWidget* owner, const BatchReport& report, const QString& title, const HideLogOption& hide)
{
    if (!report.stoppedBy.isEmpty())
        MirellMessageBox(owner, report.stoppedBy, MessageButtons::Ok, MessageIcon::Error, {.title = title});
    if (report.log.empty() || (hide.isHidden && !report.HasProblems()))
        return;
    CBatchProcessFinishLog log(owner, report.log, title);
    if (hide.remember)
        log.OfferToHide(hide.isHidden, hide.remember);
    log.exec();
}
