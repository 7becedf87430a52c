#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Metadata/Fields.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Properties/CPropsControl.h"
#include "Products/Mirell/Properties/MergedValues.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QImage>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QStackedWidget>
#include <QTemporaryDir>
#include <QTimer>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// A list with a properties pane, for somebody who types faster than the window can follow.
class Typing : public testing::Test {
protected:
    class Window : public TestWindow {
    public:
        using TestWindow::TestWindow;
        CDirRefTable GetEntries(EntrySource /*source*/, Which which) const override
        {
            return which == Which::Selected ? m_fileList.GetSelection() : m_fileList.GetEntries();
        }
        void SelectEntries(const CDirRefTable& entries) override
        {
            if (hides)
                hides->hide();
            if (!savesFor)
                return m_fileList.SelectEntries(entries);
            savesFor->Expect(entries[0]);
            QTimer::singleShot(150, this, [=, this] {
                savesFor->Expect({});
                m_fileList.SelectEntries(entries);
            });
        }
        CPropertyBar2* savesFor = nullptr; // before another picture may come
        QWidget* hides = nullptr;          // then
    };

    void SetUp() override
    {
        QImage image(20, 10, QImage::Format_RGB32);
        image.fill(Qt::green);
        for (const QString& name : s_names)
            ASSERT_TRUE(image.save(m_folder.filePath(name)));
        m_window = std::make_unique<Window>(DataManagerInit{m_catalog.filePath(u"Catalog"_s)});
        m_pane = new CPropertyBar2(*m_window);
        m_window->addDockWidget(Qt::RightDockWidgetArea, m_pane);
        m_window->show();
        m_window->activateWindow();
        ASSERT_TRUE(m_window->Browse(m_folder.path()) && QTest::qWaitForWindowActive(m_window.get()));
        Do(u"1"_s);
        ASSERT_TRUE(QTest::qWaitFor([this] { return IsSeen(0) && IsSeen(1) && IsSeen(2); }, 20'000));
    }

    void TearDown() override { delete m_pane; } // it may still read through the window's catalog

    // 1 to 3: a click on this picture. a: all of them. T, H, D: a click into the title, the headline or the
    // description. Other small letters are typed. *: selects all text. $: to its end. ←: back by one letter. -: deletes
    // it. |: Tab. >: Page Down. !: Enter. ~: Esc. _: the person waits.
    void Do(const QString& steps)
    {
        for (const QChar step : steps) {
            QWidget* const field = QApplication::focusWidget();
            if (step.isDigit())
                ClickPicture(step.digitValue() - 1);
            else if (step == u'a')
                ClickPicture(0), ClickPicture(2, Qt::ShiftModifier);
            else if (const int number = u"THD"_s.indexOf(step); number >= 0)
                Click(*FindField(number));
            else if (step == u'_')
                QTest::qWait(300);
            else if (const auto key = s_keys.find(step); key != s_keys.end())
                QTest::keyClick(field, key->second.first, key->second.second);
            else
                QTest::keyClicks(field, step);
        }
    }

    // The texts of the pictures, each as "title,headline,description".
    QString Read()
    {
        CDataManager other({});
        QStringList all;
        for (const QString& name : s_names) {
            const MergedValueMap values = MergeValues(
                CDirRefTable({other.GetEntryForPath(m_folder.filePath(name))}), {s_tags.begin(), s_tags.end()}, other);
            QStringList texts;
            for (const METADATA_TAG tag : s_tags)
                texts += values.at(tag).GetText();
            all += texts.join(u',');
        }
        return all.join(u' ');
    }

    void ClickPicture(int row, Qt::KeyboardModifiers modifiers = {})
    {
        CAdvancedFileListCtrl& list = m_window->List();
        ClickAt(list.viewport()->mapTo(m_window.get(), list.GetRowRect(row).center()), modifiers);
    }
    void Click(const QWidget& widget) { ClickAt(widget.mapTo(m_window.get(), widget.rect().center()), {}); }
    void ClickAt(QPoint at, Qt::KeyboardModifiers modifiers) // as it comes from the window system
    {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, at, m_window->mapToGlobal(at), Qt::LeftButton,
                type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, modifiers);
            QSpontaneKeyEvent::setSpontaneous(&event);
            qApp->notify(m_window->windowHandle(), &event);
        }
    }
    QPlainTextEdit* FindField(int number)
    {
        for (const auto* const row : m_pane->findChildren<CPropsControl*>())
            if (row->GetTag() == s_tags[static_cast<size_t>(number)])
                return row->findChild<QPlainTextEdit*>();
        return nullptr;
    }

    // In its final place, where a click meets it.
    bool IsSeen(int number)
    {
        const QPlainTextEdit* const field = FindField(number);
        return field && field->isVisible()
            && m_window->childAt(field->mapTo(m_window.get(), field->rect().center())) == field->viewport();
    }

    static inline const QStringList s_names{u"1.jpg"_s, u"2.jpg"_s, u"3.jpg"_s};
    static constexpr std::array s_tags{MDSF_IPTC_OBJECTNAME, MDSF_IPTC_HEADLINE, MDSF_IPTC_CAPTIONABSTRACT};
    static inline const std::map<QChar, std::pair<Qt::Key, Qt::KeyboardModifiers>> s_keys{
        {u'*', {Qt::Key_A, Qt::ControlModifier}}, {u'|', {Qt::Key_Tab, {}}}, {u'>', {Qt::Key_PageDown, {}}},
        {u'!', {Qt::Key_Return, {}}}, {u'~', {Qt::Key_Escape, {}}}, {u'$', {Qt::Key_End, {}}},
        {u'←', {Qt::Key_Left, {}}}, {u'-', {Qt::Key_Backspace, {}}}};

