#include "Common/Platform/Files.h"
#include "Common/Platform/Tests/SilentDisk.h"
#include "Common/ThemeLib/Charts/CMirellChartBarCtrl.h"
#include "Common/ThemeLib/Charts/CMirellChartPieContainerCtrl.h"
#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/Controls/CMirellCheckboxTreeCtrl.h"
#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Controls/CTypingAhead.h"
#include "Common/ThemeLib/Controls/SearchField.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPointer>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTest>
#include <QTimer>
#include <QToolButton>

#include <gmock/gmock.h>

#include <semaphore>

using namespace Qt::StringLiterals;

namespace {

struct Page : CMirellPropertyPage {
    using CMirellPropertyPage::CMirellPropertyPage;
    bool IsWanted() const override { return isWanted; }
    bool IsComplete() const override { return isComplete; }
    bool OnQueryCancel() override { return isComplete; }
    bool isWanted = true, isComplete = true;
};

TEST(Wizard, EnterLeadsThroughTheWantedPagesOnceTheyAreComplete)
{
    CMirellWizard wizard(nullptr, {}, {400, 300});
    Page* first = wizard.AddPage(new Page(u"Source"_s));
    wizard.AddPage(new Page(u"Password"_s))->isWanted = false;
    Page* last = wizard.AddPage(new Page(u"Target"_s));
    auto* field = new QLineEdit;
    last->Body()->addWidget(field);
    last->isComplete = false;
    QToolButton* const help = IconButton(u"question-circle"_s, u"Help"_s);
    wizard.AddSideButton(help);
    wizard.show();
    const auto press = [&](Qt::Key key) { QTest::keyClick(wizard.focusWidget(), key); };

    press(Qt::Key_Return);
    EXPECT_EQ(wizard.focusWidget(), field);
    press(Qt::Key_Tab);
    EXPECT_EQ(wizard.focusWidget(), help); // left of the others, though it came last
    EXPECT_EQ(help->shortcut(), QKeySequence(Qt::Key_F1));
    field->setFocus();
    press(Qt::Key_Return);
    press(Qt::Key_Escape);
    EXPECT_TRUE(wizard.isVisible());
    wizard.Back();
    EXPECT_EQ(wizard.GetActivePage(), first);

    last->isComplete = true;
    press(Qt::Key_Return);
    press(Qt::Key_Return);
    EXPECT_EQ(wizard.result(), QDialog::Accepted);
}

TEST(Wizard, EnterEndsItOnAPageThatShowsNoFieldButALinkAndAButton)
{
    struct ResultPage : CMirellPropertyPage {
        using CMirellPropertyPage::CMirellPropertyPage;
        void OnSetActive() override { failures.hide(); }
        QLineEdit failures;
    };
    CMirellWizard wizard(nullptr, {}, {400, 300});
    auto* const page = wizard.AddPage(new ResultPage(u"Result"_s));
    page->Body()->addWidget(&page->failures);
    page->Body()->addWidget(new CHyperLink(u"Open the folder"_s));
    page->Body()->addWidget(PushButton(u"Save the log"_s));
    wizard.show();

    QTest::keyClick(wizard.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(wizard.result(), QDialog::Accepted);
}

TEST(Wizard, IsHighEnoughForFieldsThatGrowWithTheirStyle)
{
    struct Field : QWidget {
        bool event(QEvent* event) override
        {
            if (event->type() == QEvent::Polish)
                setMinimumHeight(60);
            return QWidget::event(event);
        }
    };
    CMirellWizard wizard(nullptr, {}, {400, 100});
    auto* const page = wizard.AddPage(new Page(u"Folders"_s));
    auto* const form = new CFormPage;
    form->AddRow(u"From"_s, new Field);
    form->AddNote(u"Nothing is ever deleted there. "_s.repeated(10)); // is higher where it is narrow
    page->Body()->addWidget(form);
    wizard.show();
    QCoreApplication::processEvents();
    const auto* const note = form->findChildren<QLabel*>().at(1);
    EXPECT_GE(note->height(), note->heightForWidth(note->width()));
}

TEST(Wizard, IsAsWideAsLargerTextsNeed)
{
    const QFont usual = QApplication::font();
    QFont large = usual;
    large.setPixelSize(20);
    QApplication::setFont(large);
    const int width = CMirellWizard(nullptr, {}, {400, 300}).width();
    QApplication::setFont(usual);
    EXPECT_GT(width, 600);
}

TEST(Dialog, BeginsOnWhatIsChosen)
{
    CMirellDialog dialog(nullptr, {}, 300);
    auto* const chosen = new QRadioButton(u"In a folder"_s);
    dialog.Body()->addWidget(new QRadioButton(u"Over the picture"_s));
    dialog.Body()->addWidget(chosen);
    chosen->setChecked(true);
    dialog.SetAction(u"Save"_s);
    dialog.show();
    EXPECT_EQ(dialog.focusWidget(), chosen);
}

TEST(Dialog, EnterPressesTheButtonThatHasTheKeyboardAndTabBringsItIntoView)
{
    CMirellDialog dialog(nullptr, {}, 300);
    auto* const content = new QWidget;
    auto* const column = new QVBoxLayout(content);
    column->addWidget(new QLineEdit);
    column->addSpacing(2000);
    QPushButton* const browse = PushButton(u"Browse…"_s);
    column->addWidget(browse);
    auto* const area = new QScrollArea;
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(content);
    dialog.Body()->addWidget(area);
    QPushButton* const action = dialog.SetAction(u"Import"_s);
    bool isPressed = false;
    QObject::connect(browse, &QPushButton::clicked, [&] { isPressed = true; });
    dialog.show();
    QApplication::setActiveWindow(&dialog);

    action->setFocus();
    QTest::keyClick(action, Qt::Key_Backtab);
    QTest::keyClick(dialog.focusWidget(), Qt::Key_Backtab);
    EXPECT_EQ(dialog.focusWidget(), browse);
    EXPECT_FALSE(browse->visibleRegion().isEmpty());
    QTest::keyClick(browse, Qt::Key_Return);
    EXPECT_TRUE(isPressed && dialog.isVisible());
}

TEST(Dialog, EnterMeansTheActionWhenNeverAskingAgainLeavesNoCancel)
{
    QTimer::singleShot(0, [] {
        QWidget* const question = QApplication::activeModalWidget();
        auto* const never = question->findChild<QCheckBox*>();
        never->setFocus();
        for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Return})
            QTest::keyClick(never, key);
        if (question->isVisible())
            question->close();
    });
    MessageAnswer remembered = MessageAnswer::None;
    const MessageAnswer answer
        = MirellMessageBox(nullptr, u"Remove it?"_s, MessageButtons::OkCancel, MessageIcon::Question,
            {.checkText = u"Don't ask again"_s,
                .remembered = &remembered,
                .checkDisablesCancel = true,
                .defaultAnswer = MessageAnswer::Cancel});
    EXPECT_EQ(answer, MessageAnswer::Ok);
    EXPECT_EQ(remembered, MessageAnswer::Ok);
}

