#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessProgress2.h"

#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FitPixmap.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/BatchProcess/Run/ProcessJob.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QLabel>
#include <QProgressBar>

using namespace orv;

namespace {

QLabel* PictureLabel(const QString& name)
{
    auto* label = new QLabel;
    label->setAccessibleName(name);
    label->setAlignment(Qt::AlignCenter);
    label->setMinimumSize(240, 180);
    return label;
}

// Never "1 minutes": the larger unit begins at two.
QString TimeLeft(qint64 seconds)
{
    if (seconds < 2 * 60)
        return Str(11156, "%1 seconds left").arg(std::max<qint64>(seconds, 2));
    if (seconds < 2 * 3600)
        return Str(11155, "%1 minutes left").arg(seconds / 60);
    return Str(11154, "%1 hours and %2 minutes left").arg(seconds / 3600).arg(seconds % 3600 / 60);
}

} // namespace

// The run's side of the page.
class CBatchProcessProgress2::Host final : public IBatchHost {
public:
    Host(CBatchProcessProgress2* page, UiPort port, const std::stop_token& stop)
        : m_page(page)
        , m_port(std::move(port))
        , m_stop(stop)
    {
    }

    void OnProgress(int done, int total, const QString& /*path*/) override
    {
        m_port.Post([page = m_page, done, total] { page->ShowFiles(done, total); });
    }
    void OnNoted() override { m_page->m_isNoted = true; }
    // Several pictures are at work. The page follows one until that has nothing more to say.
    void OnStep(const QString& path, const QString& step, double part) override
    {
        const std::lock_guard guard(m_lock);
        const auto isYoungerThan = [this](int ms) { return m_since.isValid() && m_since.elapsed() < ms; };
        if (path != m_path ? isYoungerThan(500) : step == m_shownStep && isYoungerThan(50))
            return;
        m_path = path;
        m_shownStep = step;
        m_since.start();
        m_port.Post([page = m_page, path, step, part] {
            page->m_file->setText(Str(11066, "File: %1").arg(GetFileNamePart(path)));
            page->m_step->setText(Str(11067, "Step: %1").arg(step));
            page->m_steps->setValue(qRound(part * 100));
        });
    }
    [[nodiscard]] bool IsCancelled() const override { return m_stop.stop_requested(); }
    [[nodiscard]] BatchAnswer Ask(const QString& what, const BatchQuestion& question) override
    {
        BatchAnswer answer = BatchAnswer::NoToAll;
        m_port.Ask([&] { answer = AskYesNoAll(m_page, what, question); });
        return answer;
    }
    [[nodiscard]] std::optional<ExistingFileAnswer> AskAboutExisting(const QString& path) override
    {
        ExistingFileAnswer answer{OWM_SKIP, true}; // of a window that has gone
        m_port.Ask([&] {
            MessageAnswer forAll = MessageAnswer::None;
            const MessageAnswer chosen = MirellMessageBox(m_page,
                ToDisplayName(GetFileNamePart(path)) + u'\n' + Str(32928, "This file already exists."),
                MessageButtons::YesNoCancel, MessageIcon::Question,
                {.action = Str(25789, "Replace the file"),
                    .checkText = Str(122061, "Do the same for all that follow"),
                    .remembered = &forAll,
                    .defaultAnswer = MessageAnswer::No, // nothing is lost by Enter
                    .cancel = Str(25788, "Skip the file"),
                    .refusal = Str(25790, "Save under a new name")});
            answer = {chosen == MessageAnswer::Yes ? OWM_REPLACE
                    : chosen == MessageAnswer::No  ? OWM_RENAME
                                                   : OWM_SKIP,
                forAll != MessageAnswer::None};
        });
        return answer;
    }

private:
    CBatchProcessProgress2* const m_page;
    const UiPort m_port;
    const std::stop_token& m_stop;
    std::mutex m_lock; // guards those below
    QString m_path, m_shownStep;
    QElapsedTimer m_since;
};

CBatchProcessProgress2::CBatchProcessProgress2(BatchProcessRun& run, BatchReport& report)
    : CMirellPropertyPage(Str(162136, "Run"))
    , m_run(run)
    , m_report(report)
    , m_files(new QProgressBar)
    , m_steps(new QProgressBar)
    , m_left(new QLabel)
    , m_file(new QLabel)
    , m_step(new QLabel)
    , m_time(new QLabel)
    , m_before(PictureLabel(Str(26814, "Original")))
    , m_after(PictureLabel(Str(26713, "Result")))
{
    setFocusPolicy(Qt::TabFocus);
    auto* pictures = new QHBoxLayout;
    pictures->setSpacing(Look::GroupGap);
    pictures->addWidget(m_before, 1);
    pictures->addWidget(m_after, 1);
    Body()->addLayout(pictures, 1);
    for (QLabel* label : {m_file, m_step})
        label->setTextFormat(Qt::PlainText);
    for (QProgressBar* bar : {m_files, m_steps})
        bar->setTextVisible(false);
    m_files->setAccessibleName(Str(162137, "All pictures"));
    m_steps->setAccessibleName(Str(162138, "This step"));
    for (QWidget* line : std::initializer_list<QWidget*>{m_left, m_files, m_time, m_file, m_step, m_steps})
        Body()->addWidget(line);
}

