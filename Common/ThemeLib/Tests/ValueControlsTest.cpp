#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Controls/CMirellStaticCustomWordWrap.h"
#include "Common/ThemeLib/Controls/CZoomSlider.h"
#include "Common/ThemeLib/List/CMirellListCtrl.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"

#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QSignalSpy>
#include <QTest>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// The value after a click at this share of the track.
double ClickAt(CMirellFancySlider& slider, double share)
{
    slider.resize(211, 20); // a track of 200
    QTest::mouseClick(&slider, Qt::LeftButton, {}, {static_cast<int>(std::ceil(5.5 + share * 200)), 10});
    return slider.GetValue();
}

TEST(FancySlider, GivesSmallValuesMoreRoomOnBothSidesOfZero)
{
    CMirellFancySlider slider;
    slider.SetRange(-100, 100);
    slider.SetResponseCurve({{0, 0}, {.5, .1}, {1, 1}});
    EXPECT_NEAR(ClickAt(slider, .75), 10, 1);
    EXPECT_NEAR(ClickAt(slider, .25), -10, 1);
    EXPECT_EQ(ClickAt(slider, 1), 100);
    QTest::mouseDClick(&slider, Qt::LeftButton);
    EXPECT_EQ(slider.GetValue(), 0);
}

TEST(ZoomSlider, HasRoundNumbersAndEveryFactorComesBack)
{
    CZoomSliderCtrl slider;
    slider.SetRange(2, 10'000, 100);
    double last = 0;
    for (double share = 0; share <= 1; share += .05) {
        const double zoom = ClickAt(slider, share);
        EXPECT_GE(zoom, last);
        EXPECT_EQ(std::fmod(zoom, zoom > 1000 ? 100 : zoom > 200 ? 10 : 1), 0) << zoom;
        last = zoom;
    }
    EXPECT_EQ(ClickAt(slider, 0), 2);
    EXPECT_EQ(ClickAt(slider, 1), 10'000);
}

TEST(ZoomSlider, TakesTheNumberThatIsTyped)
{
    CZoomSlider zoom;
    auto* const number = zoom.findChild<QLineEdit*>();
    for (const auto& [typed, expected] : {std::pair(u"40"_s, 40), {u"6"_s, 6}, {u"0"_s, 6}}) {
        number->selectAll();
        QTest::keyClicks(number, typed);
        QTest::keyClick(number, Qt::Key_Return);
        EXPECT_EQ(zoom.GetZoom(), expected);
    }
    QFocusEvent leave(QEvent::FocusOut, Qt::MouseFocusReason); // without Return
    zoom.SetZoom(97.6);
    QCoreApplication::sendEvent(number, &leave);
    EXPECT_EQ(zoom.GetZoom(), 97.6);
    number->selectAll();
    QTest::keyClicks(number, u"250"_s);
    QCoreApplication::sendEvent(number, &leave);
    EXPECT_EQ(zoom.GetZoom(), 250);
    number->selectAll();
    QTest::keyClicks(number, u"400"_s);
    QTest::keyClick(number, Qt::Key_Escape);
    QCoreApplication::sendEvent(number, &leave);
    EXPECT_EQ(zoom.GetZoom(), 250);
}

TEST(StaticCustomWordWrap, BreaksPathsBehindTheirSlashes)
{
    CMirellStaticCustomWordWrap path;
    path.SetBreakCharacters(QStringLiteral("/"));
    path.setText(QStringLiteral("/home/ann/pictures/averyverylongnameindeed"));
    const auto widthOf
        = [&](const char* text) { return path.fontMetrics().horizontalAdvance(QString::fromUtf8(text)); };
    EXPECT_EQ(path.GetLines(1000).size(), 1);
    EXPECT_EQ(path.GetLines(widthOf("/home/ann/pict")).first(), u"/home/ann/");
    for (const int width : {0, 1, widthOf("averyvery"), widthOf("/home/ann/pictures/av")})
        EXPECT_EQ(path.GetLines(width).join(QString()), path.text()) << width;
    EXPECT_EQ(path.GetLines(0).size(), path.text().size());
}

TEST(ListCtrl, HandsOverNewNamesButNotThoseThatWereGivenUp)
{
    CMirellListCtrl list({QStringLiteral("Name"), QStringLiteral("Size")});
    auto* const row = new QTreeWidgetItem(&list, {QStringLiteral("it's 50%.jpg"), {}});
    row->setFlags(row->flags() | Qt::ItemIsEditable);
    QStringList names;
    list.SetTakeName([&](int, const QString& name) {
        names << name;
        return name != u"no.jpg";
    });
    list.show();
    const auto type = [&](const char* text, Qt::Key end) {
        list.BeginRename(0);
        auto* const field = list.findChild<QLineEdit*>();
        ASSERT_TRUE(field);
        field->selectAll();
        QTest::keyClicks(field, QString::fromUtf8(text));
        QTest::keyClick(field, end);
        QTest::qWait(0); // the field goes
    };
    type("given up.jpg", Qt::Key_Escape);
    type("no.jpg", Qt::Key_Return);
    EXPECT_EQ(row->text(0), u"it's 50%.jpg");
    type("a/b:c.jpg", Qt::Key_Return);
    EXPECT_EQ(row->text(0), u"abc.jpg");
    row->setText(0, u" as it came.jpg"_s);
    list.BeginRename(0);
    QTest::keyClick(list.findChild<QLineEdit*>(), Qt::Key_Return);
    QTest::qWait(0);
    EXPECT_EQ(names, QStringList({QStringLiteral("no.jpg"), QStringLiteral("abc.jpg")}));
}

TEST(ListCtrl, BeginsToRenameOnlyAtTheSecondClickOfAPerson)
{
    QWidget window;
    auto* const other = new QLineEdit(&window);
    auto* const list = new CMirellListCtrl({QStringLiteral("Name")}, &window);
    list->setGeometry(0, 40, 200, 100);
    auto* const row = new QTreeWidgetItem(list, {QStringLiteral("a.jpg")});
    row->setFlags(row->flags() | Qt::ItemIsEditable);
    list->setCurrentItem(row);
    window.show();
    other->setFocus();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const int usual = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(100); // after which a name opens
    const auto click
        = [&] { QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualItemRect(row).center()); };
    const auto isOpen = [&] { return list->findChild<QLineEdit*>() != nullptr; };
    click();
    QTest::qWait(200);
    EXPECT_FALSE(isOpen());
    click();
    EXPECT_TRUE(QTest::qWaitFor(isOpen));
    QApplication::setDoubleClickInterval(usual);
}

TEST(SpinControlAndSlider, TakesTypedNumbersWithSignAndUnit)
{
    CMirellSpinControlAndSlider line(
        QStringLiteral("Rotation"), {.least = -45, .greatest = 45, .decimals = 1, .unit = QStringLiteral("°")});
    auto* number = line.findChild<QLineEdit*>();
    double told = 0;
    QObject::connect(&line, &CMirellSpinControlAndSlider::ValueChanged, [&](double value) { told = value; });

    number->setText(QStringLiteral("-3.5"));
    QTest::keyClick(number, Qt::Key_Return);
    EXPECT_EQ(told, -3.5);
    EXPECT_EQ(number->text(), QStringLiteral("\u22123.5°"));
    number->setText(QStringLiteral("-3,5"));
    QTest::keyClick(number, Qt::Key_Return);
    EXPECT_EQ(line.GetValue(), -3.5);
    number->setText(QStringLiteral("much"));
    QTest::keyClick(number, Qt::Key_Up);
    EXPECT_DOUBLE_EQ(line.GetValue(), -3.4);
}

TEST(SpinControlAndSlider, FollowsTypingAtOnceAndSettlesOnce)
{
    CMirellSpinControlAndSlider line(QStringLiteral("Size"), {.least = 50, .greatest = 200, .standard = 100});
    auto* number = line.findChild<QLineEdit*>();
    QSignalSpy changing(&line, &CMirellSpinControlAndSlider::ValueChanging);
    QSignalSpy changed(&line, &CMirellSpinControlAndSlider::ValueChanged);
    const auto type = [&](const char* keys, Qt::Key end) {
        number->selectAll();
        QTest::keyClicks(number, QLatin1String(keys));
        QTest::keyClick(number, end);
        return line.GetValue();
    };
    EXPECT_EQ(type("120.4", Qt::Key_Return), 120);
    EXPECT_EQ(changing, (QList<QVariantList>{{120.}}));
    EXPECT_EQ(changed, (QList<QVariantList>{{120.}}));
    EXPECT_EQ(type("nan", Qt::Key_Return), 120);
    EXPECT_EQ(type("inf", Qt::Key_Return), 120);
    EXPECT_EQ(type("77", Qt::Key_Escape), 120);
    EXPECT_EQ(type("3", Qt::Key_Return), 50);
    EXPECT_EQ(type("60", Qt::Key_PageUp), 75);
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, {}, {});
    QCoreApplication::sendEvent(line.Slider(), &rightClick);
    EXPECT_EQ(number->text(), QStringLiteral("100"));
}