TEST(Dialog, IsHighEnoughForItsTextWhenTheDesktopAsksForALargerOne)
{
    auto setSize = [font = QApplication::font()](int pixels) mutable {
        font.setPixelSize(pixels);
        QApplication::setFont(font);
    };
    const auto restore = qScopeGuard([font = QApplication::font()] { QApplication::setFont(font); });
    setSize(13);
    CMirellDialog dialog(nullptr, {}, 300);
    QLabel* const text = Note(u"What you delete moves to the trash and can be brought back from there. "_s.repeated(4));
    dialog.Body()->addWidget(text);
    auto* const form = new CFormPage;
    auto* const field = new QLineEdit;
    form->AddRow(u"Name"_s, field);
    const QCheckBox* const check = form->AddCheck(u"Ask again"_s);
    dialog.Body()->addWidget(form);
    dialog.SetAction(u"Delete"_s);
    dialog.show();

    setSize(20);
    FollowTextSize(13, 20);
    EXPECT_TRUE(QTest::qWaitFor([&] { return dialog.width() > 300; }));
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    EXPECT_GE(text->height(), text->heightForWidth(text->width()));
    EXPECT_EQ(check->x(), field->x());

    const int wide = dialog.width();
    const auto getWidth = [&](int before, int now) {
        setSize(now);
        FollowTextSize(before, now);
        QCoreApplication::processEvents();
        return dialog.width();
    };
    EXPECT_EQ(getWidth(20, 13), 300);
    EXPECT_EQ(getWidth(13, 20), wide);
    dialog.resize(wide + 100, dialog.height());
    EXPECT_EQ(getWidth(20, 13), wide + 100) << "somebody has made it as wide";
    EXPECT_EQ(getWidth(13, 20), wide + 100) << "it had room for them";

    const orv::RegKey key(orv::RegRoot::User, u"Test"_s);
    StoreDialogPlace(dialog, key, u"Place"_s);
    setSize(13);
    CMirellDialog next(nullptr, {}, 300);
    RestoreDialogPlace(next, key, u"Place"_s);
    EXPECT_EQ(next.width(), wide + 100);
    next.show();
    EXPECT_EQ(getWidth(13, 20), wide + 100);

    setSize(13);
    CMirellWizard wizard(nullptr, {}, {300, 100});
    auto* const folders = new CFormPage;
    folders->AddNote(text->text());
    const QLabel* const note = folders->findChild<QLabel*>();
    wizard.AddPage(new Page(u"Folders"_s))->Body()->addWidget(folders);
    wizard.AddPage(new Page(u"Time"_s));
    wizard.show();
    wizard.Next();
    getWidth(13, 20);
    wizard.Back();
    QCoreApplication::processEvents();
    EXPECT_GE(note->height(), note->heightForWidth(note->width())) << "on a page that comes back";
}