CBatchProcessProgress2::~CBatchProcessProgress2()
{
    m_port.Close();
}

void CBatchProcessProgress2::OnSetActive()
{
    const auto show = [this, port = m_port](const CDIBPtr& before, const CDIBPtr& after) {
        port.Post([this, before = ToQImage(before), after = after ? ToQImage(after) : QImage()] {
            ShowPictures(before, after);
        });
    };
    Result<BatchJob> job = MakeProcessJob(m_run.profile, m_run.files, show);
    if (!job) // it was there a moment ago
        return Finish({.stoppedBy = QString::fromStdString(job.error().message)});
    job->title = Str(10704, "Batch process");
    m_isRunning = true;
    m_isStopping = m_isNoted = false;
    setFocus(); // not on a button that Return would press
    m_time->setText(Str(11153, "Working out the time left…"));
    ShowFiles(0, m_run.files.GetCount());
    m_since.invalidate();
    m_runner.Run([this, port = m_port, job = std::move(*job), data = m_run.browser.GetDataManager()](
                     const std::stop_token& stop) {
        Host host(this, port, stop);
        // What was saved in Develop a moment ago is in the new files, and nothing else needs the machine meanwhile.
        CBackgroundEngine::CHold held;
        static_cast<void>(held.FinishTasksOf(job.pictures, [&host](int, int) { return !host.IsCancelled(); }));
        BatchReport report;
        if (const QString trouble = FinishOrExplain([&] { report = RunBatch(*data, job, host); }); !trouble.isEmpty())
            report.stoppedBy = trouble;
        port.Post([this, report]() mutable {
            NameLeftOut(m_run.leftOut, report);
            Finish(report);
        });
    });
    Q_EMIT Changed();
}

void CBatchProcessProgress2::ShowFiles(int done, int total)
{
    if (total > 1)
        m_left->setText(
            Str(11065, "%1 pictures, %2 left").arg(QLocale().toString(total), QLocale().toString(total - done)));
    m_files->setRange(0, total);
    m_files->setValue(done);
    if (!m_since.isValid()) { // preparing is over, and some may have been left out
        m_since.start();
        m_doneBefore = done;
    } else if (done > m_doneBefore && done < total && m_since.elapsed() > 2000)
        m_time->setText(TimeLeft(m_since.elapsed() / 1000 * (total - done) / (done - m_doneBefore)));
}

// Both in one scale, so that a smaller result is seen to be smaller.
void CBatchProcessProgress2::ShowPictures(const QImage& before, const QImage& after)
{
    for (const auto& [label, picture] : {std::pair(m_before, &before), {m_after, &after}})
        label->setPixmap(FitPixmap(*picture, label->size(), *label));
}

void CBatchProcessProgress2::Finish(const BatchReport& report)
{
    m_isRunning = false;
    m_report = report;
    m_time->setText(report.stoppedBy.isEmpty() ? Str(11157, "Done") : QString());
    if (!report.stoppedBy.isEmpty()) {
        m_left->clear(); // it counts those that were left out
        MirellMessageBox(this, report.stoppedBy);
    }
    Q_EMIT Changed();
    Wizard()->Next();
}

QString CBatchProcessProgress2::GetWorkInHand() const
{
    return m_isRunning && !m_isStopping && !m_isNoted ? Str(10704, "Batch process") : QString();
}

// The run ends after the question; its report then leads to the last page.
bool CBatchProcessProgress2::OnQueryCancel()
{
    if (!m_isRunning)
        return true;
    if (AreDialogsDismissed()
        || MirellMessageBox(this, Str(11163, "The pictures aren't finished yet. Stop anyway?"), MessageButtons::YesNo,
               MessageIcon::Question,
               {.action = Str(162139, "Stop"), .defaultAnswer = MessageAnswer::No, .refusal = Str(162140, "Go on")})
            == MessageAnswer::Yes) {
        m_isStopping = true;
        m_step->setText(Str(162141, "Stopping…"));
        m_runner.Cancel();
    }
    return false; // it may have ended during the question: then its results are here by now
}
