#include "Products/Mirell/DevelopFiles/CDevelopSettingsBar.h"

#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/DevelopGroupTable.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopFiles/Commands.h"
#include "Products/Mirell/DevelopFiles/DevelopFacts.h"
#include "Products/Mirell/DevelopMode/Commands.h"
#include "Products/Mirell/Edit/EditSource.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QLabel>
#include <QStackedWidget>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int DelayMs = 60; // holding an arrow key in the list passes thirty pictures a second
const QString s_foldedValue = u"Folded settings"_s;

} // namespace

CDevelopSettingsBar::CDevelopSettingsBar(IBrowser& browser, int id)
    : CMirellDockingControlBar(id, browser.GetFrameWnd())
    , m_browser(browser)
{
    browser.Attach(this);
}

CDevelopSettingsBar::~CDevelopSettingsBar()
{
    m_port.Close();
    m_browser.Detach(this);
    if (m_list && m_list->GetFolded() != GetDevelopKey().GetString(s_foldedValue, {}).split(u'\n', Qt::SkipEmptyParts))
        GetDevelopKey().SetString(s_foldedValue, m_list->GetFolded().join(u'\n'));
}

void CDevelopSettingsBar::OnFirstShow()
{
    m_list = new mirell::CPropertyList;
    m_list->SetFolded(GetDevelopKey().GetString(s_foldedValue, {}).split(u'\n', Qt::SkipEmptyParts));
    m_message = Note({});
    m_message->setWordWrap(true);
    m_message->setAlignment(Qt::AlignCenter);
    m_message->setContentsMargins(Look::PaneMargin, Look::PaneMargin, Look::PaneMargin, Look::PaneMargin);
    m_pages = new QStackedWidget;
    m_pages->addWidget(m_message);
    m_pages->addWidget(m_list);

    auto* content = new QWidget;
    auto* rows = new QVBoxLayout(content);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addWidget(m_pages, 1);
    rows->addWidget(Divider());
    rows->addWidget(MakeButtons());
    setWidget(content);
}

QWidget* CDevelopSettingsBar::MakeButtons()
{
    auto* bar = new QWidget;
    auto* row = new QHBoxLayout(bar);
    row->setContentsMargins(Look::Step, Look::Step, Look::Step, Look::Step);
    for (const int command :
        {Cmd::CopyDevelopSettings, Cmd::PasteDevelopSettings, Cmd::ResetDevelopSettings, 0, Cmd::OpenInDevelop}) {
        if (!command) {
            row->addStretch();
            continue;
        }
        auto* button = new QToolButton;
        button->setDefaultAction(m_browser.GetFrameWnd()->Actions().Get(command));
        button->setAutoRaise(true);
        row->addWidget(button);
    }
    return bar;
}

void CDevelopSettingsBar::Update(Observable* /*subject*/, const UpdateType* notification)
{
    if (!notification || !m_list)
        return;
    switch (notification->code) {
    case Notification::DirEntriesChanged:
    case Notification::DirEntriesChangedAgain:
    case Notification::DirEntriesReplaced:
    case Notification::FolderChanged:
    case Notification::FolderChangedByFrame:
    case Notification::BrowseCompleted:
    case Notification::AfterModeHandOver:
        m_delay.start(DelayMs, this);
        break;
    default:
        break;
    }
}

void CDevelopSettingsBar::showEvent(QShowEvent* event)
{
    CMirellDockingControlBar::showEvent(event);
    m_delay.start(DelayMs, this); // hidden, it didn't follow
}

void CDevelopSettingsBar::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_delay.timerId())
        return CMirellDockingControlBar::timerEvent(event);
    m_delay.stop();
    if (IsSeen() && m_list)
        Read();
}

void CDevelopSettingsBar::Read()
{
    const CDirRefTable chosen = m_browser.GetEntries(EntrySource::ItemSelection);
    m_threads.QuitAll(false);
    if (chosen.IsEmpty())
        return Tell(Str(30942, "Select a picture to see its develop settings."));
    if (chosen.GetCount() > 1)
        return Tell(Str(30977, "Several pictures are selected."));
    m_threads.Start(
        u"Read develop settings"_s, [this, port = m_port, listed = chosen[0]](CThreadStore::CQuitThread& quit) {
            const DirEntryRefCountPtr picture = FollowLink(listed);
            const bool isTaken = Takes(BatchTakes::Developable, *picture);
            CDevelopParams params;
            const QString text = isTaken ? CImageProxyUtil::GetSettings(*picture) : QString();
            const bool isRead = DeserializeDevelopParams(text, params);
            port.Post([=, this, stop = quit.GetStopToken(), groups = DescribeDevelopSettings(params)] {
                if (stop.stop_requested())
                    return;
                if (!isRead || groups.empty())
                    return Tell(!isTaken     ? Str(30979, "This file can't be developed.")
                            : text.isEmpty() ? Str(30941, "This picture has no develop settings.")
                            : !isRead        ? Str(301070, "The develop settings of this picture can't be read.")
                                             : Str(31072, "All develop settings of this picture have"));
                m_list->Show(groups);
                m_pages->setCurrentWidget(m_list);
            });
        });
}

void CDevelopSettingsBar::Tell(const QString& text)
{
    m_message->setText(text);
    m_pages->setCurrentWidget(m_message);
}