TEST(SearchField, SpaceTicksWhatWasFoundAndNotWhatWasTickedBefore)
{
    QWidget window;
    QLineEdit field(&window);
    QListWidget list(&window);
    for (const QString& name : {u"Ann"_s, u"Ben"_s, u"Zoë"_s})
        (new QListWidgetItem(name, &list))->setCheckState(Qt::Unchecked);
    FilterByField(list, field);
    window.show();
    QApplication::setActiveWindow(&window);
    for (const QString& name : {u"Ben"_s, u"Zoë"_s}) {
        field.setFocus();
        field.setText(name);
        QTest::keyClick(&field, Qt::Key_Down);
        QTest::keyClick(&list, Qt::Key_Space);
    }
    EXPECT_EQ(list.item(0)->checkState(), Qt::Unchecked);
    EXPECT_EQ(list.item(1)->checkState(), Qt::Checked);
    EXPECT_EQ(list.item(2)->checkState(), Qt::Checked);
}

TEST(ProgressWindow, MapsPhasesTakesALateSecondLineAndTellsCancelOnce)
{
    const auto progress = CreateProgressWindow(nullptr, u"Back up"_s, 0);
    progress->SetSubRange(50, 100, 100);
    EXPECT_TRUE(progress->GetProgressCallback()(1, 2));
    EXPECT_EQ(progress->GetProgress(), (IProgressWindow::Progress{75, 100}));
    ASSERT_TRUE(QTest::qWaitFor([] { return QApplication::activeModalWidget(); }));

    QWidget* window = QApplication::activeModalWidget();
    progress->SetDetail(u"garden.jpg"_s);
    EXPECT_TRUE(QTest::qWaitFor([&] {
        return std::ranges::any_of(window->findChildren<QLabel*>(),
            [](const QLabel* label) { return label->isVisible() && label->text() == u"garden.jpg"; });
    }));
    window->close();
    EXPECT_FALSE(progress->ContinueWork());
    EXPECT_TRUE(window->isVisible());
    EXPECT_TRUE(progress->TakeCancelled());
    EXPECT_TRUE(progress->ContinueWork());
}

