#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Shell/Commands.h"
#include "tools/control-gallery/Scenes.h"

#include <QMenuBar>
#include <QSlider>
#include <QTreeWidget>

using namespace Qt::StringLiterals;

namespace {

class SamplePane : public CMirellDockingControlBar {
public:
    using CMirellDockingControlBar::CMirellDockingControlBar;

protected:
    void OnFirstShow() override
    {
        auto* tree = new QTreeWidget;
        tree->setHeaderHidden(true);
        for (const QString& name : {u"Home"_s, u"Archive"_s, u"Camera card"_s}) {
            auto* item = new QTreeWidgetItem(tree, {name});
            item->setIcon(0, ThemeIcon(u"folder"_s, CheckedIcon::Plain));
            new QTreeWidgetItem(item, {u"Pictures"_s});
        }
        tree->setCurrentItem(tree->topLevelItem(1));
        setWidget(tree);
    }
};

// A frame that takes every command, so that all menus and buttons are seen.
class SampleFrame : public CModeFrameWnd {
public:
    SampleFrame()
        : CModeFrameWnd(nullptr, nullptr)
    {
        Activate();
    }

    bool OnCmdMsg(int id, CmdUI* ui) override
    {
        if (!CModeFrameWnd::OnCmdMsg(id, ui) && ui) {
            ui->checkable = ui->checked = id == Cmd::ShowThumbnails || id == ModeCommand(AppMode::Manage);
            ui->enabled = id != Cmd::Back;
        }
        return true;
    }

protected:
    void CreateFrame() override
    {
        Actions().FillMenuBar(GetMenuCaptionBar()->Menu(), 2);
        AddToolBar(1044,
            {Cmd::Back, Cmd::Forward, Cmd::Up, 0, Cmd::ShowThumbnails, Cmd::ShowDetails, Cmd::ShowList, 0,
                Cmd::TurnLeft, Cmd::TurnRight, Cmd::Tag});
        setCentralWidget(EmptyState(u"images"_s, u"No pictures here yet"_s, u"Drop files into this folder."_s));

        auto* folders = new SamplePane(984, 52001, this);
        auto* catalog = new SamplePane(985, 52002, this);
        auto* properties = new SamplePane(988, 52003, this);
        auto* search = new SamplePane(983, 52007, this);
        AddPane(folders, Qt::LeftDockWidgetArea);
        AddPane(catalog, Qt::LeftDockWidgetArea);
        AddPane(properties, Qt::RightDockWidgetArea);
        AddPane(search, Qt::RightDockWidgetArea);
        tabifyDockWidget(folders, catalog);
        folders->raise();
        search->SetAutoHide(true);
        resizeDocks({folders, properties}, {250, 290}, Qt::Horizontal);

        StatusBar()->SetFacts({u"100,000 items"_s, u"1 selected"_s, u"31.4 MB"_s});
        auto* size = new QSlider(Qt::Horizontal);
        size->setFixedWidth(150);
        StatusBar()->AddControl(size);
    }
};

} // namespace

QWidget* MakeFrameScene()
{
    return new SampleFrame;
}
