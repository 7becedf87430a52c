#include "Common/Settings/CCompareOptions.h"
#include "Products/Mirell/Compare/CAddFileView.h"
#include "Products/Mirell/Compare/CCImageView.h"
#include "Products/Mirell/Compare/CDlgComparePropsMain.h"
#include "Products/Mirell/Compare/CImageBar.h"
#include "Products/Mirell/Compare/ComparedTexts.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

TEST(ComparedTexts, DifferFieldByField)
{
    const auto texts = [](std::initializer_list<const char*> values) {
        ComparedTexts result;
        for (const char* value : values)
            result.push_back({{}, QString::fromUtf8(value)});
        return result;
    };
    const ComparedTexts one = texts({"a.jpg", "", "100"}), other = texts({"b.jpg", "1/50 s", "100"});
    EXPECT_THAT(FindDifferences(one, {one, other}), ElementsAre(true, true, false)) << "an empty field shifts nothing";
    EXPECT_THAT(FindDifferences(one, {one}), ElementsAre(false, false, false));
}

class Compare : public testing::Test {
protected:
    Compare()
    {
        for (const QChar letter : u"ABCDE"_s) {
            QImage image(1200, 900, QImage::Format_RGB32);
            image.fill(Qt::gray);
            EXPECT_TRUE(image.save(m_folder.filePath(letter + u".png"_s)));
            m_items.Add(m_window.GetDataManager()->GetEntryForPath(m_folder.filePath(letter + u".png"_s)));
        }
        m_window.resize(1000, 700);
        m_window.show();
    }
    [[nodiscard]] QString Shown(const CImageBar& bar) const
    {
        QString names;
        for (int pane = 0; pane < bar.GetPaneCount(); ++pane)
            names += bar.GetItem(pane) ? bar.GetItem(pane)->GetDisplayName().left(1) : u"-"_s;
        return names;
    }
    std::unique_ptr<CImageBar> MakeBar(int panes)
    {
        auto bar = std::make_unique<CImageBar>(
            m_window.Actions(), *m_window.GetOptions(), [](const auto&) { return QImage(); }, nullptr);
        bar->resize(1000, 600);
        bar->SetItems(m_items);
        bar->SetPaneCount(panes);
        bar->show();
        EXPECT_TRUE(QTest::qWaitFor([&] {
            for (int pane = 0; pane < panes; ++pane)
                if (!bar->Pane(pane).View().GetPage().isComplete)
                    return false;
            return true;
        }));
        return bar;
    }

    QTemporaryDir m_folder;
    TestWindow m_window;
    CDirRefTable m_items;
};

TEST_F(Compare, DatesHaveTheirSecondsOnce)
{
    const QLocale before;
    for (const QLocale& locale : {QLocale::c(), QLocale(u"en_GB"_s)}) { // the first has them in its short form
        QLocale::setDefault(locale);
        const QString date = DescribeCompared(**m_items.begin(), {}, {}).back().value;
        EXPECT_EQ(date.count(u':'), 2) << qPrintable(date);
    }
    QLocale::setDefault(before);
}

TEST_F(Compare, PanesShowEachPictureOnce)
{
    const auto bar = MakeBar(2);
    EXPECT_EQ(Shown(*bar), u"AB"_s);
    bar->ShowItem(0, bar->FindFreeItem(0, 1));
    EXPECT_EQ(Shown(*bar), u"CB"_s) << "B is seen already";
    EXPECT_FALSE(bar->FindFreeItem(1, 1) == m_items[2]);
    EXPECT_FALSE(bar->FindFreeItem(0, -1).IsEmpty());

    bar->SetPaneCount(4);
    EXPECT_EQ(Shown(*bar), u"CBDE"_s);
    EXPECT_TRUE(bar->FindFreeItem(3, 1).IsEmpty());
    bar->SetActivePane(3);
    bar->SetPaneCount(1);
    EXPECT_EQ(Shown(*bar), u"E"_s) << "what one was looking at stays";

    CDirRefTable left = m_items;
    left.RemoveEntries(CDirRefTable({m_items[4]}));
    bar->SetItems(left);
    EXPECT_EQ(Shown(*bar), u"-"_s);
}

