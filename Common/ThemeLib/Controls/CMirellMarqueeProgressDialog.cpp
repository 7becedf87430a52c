#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QEventLoop>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

MP_Callbacks::MP_Callbacks(CMirellMarqueeProgressDialog* dialog)
    : m_dialog(dialog)
    , m_port(dialog)
{
}

void MP_Callbacks::SetPos(int done, int total, int line)
{
    m_port.Post([dialog = m_dialog, done, total, line] {
        QProgressBar* bar = dialog->m_lines.at(static_cast<size_t>(line)).bar;
        bar->setRange(0, total);
        bar->setValue(done);
    });
}

void MP_Callbacks::SetText(const QString& text, int line)
{
    m_port.Post([dialog = m_dialog, text, line] { dialog->m_lines.at(static_cast<size_t>(line)).text->setText(text); });
}

void MP_Callbacks::RunOnUIThread(const std::function<void(QWidget*)>& call)
{
    m_port.Ask([dialog = m_dialog, &call] { call(dialog); });
}

CMirellMarqueeProgressDialog::CMirellMarqueeProgressDialog(QWidget* owner, const MarqueeProgressParams& params)
    : CMirellDialog(owner, params.title, 420)
{
    for (int line = 0; line < (params.hasSecondLine ? 2 : 1); ++line) {
        auto* text = new QLabel(line == 0 ? params.text : QString());
        text->setWordWrap(true);
        auto* bar = new QProgressBar;
        bar->setTextVisible(false);
        bar->setRange(0, 0); // nobody knows yet how much there is
        bar->setAccessibleName(params.text);
        Body()->addWidget(text);
        Body()->addWidget(bar);
        m_lines.push_back({text, bar});
    }
    if (params.canCancel) {
        m_cancel = PushButton(orv::Str(17421, "Cancel"));
        connect(m_cancel, &QPushButton::clicked, this, &CMirellMarqueeProgressDialog::reject);
        SetButtons({nullptr, m_cancel});
    }
}

void CMirellMarqueeProgressDialog::reject()
{
    if (!m_cancel)
        return;
    m_callbacks.m_cancelled = true;
    m_cancel->setEnabled(false);
}

ORV_ProgressMarqueeResult CMirellMarqueeProgressDialog::Run(QWidget* owner, const MarqueeProgressParams& params)
{
    CMirellMarqueeProgressDialog dialog(owner, params);
    bool succeeded = false, finished = false;
    QString trouble; // what the work threw, and so couldn't say itself
    QEventLoop moment;
    std::jthread worker([&] {
        try {
            succeeded = params.work(dialog.m_callbacks);
        } catch (const std::bad_alloc&) {
            trouble = orv::Str(115035, "The work couldn't be finished.");
        } catch (const std::exception& error) {
            trouble = orv::Str(115036, "The work couldn't be finished.").arg(QString::fromUtf8(error.what()));
        } catch (...) {
            trouble = orv::Str(115037, "The work couldn't be finished.");
        }
        dialog.m_callbacks.m_port.Post([&] {
            finished = true;
            moment.quit();
            dialog.done(Accepted);
        });
    });
    // Short work ends without a window; clicks wait for it.
    QTimer::singleShot(params.showDelayMs, &moment, &QEventLoop::quit);
    moment.exec(QEventLoop::ExcludeUserInputEvents);
    if (!finished)
        dialog.exec();
    worker.join();
    dialog.m_callbacks.m_port.Close();

    if (!trouble.isEmpty()) {
        MirellMessageBox(owner, trouble, MessageButtons::Ok, MessageIcon::Error, {.title = params.title});
        return ORV_ProgressMarqueeResult::Failed;
    }
    if (dialog.m_callbacks.m_cancelled)
        return ORV_ProgressMarqueeResult::Cancelled;
    return succeeded ? ORV_ProgressMarqueeResult::Succeeded : ORV_ProgressMarqueeResult::Failed;
}
