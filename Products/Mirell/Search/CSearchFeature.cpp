// CSearchFeature: the search pane of the Manage window.
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Search/Commands.h"
#include "Products/Mirell/Search/CSearchBar.h"
#include "Products/Mirell/Search/CSearchMainWnd.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"

#include <QApplication>

namespace {

class CSearchFeature : public IManageFeature {
public:
    explicit CSearchFeature(IManageHost& host)
    {
        auto* bar = new CSearchBar(host);
        host.AddPane({.id = Cmd::SearchPane,
            .goTo = Cmd::GoToSearch,
            .place = {Qt::RightDockWidgetArea, Cmd::PropertiesPane, PanePlace::Closed},
            .rank = 20,
            .bar = bar,
            .focus = FocusPaneId::Search,
            .taskContext = [] { return "Search"; },
            .helpTopic = Topic::Search});
        On(Cmd::Search, [&host, bar] { bar->PrepareFor(host.GetActivePane()); });
    }
};

} // namespace

void JoinSearch()
{
    CFileOperation::s_forgetters.push_back([](const CFileOperation::IsHidden& isHidden) {
        orv::UiPort(qApp).Post([isHidden] {
            for (QWidget* const widget : QApplication::allWidgets())
                if (auto* const pane = qobject_cast<CSearchMainWnd*>(widget))
                    pane->ForgetFolders(isHidden);
        });
    });
    AddManageFeature<CSearchFeature>();
}