struct Node : ICheckboxTreeNode {
    QString GetNodeName() const override { return u"Preset"_s; }
    bool GetCheck() const override { return isChecked; }
    void SetCheck(bool checked) override { isChecked = checked; }
    bool HasFixedState() const override { return isFixed; }
    bool StandsForItself() const override { return isItself; }
    bool isChecked = false, isFixed = false, isItself = false;
};

TEST(CheckboxTree, PassesTicksDownAndUpAndLeavesFixedNodesAlone)
{
    Node group, first, second, fixed;
    fixed.isFixed = true;
    CMirellCheckboxTreeCtrl tree(u"Presets"_s);
    QTreeWidgetItem* top = tree.AddNode(nullptr, &group);
    for (Node* node : {&first, &second, &fixed})
        tree.AddNode(&group, node);
    tree.show();

    QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, tree.visualItemRect(top).center());
    EXPECT_TRUE(group.isChecked && first.isChecked && second.isChecked && !fixed.isChecked);
    QTest::keyClick(&tree, Qt::Key_Return);
    QTest::keyClick(&tree, Qt::Key_Down);
    QTest::keyClick(&tree, Qt::Key_Space);
    EXPECT_FALSE(first.isChecked);
    EXPECT_EQ(top->checkState(0), Qt::PartiallyChecked);
    tree.RemoveNode(&second);
    EXPECT_FALSE(group.isChecked || tree.HasCheckedItem());
}

TEST(CheckboxTree, AParentTellsOfTicksBelowWhatStandsForItself)
{
    Node country, trip, day;
    trip.isItself = day.isItself = true;
    CMirellCheckboxTreeCtrl tree(u"Folders"_s);
    const QTreeWidgetItem* const top = tree.AddNode(nullptr, &country);
    tree.AddNode(&country, &trip);
    tree.AddNode(&trip, &day);
    for (const auto& [node, state] :
        {std::pair(&day, Qt::PartiallyChecked), std::pair(&trip, Qt::Checked), std::pair(&day, Qt::PartiallyChecked)}) {
        tree.SetCheck(node, !node->isChecked);
        EXPECT_EQ(top->checkState(0), state);
    }
}

TEST(Charts, ScaleInFiveStepsAndTellEveryPartToTheKeyboard)
{
    CMirellChartBarCtrl bars;
    for (const auto& [largest, step] : {std::pair{5, 1}, {6, 2}, {37, 8}, {49, 10}, {123, 30}}) {
        bars.SetParts({{u"2026"_s, double(largest)}});
        EXPECT_EQ(bars.GetScale().step, step) << largest;
    }

    CMirellChartPieContainerCtrl pie;
    pie.SetUnit(u"file"_s, u"files"_s);
    pie.SetParts(QList<ChartPart>(30, {u"JPEG"_s, 10}) << ChartPart{u"GIF"_s, 1});
    pie.show();
    QTest::keyClick(&pie, Qt::Key_End);
    EXPECT_EQ(pie.GetValueText(), u"GIF (less than 1%)\n1 file"_s);
    EXPECT_GT(pie.findChild<QScrollBar*>()->value(), 0);
}

// It crashed some clicks later.
TEST(Progress, TheMenuFromWhichItsCommandCameStaysUntilTheEnd)
{
    QEventLoop program;
    const QPointer menu = new QMenu;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    bool wasThere = false;
    QAction* const command = menu->addAction(u"Work"_s, [&] {
        const auto work = [](MP_Callbacks&) {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            return true;
        };
        CMirellMarqueeProgressDialog::Run(nullptr, {.title = u"Work"_s, .work = work});
        wasThere = menu;
        program.quit();
    });
    const auto click = [&] {
        menu->popup({});
        QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(command).center());
    };
    QMetaObject::invokeMethod(&program, click, Qt::QueuedConnection);
    program.exec();
    EXPECT_TRUE(wasThere);
}

