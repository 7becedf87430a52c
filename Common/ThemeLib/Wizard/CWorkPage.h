// CWorkPage: the page of a wizard on which long work runs: its steps, how far it is, and Cancel.
//
//     m_page->SetWork({u"Copying files"_s, …}, [](CWorkPage::Host& host) { … host.OnProgress(0, 0.5) … });
//
// The work begins when the page is shown. Afterwards the wizard goes on by itself. After work that couldn't be finished
// it stays: what was chosen and typed is kept, and the way back to it is open.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"

#include <QElapsedTimer>

#include <memory>

class QLabel;
class QProgressBar;

class CWorkPage final
    : public CMirellPropertyPage
    , public ILongWork {
    Q_OBJECT

public:
    // What the work sees of the page; any thread.
    class Host {
    public:
        Host(CWorkPage* page, orv::UiPort port, std::stop_token stop)
            : m_page(page)
            , m_port(std::move(port))
            , m_stop(std::move(stop))
        {
        }
        bool OnProgress(int step, double part); // false: the person has cancelled
        [[nodiscard]] const orv::UiPort& Port() const { return m_port; }

    private:
        CWorkPage* const m_page;
        const orv::UiPort m_port;
        const std::stop_token m_stop;
        std::atomic<int> m_shown = -1;
    };
    using Work = std::function<void(Host&)>;

    CWorkPage(const QString& step, const QStringList& steps);
    ~CWorkPage() override;

    void SetWork(Work work) { m_work = std::move(work); }
    // Whoever cancels twice needn't wait for a disk that doesn't answer. For a wizard in a WizardPtr, whose work uses
    // only what lives as long as the program. Not in the step that keeps from others what they need.
    void AllowLeaving(int exceptInStep = -1)
    {
        m_mayBeLeft = true;
        m_heldStep = exceptInStep;
    }
    void SetWanted(std::function<bool()> isWanted) { m_isWanted = std::move(isWanted); }
    [[nodiscard]] bool IsRunning() const { return m_isRunning; }

    [[nodiscard]] bool IsWanted() const override { return !m_isWanted || m_isWanted(); }
    [[nodiscard]] bool IsComplete() const override { return !m_isRunning && !m_hasFailed; }
    [[nodiscard]] bool CanGoBack() const override { return m_hasFailed; }
    void OnSetActive() override;
    bool OnQueryCancel() override;
    [[nodiscard]] QString GetWorkInHand() const override
    {
        return m_isRunning && !m_isStopping ? GetStep() : QString();
    }

private:
    void ShowStep(int step, double part);
    void OnEnded(const QString& trouble);

    Work m_work;
    std::function<bool()> m_isWanted;
    QStringList m_steps;
    std::vector<QLabel*> m_marks, m_names;
    QProgressBar* m_bar;
    QLabel* m_left;
    int m_step = -1, m_heldStep = -1;
    bool m_isRunning = false, m_hasFailed = false, m_isStopping = false, m_mayBeLeft = false;
    QElapsedTimer m_since; // of the step
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last: the work ends first
};

// A wizard whose work was left is only hidden.
struct LeaveWizard {
    void operator()(CMirellWizard* wizard) const;
};
template<typename Wizard>
using WizardPtr = std::unique_ptr<Wizard, LeaveWizard>;