TEST(SpinControlAndSlider, TakesNoPartOfANotchForAWholeStep)
{
    QWidget pane;
    const auto* const line = new CMirellSpinControlAndSlider(QStringLiteral("Contrast"), {.standard = 50}, &pane);
    auto* const number = line->findChild<QLineEdit*>();
    pane.show();
    number->setFocus();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&pane));
    const auto turn = [&](int angle) {
        QWheelEvent part({}, {}, {}, {0, angle}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(number, &part);
        return line->GetValue();
    };
    for (int part = 0; part < 7; ++part) // of a touch pad
        EXPECT_EQ(turn(15), 50);
    EXPECT_EQ(turn(15), 51);
    EXPECT_EQ(turn(-240), 49);
}

TEST(FancySlider, UprightKeepsItsGripAndDragsInCoarseSteps)
{
    CMirellFancySlider slider;
    slider.SetOrientation(Qt::Vertical);
    slider.SetRange(0, 100, 52);
    slider.SetDragStep(5);
    slider.resize(20, 111);
    QTest::mouseClick(&slider, Qt::LeftButton, {}, {10, 57}); // on the knob, beside its middle
    EXPECT_EQ(slider.GetValue(), 52);
    QTest::mouseClick(&slider, Qt::LeftButton, {}, {10, 22});
    EXPECT_EQ(slider.GetValue(), 80);
    QTest::keyClick(&slider, Qt::Key_Up);
    EXPECT_EQ(slider.GetValue(), 81);
    slider.SetRange(0, 1, 0, .01);
    slider.SetDragStep(.02);
    QTest::mouseClick(&slider, Qt::LeftButton, {}, {10, 47});
    EXPECT_DOUBLE_EQ(slider.GetValue(), .58);
}

