#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QAbstractEventDispatcher>
#include <QWidget>

#include <thread>

QString FinishOrExplain(const std::function<void()>& work)
{
    try {
        work();
        return {};
    } catch (const std::bad_alloc&) {
        return orv::Str(115035, "The work couldn't be finished.");
    } catch (const std::exception& error) {
        return orv::Str(115036, "The work couldn't be finished.").arg(QString::fromUtf8(error.what()));
    } catch (...) {
        return orv::Str(115037, "The work couldn't be finished.");
    }
}

ORV_ProgressMarqueeResult CMirellMarqueeProgressDialog::Run(QWidget* owner, const MarqueeProgressParams& params)
{
    const QPointer<QWidget> survivor = owner;
    bool succeeded = false, wasCancelled = false;
    QString trouble; // what the work threw, and so couldn't say itself
    {
        CMirellGenericProgress progress(owner, params.title, params.showDelayMs, params.hasSecondLine);
        progress.SetText(params.text);
        progress.ShowCancelButton(params.canCancel);
        if (params.letsType)
            progress.LetTypingGoOn();
        std::atomic<bool> finished = false;
        const auto work = [&, waiting = QAbstractEventDispatcher::instance()] {
            trouble = FinishOrExplain([&] { succeeded = params.work(progress); });
            finished = true;
            waiting->wakeUp();
        };
        std::jthread worker;
        progress.WaitUntil([&] {
            if (!worker.joinable() && !finished) // no earlier: inside a question of the work, it would never end
                try {
                    worker = std::jthread(work);
                } catch (const std::exception&) { // the system has no thread left
                    trouble = orv::Str(115035, "The work couldn't be finished.");
                    finished = true;
                }
            return finished.load();
        });
        wasCancelled = progress.IsCancelled();
    }
    if (!trouble.isEmpty())
        MirellMessageBox(survivor, trouble, MessageButtons::Ok, MessageIcon::Error, {.title = params.title});
    else if (wasCancelled)
        return ORV_ProgressMarqueeResult::Cancelled;
    return succeeded ? ORV_ProgressMarqueeResult::Succeeded : ORV_ProgressMarqueeResult::Failed;
}