    QTemporaryDir m_folder, m_catalog;
    std::unique_ptr<Window> m_window;
    CPropertyBar2* m_pane = nullptr;
};

TEST_F(Typing, EachTextGoesIntoTheFieldAndPicturesThatItWasTypedFor)
{
    const struct {
        QString steps, texts;
    } cases[] = {
        {u"Tb|c2Hd!"_s, u"b,c, ,d, ,,"_s},
        {u"1D*e>*f>*g~"_s, u"b,c,e ,d,f ,,"_s},
        {u"a_T*h|*i3D*j!"_s, u"h,i,e h,i,f h,i,j"_s},
        {u"1_T*k2_T*l3"_s, u"k,i,e l,i,f h,i,j"_s},
    };
    for (const auto& [steps, texts] : cases) {
        Do(steps);
        EXPECT_TRUE(QTest::qWaitFor([&] { return Read() == texts; }, 20'000))
            << steps.toStdString() << ": " << Read().toStdString();
    }
}

// A disk may be slow, and many pictures may still be waiting for what was typed.
TEST_F(Typing, AfterEnterItGoesOnWithTheSameTextWhetherThatWasReadAgainOrNot)
{
    const struct {
        QString pictures, steps, texts;
    } cases[] = {
        {u"1"_s, u"T$bd!_←c!"_s, u"xbcd,, y,, ,,"_s},
        {u"a"_s, u"T$ bb!_-c!d!H*b! c!_-!Db!_*c!d!"_s, u"x bcd,b,cd y bcd,b,cd bcd,b,cd"_s},
    };
    CPendingWrites& writes = CPendingWrites::Get();
    const CDirRefTable pictures = m_window->GetEntries(EntrySource::FileList, TestWindow::Which::All);
    for (const bool isSlow : {false, true})
        for (const auto& [chosen, steps, texts] : cases) {
            for (int i = 0; i < pictures.GetCount(); ++i)
                ASSERT_TRUE(ApplyEdits(
                    pictures[i], {{s_tags[0], QStringList{u"x"_s, u"y"_s, {}}[i]}, {s_tags[1], {}}, {s_tags[2], {}}}));
            Do(u"2_"_s + chosen + u'_');
            if (isSlow)
                writes.Add(pictures, std::numeric_limits<int>::max());
            Do(isSlow ? QString(steps).replace(u'_', u"__"_s) : steps);
            if (isSlow)
                writes.Remove(pictures, std::numeric_limits<int>::max());
            EXPECT_TRUE(QTest::qWaitFor([&] { return Read() == texts; }, 20'000))
                << steps.toStdString() << isSlow << ": " << Read().toStdString();
        }
}

TEST_F(Typing, KeysThatNeedTheTextWaitForIt)
{
    const CDirRefTable pictures = m_window->GetEntries(EntrySource::FileList, TestWindow::Which::All);
    Do(u"1T*bcd!_"_s);
    CPendingWrites::Get().Add(pictures, std::numeric_limits<int>::max());
    Do(u"2_1T__←-e!"_s);
    CPendingWrites::Get().Remove(pictures, std::numeric_limits<int>::max());
    EXPECT_TRUE(QTest::qWaitFor([&] { return Read() == u"bed,, ,, ,,"_s; }, 20'000)) << Read().toStdString();
}

TEST_F(Typing, AfterPageDownItIsMeantForTheNextPictureThoughTheWindowTakesItsTime)
{
    m_window->savesFor = m_pane;
    Do(u"1T*b>*c_>*d_!"_s);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Read() == u"b,, c,, d,,"_s; }, 20'000)) << Read().toStdString();
}

TEST_F(Typing, WhatWaitsGoesToTheNextPictureAlsoWhenThatHidesThePane)
{
    Do(u"2Te"_s);
    ASSERT_TRUE(QTest::qWaitFor([this] { return FindField(0)->toPlainText() == u"e"; }, 20'000)) << "it shows that one";
    m_window->hides = m_pane;
    Do(u"1T*b!*c>*d"_s);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Read() == u"c,, d,, ,,"_s; }, 20'000)) << Read().toStdString();
}

// It ended the program.
TEST_F(Typing, AClickMayComeBeforeThePaneShowsAPage)
{
    m_window->resize(700, 600); // all of it is on the screen, where clicks are looked up
    m_window->SelectEntries({});
    ASSERT_TRUE(QTest::qWaitFor([this] { return !FindField(0)->isVisible(); }));
    Do(u"1"_s);
    Click(*m_pane->findChild<QStackedWidget*>());
    EXPECT_TRUE(QTest::qWaitFor([this] { return FindField(0)->isVisible(); }));
}

TEST_F(Typing, KeysInALockedFieldAreNoCommands)
{
    Do(u"1H_"_s);
    FindField(1)->setReadOnly(true); // as for a write-protected picture
    for (const auto& [key, modifiers] : {std::pair(Qt::Key_A, Qt::ControlModifier), {Qt::Key_5, Qt::NoModifier}}) {
        QKeyEvent event(QEvent::ShortcutOverride, key, modifiers);
        event.ignore();
        QApplication::sendEvent(FindField(1), &event);
        EXPECT_TRUE(event.isAccepted()) << key;
    }
}

TEST_F(Typing, TextStaysInSightWhenTheMouseSelectsBeyondIt)
{
    Do(u"1Hb_"_s);
    QScrollBar& bar = *FindField(1)->verticalScrollBar();
    bar.triggerAction(QAbstractSlider::SliderSingleStepAdd); // as long as the mouse is below the field
    EXPECT_EQ(bar.value(), 0);
}

} // namespace