TEST(MultiToggleButton, TellsWhatMouseAndKeysChooseOnly)
{
    CMirellMultiToggleButton bar({{.text = QStringLiteral("Days")}, {.text = QStringLiteral("Months of the year")},
        {.text = QStringLiteral("All")}});
    bar.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&bar)); // the keys need the focus
    QSignalSpy selected(&bar, &CMirellMultiToggleButton::Selected);
    bar.SetCheckedIndex(1);
    EXPECT_TRUE(selected.isEmpty());

    QWidget* last = bar.childAt(bar.width() - 2, 2);
    QTest::mouseClick(last, Qt::LeftButton, {}, {last->width() - 2, 2});
    EXPECT_EQ(bar.GetCheckedIndex(), 2);
    QTest::keyClick(last, Qt::Key_Left);
    EXPECT_EQ(bar.GetCheckedIndex(), 1);
    EXPECT_EQ(selected, (QList<QVariantList>{{2}, {1}}));
}

TEST(MarqueeProgressDialog, EndsWithTheWorkAndCancelsIt)
{
    const auto quick = CMirellMarqueeProgressDialog::Run(nullptr, {.work = [](MP_Callbacks& progress) {
        bool ran = false;
        progress.RunOnUIThread([&](QWidget* dialog) { ran = !dialog->isVisible(); });
        return ran; // short work shows no window
    }});
    EXPECT_EQ(quick, ORV_ProgressMarqueeResult::Succeeded);

    const auto cancelled = CMirellMarqueeProgressDialog::Run(nullptr,
        {.work =
                [](MP_Callbacks& progress) {
                    while (!progress.IsCancelled())
                        progress.RunOnUIThread([](QWidget* dialog) {
                            if (dialog->isVisible())
                                QTest::keyClick(dialog, Qt::Key_Escape);
                        });
                    return true;
                },
            .showDelayMs = 10});
    EXPECT_EQ(cancelled, ORV_ProgressMarqueeResult::Cancelled);

    // Enter and a space were meant for a question that has just been answered.
    const auto hasty = CMirellMarqueeProgressDialog::Run(nullptr,
        {.work =
                [](MP_Callbacks& progress) {
                    for (bool wasSeen = false; !wasSeen;)
                        progress.RunOnUIThread([&](QWidget* dialog) {
                            wasSeen = dialog->isVisible();
                            for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space})
                                if (wasSeen)
                                    QTest::keyClick(dialog->focusWidget() ? dialog->focusWidget() : dialog, key);
                        });
                    return true;
                },
            .showDelayMs = 10});
    EXPECT_EQ(hasty, ORV_ProgressMarqueeResult::Succeeded);
}

