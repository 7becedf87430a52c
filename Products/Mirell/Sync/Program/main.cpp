// orv-sync carries a folder synchronisation out, beside the main program or without it.
//
//     orv-sync jfmstx "Name.ini"      now: shows its progress, asks about copies that differ, and tells what failed
//     orv-sync jfmstp "Name.ini"      when a timer says so: nobody is there
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/DesktopNotice.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/NamedLock.h"
#include "Common/Platform/Usage.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/ShortList.h"
#include "Products/Mirell/FileOperations/CImageProcessingErrorLog.h"
#include "Products/Mirell/FileOperations/FileQuestion.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/Sync/Engine/CSyncEngine.h"

#include <QApplication>
#include <QEventLoop>

#include <csignal>
#include <ranges>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

std::atomic<bool> s_ends = false; // the session, or somebody who has had enough

// Which of two files that differ counts, as a person sees them.
class CConflicts {
public:
    explicit CConflicts(CMirellGenericProgress& progress)
        : m_progress(progress)
    {
    }

    SyncAnswer Ask(const QString& source, const QString& copy, int left)
    {
        if (m_forAll)
            return *m_forAll;
        FileQuestion question = MakeFileQuestion({.state = FileOpContext::State::Exists,
                                                     .entry = m_files.GetEntryForPath(source),
                                                     .targetPath = copy,
                                                     .count = left},
            FileOpKind::Copy, true, {});
        question.text
            = Str(271050, "“%1” differs from its copy in “%2”. Replace the copy?")
                  .arg(orv::ToDisplayName(orv::GetFileNamePart(source)), orv::ToDisplayName(orv::GetParentPath(copy)));
        question.choices // Enter leaves a copy that may be the newer one
            = {{orv::TextId(122053, "Skip"), FileOpAnswer::Skip},
                {orv::TextId(122052, "Replace"), FileOpAnswer::Replace}};
        FileDecision decision;
        m_progress.RunOnUIThread([&](QWidget* dialog) { decision = AskFileQuestion(dialog, question); });
        const SyncAnswer answer = decision.answer == FileOpAnswer::Replace ? SyncAnswer::Replace
            : decision.answer == FileOpAnswer::Skip                        ? SyncAnswer::Skip
                                                                           : SyncAnswer::Stop;
        if (decision.forAll)
            m_forAll = answer;
        return answer;
    }

private:
    CMirellGenericProgress& m_progress;
    CDataManager m_files{{}}; // without a catalog
    std::optional<SyncAnswer> m_forAll;
};

// What each run did is added at the end.
class CSyncLog {
public:
    CSyncLog(const QString& path, const QString& name)
        : m_path(path)
    {
        constexpr uint64_t largest = 8 << 20;
        if (path.isEmpty())
            return;
        if (const auto info = orv::GetFileInfo(path); info && info->size > largest)
            static_cast<void>(orv::RenameFile(path, path + u".old"_s, orv::IfThere::Replace));
        static_cast<void>(orv::CreateFolders(orv::GetParentPath(path)));
        if (auto file = orv::OpenFile(path, QIODevice::WriteOnly | QIODevice::Append))
            m_file = std::move(*file);
        else
            Fail();
        Add(name);
    }
    void Add(const QString& line)
    {
        const QByteArray time = QDateTime::currentDateTime().toString(u"yyyy-MM-dd HH:mm:ss  "_s).toUtf8();
        if (m_file && (m_file->write(time + line.toUtf8() + '\n') < 0 || !m_file->flush())) // a full disk
            Fail();
    }
    [[nodiscard]] const QString& GetError() const { return m_error; }

private:
    void Fail() { m_error = Str(271051, "The log “%1” can't be written.").arg(orv::ToDisplayName(m_path)); }

    const QString m_path;
    std::unique_ptr<QFile> m_file;
    QString m_error;
};

QString Summarise(const SyncReport& report)
{
    if (!report.failure.isEmpty())
        return report.failure;
    QStringList lines{report.wasStopped ? Str(271052, "The synchronisation was stopped before its end.")
            : !report.problems.empty()  ? Str(271054, "Some files couldn't be brought over.")
            : !report.left.isEmpty()    ? Str(271206, "Some copies still differ.")
                                        : Str(271053, "The folders are in step.")};
    lines << Str(271055, "Files copied: %1").arg(orv::FormatNumberForLocale(report.copied));
    if (!report.left.isEmpty())
        lines << Str(271056, "Copies that differ and stayed as they were: %1")
                     .arg(orv::FormatNumberForLocale(report.left.size()));
    if (const auto missing = int64_t(report.problems.size()) + report.notReached; missing > 0)
        lines << Str(271057, "Files that weren't copied: %1").arg(orv::FormatNumberForLocale(missing));
    return lines.join(u'\n');
}

class CSyncRun {
public:
    CSyncRun(QString name, const SyncJobSettings& settings, bool isAttended)
        : m_name(std::move(name))
        , m_settings(settings)
        , m_isAttended(isAttended)
    {
    }