TEST_F(Compare, PanesChangePlacesAndCloseGaps)
{
    const auto bar = MakeBar(3);
    bar->ShowItem(0, m_items[2]);
    EXPECT_EQ(Shown(*bar), u"CBA"_s);
    bar->SetItems(CDirRefTable({m_items[0], m_items[2]}));
    EXPECT_EQ(Shown(*bar), u"C-A"_s);
    EXPECT_EQ(bar->MoveUp(), 2);
    EXPECT_EQ(Shown(*bar), u"CA-"_s);
}

TEST_F(Compare, ZoomAndPlaceGoTogetherWhileLocked)
{
    const auto options = m_window.GetOptions()->Get<orv::CCompareOptions>();
    const auto bar = MakeBar(2);
    orv::ImageView &one = bar->Pane(0).View(), &other = bar->Pane(1).View();
    bar->SetActivePane(0);
    bar->SetZoom(2);
    EXPECT_EQ(other.GetZoom(), 2);
    const QPoint before = other.GetPictureRect().topLeft();
    one.ScrollBy({30, 40});
    EXPECT_EQ(other.GetPictureRect().topLeft(), before - QPoint(30, 40));

    options->compareZoomLock = false;
    options->comparePanLock = false;
    one.ScrollBy({30, 40});
    EXPECT_EQ(other.GetPictureRect().topLeft(), before - QPoint(30, 40));
    bar->StepZoom(1);
    EXPECT_EQ(one.GetZoom(), 3);
    EXPECT_EQ(other.GetZoom(), 2);
    options->compareZoomLock = true;
    options->comparePanLock = true;
}

TEST_F(Compare, StripKeepsItsOrderAndTicks)
{
    CAddFileView strip(m_window);
    strip.Create(&m_window);
    strip.SetItems(m_items);
    strip.SetKept(CDirRefTable({m_items[1], m_items[4]}), true);
    strip.Select(m_items[4]);
    strip.MoveSelectionTo(0);
    EXPECT_EQ(strip.GetItems()[0], m_items[4]);
    EXPECT_EQ(strip.GetItems().GetCount(), 5);
    strip.RemoveItems(CDirRefTable({m_items[1]}));
    strip.AddItems(m_items); // B comes back, without its tick
    EXPECT_EQ(strip.GetItems()[4], m_items[1]);
    EXPECT_FALSE(strip.IsKept(m_items[1]));
    EXPECT_TRUE(strip.IsKept(m_items[4]));
    delete strip.GetListCtrl();
}

TEST_F(Compare, ChosenTextsComeBackAsTheyWere)
{
    CDlgComparePropsMain::Sets sets;
    sets[0].fields = u"<Camera:ISO>"_s;
    sets[1].showDate = sets[1].showMetadata = false;
    sets[2].showFieldNames = true;
    const auto got = CDlgComparePropsMain(&m_window, sets).GetSets();
    EXPECT_EQ(got[0].fields, sets[0].fields);
    EXPECT_FALSE(got[1].showDate || got[1].showMetadata);
    EXPECT_TRUE(got[1].showType && got[2].showFieldNames);

    const auto locked = m_window.GetOptions()->Get<orv::CCompareOptions>().Lock();
    orv::CCompareOptions& options = *locked;
    for (const auto place : {CompareFieldSet::Place::Caption, CompareFieldSet::Place::Thumbnail}) {
        got[size_t(place)].Save(options, place);
        EXPECT_EQ(CompareFieldSet::Load(options, place).fields, got[size_t(place)].fields);
        EXPECT_EQ(CompareFieldSet::Load(options, place).showDate, got[size_t(place)].showDate);
    }
}

} // namespace