// Each step is for the next window that asks.
class Answers {
public:
    explicit Answers(std::vector<std::function<void(QDialog&)>> steps)
        : m_steps(std::move(steps))
    {
        m_timer.callOnTimeout([this] {
            auto* const asking = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            if (!asking || std::exchange(m_isAnswering, true))
                return;
            if (m_next < m_steps.size())
                m_steps[m_next++](*asking);
            else
                asking->reject();
            m_isAnswering = false;
        });
        m_timer.start(10);
    }
    [[nodiscard]] bool AreAllGiven() const { return m_next == m_steps.size(); }

private:
    std::vector<std::function<void(QDialog&)>> m_steps;
    size_t m_next = 0;
    bool m_isAnswering = false;
    QTimer m_timer;
};

// Its window would cover the question, and wait for the answer.
TEST(Progress, LetsAQuestionFromElsewhereBeAnswered)
{
    QDialog question;
    QTimer::singleShot(0, &question, [&question] {
        QTimer::singleShot(600, &question, [&question] {
            EXPECT_EQ(QApplication::activeModalWidget(), &question);
            question.accept();
        });
        question.exec();
    });
    const auto work = [](MP_Callbacks&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return true;
    };
    CMirellMarqueeProgressDialog::Run(nullptr, {.title = u"Work"_s, .work = work, .showDelayMs = 50});
    EXPECT_EQ(question.result(), QDialog::Accepted);
}

// A question that it asked before would take no keys, and never close.
TEST(Progress, BeginsItsWorkWhenTheWindowsThreadWaits)
{
    std::atomic<bool> hasBegun = false;
    bool wasEarly = true;
    QObject queue;
    const auto look = [&] {
        QThread::msleep(50);
        wasEarly = hasBegun;
    };
    QMetaObject::invokeMethod(&queue, look, Qt::QueuedConnection);
    const auto work = [&](MP_Callbacks&) { return hasBegun = true; };
    CMirellMarqueeProgressDialog::Run(nullptr, {.title = u"Work"_s, .work = work});
    EXPECT_FALSE(wasEarly);
}

// Ctrl+S, and on with the headline.
TEST(Progress, WhatIsTypedMeanwhileReachesItsTextAndNothingElse)
{
    QWidget window;
    QLineEdit text(&window);
    QPushButton button(u"Delete"_s, &window);
    button.move(0, 100);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    int clicks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&clicks] { ++clicks; });
    for (const auto& [keys, result, typed] : {std::tuple(u"Lak"_s, ORV_ProgressMarqueeResult::Succeeded, u"Lak"_s),
             {u"x\33e"_s, ORV_ProgressMarqueeResult::Cancelled, u"Lake"_s}}) {
        text.setFocus();
        std::atomic<bool> isTyped = false;
        QTimer person;
        person.callOnTimeout([&, keys] {
            auto* const progress = window.findChild<QDialog*>();
            if (!progress || !progress->isVisible())
                return;
            person.stop();
            for (const QChar key : keys)
                QTest::keyClick(window.windowHandle(), key.toLatin1());
            QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, button.geometry().center());
            isTyped = true;
        });
        person.start(10);
        const auto work = [&isTyped](MP_Callbacks&) {
            while (!isTyped)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            return true;
        };
        EXPECT_EQ(CMirellMarqueeProgressDialog::Run(
                      &window, {.title = u"Saving"_s, .work = work, .showDelayMs = 50, .letsType = true}),
            result);
        EXPECT_TRUE(QTest::qWaitFor([&] { return text.text() == typed; })) << text.text().toStdString();
    }
    EXPECT_EQ(clicks, 0);
}