    bool Run(orv::CNamedMutex& running)
    {
        CSyncLog log(m_settings.writesLog ? m_settings.logFile : QString(), m_name);
        KeepSyncOutcome(m_name, {.ended = QDateTime::currentDateTime(), .failed = 1}); // unless it comes to its end
        if (m_isAttended)
            CMirellMarqueeProgressDialog::Run(nullptr,
                {.title = m_name,
                    .text = Str(271058, "Comparing the folders…"),
                    .work =
                        [&](MP_Callbacks& progress) {
                            Work(&progress, log);
                            return true;
                        },
                    .hasSecondLine = true,
                    .showDelayMs = 0});
        else
            Work(nullptr, log);
        const QString summary = Summarise(m_report);
        log.Add(summary.simplified());
        KeepSyncOutcome(m_name,
            {.ended = QDateTime::currentDateTime(),
                .copied = m_report.copied,
                .left = int(m_report.left.size()),
                .failed = int(m_report.problems.size()) + m_report.notReached + m_report.wasStopped,
                .failure = m_report.failure});
        running.Unlock(); // nobody may read the result before the timer's next run
        if (!log.GetError().isEmpty())
            Tell(summary + u'\n' + log.GetError());
        else if (!IsGood() || m_settings.tellsResult)
            Tell(summary);
        return IsGood();
    }

private:
    [[nodiscard]] bool IsGood() const
    {
        return m_report.failure.isEmpty() && m_report.problems.empty() && !m_report.wasStopped;
    }

    void Work(CMirellGenericProgress* progress, CSyncLog& log)
    {
        CSyncEngine::Host host{.goOn = [] { return !s_ends; }, .onDone = [&](const QString& line) { log.Add(line); }};
        std::optional<CConflicts> conflicts;
        if (progress) {
            host.goOn = [progress] { return !progress->IsCancelled() && !s_ends; };
            host.onProgress = [progress](const QString& path, uint64_t done, uint64_t total) {
                progress->SetText(Str(271059, "Copying"), 0);
                progress->SetText(orv::ToDisplayName(path), 1);
                progress->SetPos(qint64(done), qint64(total));
            };
            conflicts.emplace(*progress);
            host.ask = [&](const QString& source, const QString& copy, int left) {
                return conflicts->Ask(source, copy, left);
            };
        }
        m_report = CSyncEngine(m_settings, std::move(host)).Run();
    }

    void Tell(const QString& summary)
    {
        const QString title = Str(878, "Synchronise folders") + u": "_s + m_name;
        if (!m_isAttended) {            // a window would wait there, and hold up the next runs
            QStringList lines{summary}; // then the last problems first: one may have ended the run
            for (const auto& [path, reason] : m_report.problems | std::views::reverse)
                lines << orv::ToDisplayName(orv::GetFileNamePart(path)) + u": "_s + reason;
            return orv::ShowDesktopNotice(QApplication::applicationDisplayName(), title, orv::ShortList(lines, 4));
        }
        if (m_report.wasStopped && m_report.problems.empty())
            return; // by the person
        MirellMessageBox(nullptr, summary, MessageButtons::Ok,
            IsGood() ? MessageIcon::Information : MessageIcon::Warning, {.title = title});
        CImageProcessingErrorLog problems;
        for (const auto& [path, reason] : m_report.problems)
            problems.AddEntry({orv::ToDisplayName(path), reason, Str(271060, "Not copied")});
        problems.Show(nullptr, title);
        if (const QWidget* const list = QApplication::activeModalWidget()) { // the program ends after this
            QEventLoop open;
            QObject::connect(list, &QObject::destroyed, &open, &QEventLoop::quit);
            open.exec();
        }
    }

    const QString m_name;
    const SyncJobSettings m_settings;
    const bool m_isAttended;
    SyncReport m_report;
};

int Refuse(const QString& why, bool isAttended)
{
    if (isAttended)
        MirellMessageBox(nullptr, why);
    else
        orv::ShowDesktopNotice(QApplication::applicationDisplayName(), Str(878, "Synchronise folders"), why);
    return 1;
}

} // namespace

int main(int argc, char** argv)
{
    constexpr char usage[] = "orv-sync is started by MirellDesk and by the timers of its folder synchronisations.\n";
    if (orv::AnswersHelpOrVersion(argc, argv, "orv-sync", usage))
        return 0;
    const std::string_view token = argc == 3 ? argv[1] : "";
    const bool isAttended = token == "jfmstx";
    if (!isAttended && token != "jfmstp") {
        std::fputs(usage, stderr);
        return 2;
    }
    if (!isAttended || (!getenv("DISPLAY") && !getenv("WAYLAND_DISPLAY") && !getenv("QT_QPA_PLATFORM")))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    QApplication::setApplicationName(u"MirellDesk"_s);
    QApplication::setDesktopFileName(u"MirellDesk"_s);
    QApplication::setQuitOnLastWindowClosed(false);
    if (QString missing; !orv::ResourceLibrary::Load({}, &missing)) {
        qWarning("%s is missing", qPrintable(missing));
        return 1;
    }
    if (isAttended)
        StartTheme(orv::COptions().Get<orv::CGenericOptions>()->theme);

    QString name;
    const QString file = orv::FromFileBytes(argv[2]);
    const auto settings = ReadSyncFile(file, &name);
    if (!settings || name.isEmpty())
        return Refuse(
            Str(271061, "The synchronisation “%1” can't be read. Open its settings in MirellDesk and confirm them.")
                .arg(orv::ToDisplayName(orv::ReplaceFileExtension(file, {}))),
            isAttended);
    orv::CNamedMutex running(u"orv-sync "_s + name);
    if (!running.TryLock())
        return isAttended ? Refuse(Str(271062, "“%1” is running already.").arg(name), true) : 0;
    if (isAttended) {
        const auto note = [] { NoteCutOffWork(FindWorkInHand()); };
        EndInOrderOnSignals([] { s_ends = true; }, note); // an open question is cancelled first
        RescueWithoutDisplay(note);
    } else
        std::signal(SIGTERM, [](int) { s_ends = true; });
    return CSyncRun(name, *settings, isAttended).Run(running) ? 0 : 1;
}