TEST(MarqueeProgressDialog, WorkThatThrowsHasFailedAndIsReported)
{
    QString told;
    QTimer reader;
    QObject::connect(&reader, &QTimer::timeout, [&] {
        auto* const box = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (box && !qobject_cast<CMirellWizard*>(box)) {
            for (const QLabel* label : box->findChildren<QLabel*>())
                told += label->text();
            box->reject();
        }
    });
    reader.start(1);
    EXPECT_EQ(
        CMirellMarqueeProgressDialog::Run(nullptr,
            {.work = [](MP_Callbacks&) -> bool { throw std::runtime_error("no tiles"); }, .showDelayMs = 100'000}),
        ORV_ProgressMarqueeResult::Failed);
    EXPECT_TRUE(told.contains(u"no tiles"));

    CMirellWizard wizard(nullptr, QStringLiteral("Back up"), {400, 300});
    auto* const folders = wizard.AddPage(new CMirellPropertyPage(QStringLiteral("Folders")));
    auto* const work = wizard.AddPage(new CWorkPage(QStringLiteral("Copy"), {QStringLiteral("Copying")}));
    work->SetWork([](CWorkPage::Host&) { throw std::runtime_error("no disk"); });
    wizard.show();
    wizard.Next();
    EXPECT_TRUE(QTest::qWaitFor([&told] { return told.contains(u"no disk"); }, 60'000));
    wizard.Next();
    EXPECT_EQ(wizard.GetActivePage(), work) << "there is no result";
    wizard.Back();
    EXPECT_EQ(wizard.GetActivePage(), folders) << "what was chosen there isn't lost";
}

TEST(ScreenMessage, TheNewestIsSeenInsideItsWindowAndGoesByItself)
{
    QWidget first, second;
    first.show();
    second.show();
    ShowScreenMessage(&first, QStringLiteral("First picture"));
    ShowScreenMessage(&second, QStringLiteral("Last picture"), std::chrono::milliseconds(1));
    EXPECT_FALSE(first.findChild<QLabel*>());
    const auto* message = second.findChild<QLabel*>();
    ASSERT_TRUE(message && message->isVisible());
    second.resize(300, 120);
    EXPECT_TRUE(second.rect().contains(message->geometry()));
    EXPECT_TRUE(QTest::qWaitFor([&] { return message->isHidden(); }));

    ShowScreenMessage(&first, QStringLiteral("Loading"), {.id = 7, .time = {}});
    HideScreenMessage(8, Fading::No);
    EXPECT_TRUE(IsScreenMessageShown(7));
    HideScreenMessage(7, Fading::No);
    EXPECT_FALSE(IsScreenMessageShown());
}

} // namespace
