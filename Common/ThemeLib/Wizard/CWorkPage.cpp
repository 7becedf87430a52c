#include "Common/ThemeLib/Wizard/CWorkPage.h"

#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/LeftThreads.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QGridLayout>
#include <QLabel>
#include <QProgressBar>

using orv::Str;

namespace {

constexpr int Fineness = 1000;

QString TimeLeft(qint64 seconds)
{
    return seconds < 120 ? Str(11156, "%1 seconds left").arg(std::max<qint64>(seconds, 2))
                         : Str(11155, "%1 minutes left").arg(seconds / 60);
}

} // namespace

bool CWorkPage::Host::OnProgress(int step, double part)
{
    const int now = step * Fineness + static_cast<int>(part * (Fineness - 1));
    if (m_shown.exchange(now) != now)
        m_port.Post([page = m_page, step, part] { page->ShowStep(step, part); });
    return !m_stop.stop_requested();
}

CWorkPage::CWorkPage(const QString& step, const QStringList& steps)
    : CMirellPropertyPage(step)
    , m_steps(steps)
    , m_bar(new QProgressBar)
    , m_left(Note({}))
{
    setFocusPolicy(Qt::TabFocus);
    auto* const rows = new QGridLayout;
    rows->setHorizontalSpacing(Look::PaneMargin);
    rows->setVerticalSpacing(Look::RowGap);
    rows->setColumnStretch(1, 1);
    for (int row = 0; row < steps.size(); ++row) {
        m_marks.push_back(new QLabel);
        m_marks.back()->setFixedWidth(16);
        m_names.push_back(new QLabel(steps[row]));
        rows->addWidget(m_marks.back(), row, 0);
        rows->addWidget(m_names.back(), row, 1);
    }
    Body()->addLayout(rows);
    Body()->addSpacing(Look::GroupGap);
    m_bar->setTextVisible(false);
    m_bar->setRange(0, Fineness);
    m_bar->setAccessibleName(step);
    Body()->addWidget(m_bar);
    Body()->addWidget(m_left);
    Body()->addStretch();
}

CWorkPage::~CWorkPage()
{
    m_port.Close();
}

void CWorkPage::OnSetActive()
{
    m_isRunning = true;
    m_hasFailed = m_isStopping = false;
    s_keepWorkInHand(); // who is killed the next moment has begun it, too
    setFocus();         // not on a button that Return would press
    m_step = -1;
    ShowStep(0, 0);
    m_runner.Run([this, port = m_port, work = m_work](const std::stop_token& stop) {
        Host host(this, port, stop);
        const QString trouble = FinishOrExplain([&] { work(host); });
        port.Post([this, trouble] { OnEnded(trouble); });
    });
    Q_EMIT Changed();
}

void CWorkPage::OnEnded(const QString& trouble)
{
    m_isRunning = false;
    m_hasFailed = !trouble.isEmpty(); // then there is no result to go on to
    if (!m_hasFailed)
        return Wizard()->Next();
    Q_EMIT Changed();
    MirellMessageBox(this, trouble, MessageButtons::Ok, MessageIcon::Error);
}

void CWorkPage::ShowStep(int step, double part)
{
    if (step < m_step) // two threads tell of it
        return;
    if (step != m_step) {
        m_step = step;
        m_since.start();
        m_bar->setValue(0);
        for (int row = 0; row < m_steps.size(); ++row) {
            QPixmap mark;
            if (row < step)
                mark = TintedIcon(QStringLiteral("check2"), Look::Dim()).pixmap(16);
            else if (row == step)
                mark = TintedIcon(QStringLiteral("arrow-right"), Look::Link()).pixmap(16);
            m_marks[static_cast<size_t>(row)]->setPixmap(mark);
            m_names[static_cast<size_t>(row)]->setFont(row == step ? Look::Strong() : font());
        }
    }
    m_bar->setValue(std::max(m_bar->value() * int(part > 0), static_cast<int>(part * Fineness)));
    const qint64 passed = m_since.elapsed() / 1000;
    m_left->setText(passed > 3 && part > 0.02 ? TimeLeft(qint64(double(passed) * (1 - part) / part)) : QString());
}

bool CWorkPage::OnQueryCancel()
{
    if (!m_isRunning)
        return true;
    const auto isSilent = [](const orv::Volume& volume) { return orv::IsSilent(volume.mountPoint); };
    if (m_isStopping && m_mayBeLeft && m_step != m_heldStep && std::ranges::any_of(orv::GetVolumes(), isSilent))
        return true; // it stops when the disk answers
    m_isStopping = true;
    m_left->setText(Str(162141, "Stopping…"));
    m_runner.Cancel();
    return false; // the work tells when it has stopped
}

void LeaveWizard::operator()(CMirellWizard* wizard) const
{
    if (std::ranges::none_of(wizard->findChildren<CWorkPage*>(), &CWorkPage::IsRunning))
        return delete wizard;
    wizard->setParent(nullptr); // whoever owns it would delete it
    orv::LeaveThread();
}