// Who opens a picture right behind Ctrl+S and gives it stars.
TEST(Progress, AKeyBehindAClickReachesTheWindowThatThisOpens)
{
    QPushButton list(u"Open"_s);
    QLineEdit picture;
    QObject::connect(&list, &QPushButton::clicked, [&] {
        list.hide();
        picture.show();
        picture.activateWindow();
    });
    list.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&list));
    const auto openAndRate = [&list] {
        const QPoint place = list.rect().center(), onScreen = list.mapToGlobal(place);
        QWindow* const window = list.windowHandle();
        for (const auto& [type, buttons] :
            {std::pair(QEvent::MouseButtonPress, Qt::LeftButton), {QEvent::MouseButtonRelease, Qt::NoButton}})
            qt_handleMouseEvent(window, place, onScreen, buttons, Qt::LeftButton, type, {}, 100'000);
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
            qt_handleKeyEvent(window, type, Qt::Key_3, {}, u"3"_s, false, 1);
    };
    // Qt's functions don't wait in the queue, where the person's click would be when the progress comes.
    QMetaObject::invokeMethod(&list, openAndRate, Qt::QueuedConnection);
    QDialog progress(&list);
    CTypingAhead::Begin(&list, progress);
    EXPECT_TRUE(list.isVisible());
    EXPECT_TRUE(QTest::qWaitFor([&] { return picture.text() == u"3"_s; })) << picture.isVisible();
}

TEST(FileDialogs, GiveNewFilesTheirExtensionAndAskBeforeTheyReplaceOne)
{
    const QTemporaryDir folder;
    const QString path = folder.path() + u"/Mühle #1 %20"_s;
    QFile(path + u".txt"_s).open(QIODevice::WriteOnly);
    const auto type = [](const QString& name) {
        return [name](QDialog& dialog) {
            dialog.findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(name);
            dialog.accept();
        };
    };
    const orv::FileChoice choice{
        .title = u"Export"_s, .kinds = u"Texts (*.txt)"_s, .folder = folder.path(), .extension = u"txt"_s};

    const auto replace = [](QDialog& question) {
        for (auto* const button : question.findChildren<QPushButton*>())
            if (button->text() == orv::Str(123414, "Replace"))
                return button->click();
    };
    const auto choose = [&](std::vector<std::function<void(QDialog&)>> steps) {
        const Answers answers(std::move(steps));
        const QString chosen = orv::BrowseForNewFile(nullptr, choice);
        EXPECT_TRUE(answers.AreAllGiven());
        return chosen;
    };
    const auto same = type(u"Mühle #1 %20"_s);
    EXPECT_EQ(
        choose({same, [](QDialog& question) { question.reject(); }, type(u"2.1"_s)}), folder.path() + u"/2.1.txt"_s);
    EXPECT_EQ(choose({same, replace}), path + u".txt"_s);

    const Answers answers({[&](QDialog& dialog) {
        EXPECT_EQ(static_cast<QFileDialog&>(dialog).directory(), QDir(folder.path()));
        dialog.reject();
    }});
    EXPECT_EQ(orv::BrowseForFile(nullptr, {.title = u"Export"_s}), QString());
}

