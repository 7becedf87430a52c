// CSelectiveBrowsingFeature: folders, items of the catalog and dates together decide what the Manage window shows.
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SelectiveBrowsing/Commands.h"
#include "Products/Mirell/SelectiveBrowsing/CSelectiveBrowsingTree.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QCheckBox>
#include <QLabel>
#include <QPointer>
#include <QVBoxLayout>

using orv::Str;

namespace {

class CSelectiveBrowsingFeature : public IManageFeature {
public:
    explicit CSelectiveBrowsingFeature(IManageHost& host)
        : m_host(host)
    {
        host.AddPane({.id = Cmd::SelectiveBrowsingPane,
            .place = {Qt::LeftDockWidgetArea, 0, PanePlace::Closed},
            .rank = 35,
            .size = {0, 260},
            .content = [this] { return MakeContent(); },
            .target = [this]() -> CommandTarget* { return m_tree; }});
        On(
            Cmd::SelectiveBrowsing, [this] { Toggle(); },
            [this](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = IsOn();
            });
    }

private:
    [[nodiscard]] bool IsOn() const { return m_host.GetViewFilter()->GetState().IsCombined(); }

    void Toggle()
    {
        m_host.GetViewFilter()->SetCombined(!IsOn());
        CMirellDockingControlBar* const pane = m_host.GetFrameWnd()->Pane(Cmd::SelectiveBrowsingPane);
        if (pane->IsAutoHide())
            return;
        pane->setVisible(IsOn());
        if (IsOn())
            pane->raise();
    }

    QWidget* MakeContent()
    {
        auto* const content = new QWidget;
        auto* const combines = new QCheckBox(Str(122209, "Combine selections"));
        QLabel* const help = Note(Str(122210, "Choose in several panes, and see only what fits all of it: a folder,"));
        m_tree = new CSelectiveBrowsingTree(m_host, content);
        auto* const top = new QVBoxLayout;
        top->setContentsMargins(12, 10, 12, 8);
        top->setSpacing(8);
        top->addWidget(combines);
        top->addWidget(help);
        auto* const all = new QVBoxLayout(content);
        all->setContentsMargins(0, 0, 0, 0);
        all->setSpacing(0);
        all->addLayout(top);
        all->addWidget(m_tree, 1);
        all->addStretch();
        content->setFocusProxy(combines);

        connect(combines, &QCheckBox::clicked, this, [this](bool on) { m_host.GetViewFilter()->SetCombined(on); });
        const auto follow = [=, this] {
            combines->setChecked(IsOn());
            help->setHidden(IsOn());
            m_tree->setVisible(IsOn());
        };
        connect(m_host.GetViewFilter(), &CViewFilter::StateChanged, content, follow);
        follow();
        return content;
    }

    IManageHost& m_host;
    QPointer<CSelectiveBrowsingTree> m_tree;
};

} // namespace

void JoinSelectiveBrowsing()
{
    AddManageFeature<CSelectiveBrowsingFeature>();
}
