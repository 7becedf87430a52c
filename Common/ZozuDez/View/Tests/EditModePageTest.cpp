#include "Common/LayerEngine/Tests/TestLayers.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Session/Tests/TestSession.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditModePage.h"
#include "Common/ZozuDez/View/CEditViewTool.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Common/ZozuDez/View/Panel/CEditPanel.h"
#include "Common/ZozuDez/View/Panel/CMenuFilter.h"

#include <QApplication>
#include <QToolBar>

#include <gtest/gtest.h>

namespace orv {
namespace {

QPointer<QWidget> s_options;

struct ToolWithOptions : CEditViewTool {
    QWidget* CreateOptionBar() override { return s_options = new QWidget; }
};

struct RedPage
    : QWidget
    , IEditFilter {
    [[nodiscard]] QString GetFilterName() const override { return {}; }
    [[nodiscard]] FilterRun GetRun() const override
    {
        return {
            .render = [](const CDIBPtr& source, const FilterRenderInfo&) { return Patch(source->GetSize(), Qt::red); }};
    }
};

TEST(EditModePage, FollowsToolsAndFiltersOfItsSession)
{
    const ToolEntry tools[] = {{ToolFamily::Drawing, int(EditToolId::Brush), MakeTool<ToolWithOptions>}};
    const FilterEntry filters[]
        = {{u"RED", [](IFilterCB&, int) -> std::unique_ptr<IEditFilter> { return std::make_unique<RedPage>(); }}};
    const FilterMenuItem menu[] = {{FilterGroup::Add, u"RED", "magic", 1001}};
    TestSession test({.tools = tools, .filters = filters});
    CEditModePage page(test.session, tools, menu);
    page.Canvas()->resize(300, 300);
    page.Canvas()->show();
    EXPECT_FALSE(page.SelectTool(EditToolId::Brush)) << "without a picture";

    test.session.Open(Patch({100, 100}, Qt::green));
    EXPECT_FALSE(page.SelectTool(EditToolId::Fill)) << "not in the table";
    ASSERT_TRUE(page.SelectTool(EditToolId::Brush));
    EXPECT_TRUE(page.OptionBar()->isAncestorOf(s_options));

    const auto shown = [&] {
        QApplication::processEvents();
        test.Wait();
        page.Canvas()->View().FinishDrawing();
        return page.Canvas()->View().GetColourAt({50, 50});
    };
    Q_EMIT page.Panel()->Menu().ItemClicked(1);
    EXPECT_TRUE(page.Panel()->isAncestorOf(dynamic_cast<QWidget*>(test.session.Filters().GetFilter())));
    EXPECT_FALSE(s_options);
    EXPECT_FALSE(page.IsToolEnabled(EditToolId::Brush));
    EXPECT_EQ(shown(), QColor(Qt::red));
    test.session.FilterPreview().ShowOriginal(true);
    EXPECT_EQ(shown(), QColor(Qt::green));
    test.session.Filters().EndFilter();

    test.Document().SetLayerProcessedImage(Patch({10, 10}, Qt::blue), 0, EditTarget::Image); // as a tool may
    EXPECT_EQ(shown(), QColor(Qt::blue));
    test.session.Filters().BeginFilter(u"RED"); // the page goes while it is open
}

} // namespace
} // namespace orv