TEST(FileDialogs, OpenElsewhereWhenNobodyWaitsForTheDisk)
{
    const SilentDisk disk;
    if (!disk.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    QDir shown;
    QTimer person;
    person.callOnTimeout([&] {
        auto* const asking = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (auto* const files = qobject_cast<QFileDialog*>(asking))
            shown = files->directory();
        if (asking)
            asking->reject();
    });
    person.start(10);
    EXPECT_EQ(orv::BrowseForFile(nullptr, {.title = u"Logo"_s, .path = disk.Path() + u"/a.jpg"_s}), QString());
    EXPECT_EQ(shown, QDir::home());

    // Who looks at the folder that has the disk isn't held at the end.
    const QFileInfo place(disk.Path());
    EXPECT_EQ(orv::BrowseForFile(nullptr, {.title = u"Logo"_s, .path = place.path()}), QString());
    EXPECT_EQ(shown, place.dir());
}

TEST(LongWork, IsNamedUnlessSomebodySeesToItOrItOnlyLooks)
{
    std::binary_semaphore mayEnd(0);
    CMirellWizard wizard(nullptr, u"Back up"_s, {400, 300});
    auto* const page = wizard.AddPage(new CWorkPage(u"Backing up"_s, {u"Copying"_s}));
    page->SetWork([&mayEnd](CWorkPage::Host&) { mayEnd.acquire(); });
    QStringList kept; // at once: a kill may come the next moment
    s_keepWorkInHand = [&kept] { kept = FindWorkInHand(); };
    wizard.show();
    s_keepWorkInHand = [] {};
    EXPECT_EQ(kept, QStringList(u"Backing up"_s));

    using Progress = CMirellGenericProgress;
    const std::tuple<const char*, std::function<void(Progress&)>, bool> cases[] = {
        {"at work", [](Progress&) {}, true},
        {"only looks", [](Progress& progress) { progress.SetPos(0, 0); }, false},
        {"the next start goes on", [](Progress& progress) { progress.SetNoted(); }, false},
        {"the person has cancelled it", [](Progress& progress) { progress.Cancel(); }, false},
        {"it ends in any case", [](Progress& progress) { progress.ShowCancelButton(false); }, false},
    };
    for (const auto& [what, tell, isNamed] : cases) {
        Progress progress(nullptr, u"Saving the places…"_s, 0);
        progress.SetPos(1, 3);
        tell(progress);
        ASSERT_TRUE(QTest::qWaitFor([] { return QApplication::activeModalWidget() != nullptr; }));
        const QStringList names = FindWorkInHand();
        EXPECT_EQ(
            names, isNamed ? QStringList({u"Backing up"_s, u"Saving the places"_s}) : QStringList(u"Backing up"_s))
            << what;
    }
    mayEnd.release();
    EXPECT_TRUE(QTest::qWaitFor([] { return FindWorkInHand().isEmpty(); }));
}

// Who is killed then is told to do nothing again that the next start finishes.
TEST(LongWork, IsNoLongerKeptOnceItIsNoted)
{
    QStringList kept;
    s_keepWorkInHand = [&kept] { kept = FindWorkInHand(); };
    const auto work = [&kept](MP_Callbacks& progress) {
        progress.SetPos(0, 3);
        progress.RunOnUIThread([](QWidget*) { s_keepWorkInHand(); });
        EXPECT_EQ(kept, QStringList(u"Rename"_s));
        progress.SetNoted();
        EXPECT_EQ(kept, QStringList());
        return true;
    };
    CMirellMarqueeProgressDialog::Run(nullptr, {.title = u"Rename"_s, .work = work});
    s_keepWorkInHand = [] {};
}

TEST(Wizard, IsLeftWhenADiskHoldsItsWork)
{
    const SilentDisk disk;
    if (!disk.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    WizardPtr<CMirellWizard> wizard(new CMirellWizard(nullptr, u"Back up"_s, {400, 300}));
    const QPointer page = wizard->AddPage(new CWorkPage(u"Copy"_s, {u"Copying"_s}));
    page->AllowLeaving();
    page->SetWork([file = disk.Path() + u"/a.jpg"_s](CWorkPage::Host&) { static_cast<void>(orv::FileExists(file)); });
    QTimer person;
    person.callOnTimeout([] {
        if (auto* const asking = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            asking->reject();
    });
    person.start(10);
    EXPECT_EQ(wizard->exec(), QDialog::Rejected);
    wizard.reset();
    EXPECT_TRUE(page && page->IsRunning()) << "the work may go on, and uses it";
}

TEST(Wizard, IsNotLeftWhileItsWorkKeepsSomethingFromOthers)
{
    SilentDisk disk;
    if (!disk.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    WizardPtr<CMirellWizard> wizard(new CMirellWizard(nullptr, u"Back up"_s, {400, 300}));
    const QPointer page = wizard->AddPage(new CWorkPage(u"Copy"_s, {u"Copying"_s}));
    page->AllowLeaving(0);
    page->SetWork([file = disk.Path() + u"/a.jpg"_s](CWorkPage::Host&) { static_cast<void>(orv::FileExists(file)); });
    QTimer person;
    int cancels = 0;
    person.callOnTimeout([&] {
        if (++cancels == 4)
            disk.Release();
        if (auto* const asking = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            asking->reject();
    });
    person.start(10);
    wizard->exec();
    EXPECT_GE(cancels, 4);
    wizard.reset();
    EXPECT_FALSE(page) << "its work has ended";
}

} // namespace
