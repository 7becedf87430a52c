#include "Common/Settings/COptions.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CNoticeBar.h"

#include <QAbstractButton>
#include <QAction>
#include <QTest>
#include <QVBoxLayout>

#include <gtest/gtest.h>

namespace {

struct Frame
    : private orv::COptions
    , CModeFrameWnd {
    Frame()
        : CModeFrameWnd({}, static_cast<orv::COptions*>(this))
    {
    }
    void CreateFrame() override { }
};

TEST(NoticeBar, IsAnsweredByKeyboardWhateverTheKeysMeanInTheWindow)
{
    Frame frame;
    auto* const caption = new QWidget;
    new QVBoxLayout(caption);
    frame.setMenuWidget(caption);
    auto* const picture = new QWidget;
    picture->setFocusPolicy(Qt::StrongFocus);
    frame.setCentralWidget(picture);
    int turned = 0;
    auto* const nextPicture = new QAction(&frame);
    nextPicture->setShortcuts({Qt::Key_Space, Qt::Key_Return, Qt::Key_Escape});
    QObject::connect(nextPicture, &QAction::triggered, [&] { ++turned; });
    frame.addAction(nextPicture);
    frame.show();
    picture->setFocus();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));

    QStringList answers;
    CNoticeBar notice(&frame, "The disk is full.", "Mend", [&] { answers << "Mend"; });
    notice.AddAction("Ignore", [&] { answers << "Ignore"; });
    ASSERT_TRUE(QTest::qWaitFor([&] { return notice.isVisible(); }));
    auto* const first = notice.findChild<QAbstractButton*>();
    first->setFocus();
    QTest::keyClick(first, Qt::Key_Return);
    EXPECT_TRUE(picture->hasFocus());
    first->setFocus();
    QTest::keyClick(first, Qt::Key_Tab);
    QTest::keyClick(frame.focusWidget(), Qt::Key_Space);
    EXPECT_EQ(answers, QStringList({"Mend", "Ignore"}));
    first->setFocus();
    QTest::keyClick(first, Qt::Key_Escape);
    EXPECT_TRUE(picture->hasFocus());
    EXPECT_EQ(turned, 0);

    QWidget pane(&frame);
    pane.setFocusPolicy(Qt::StrongFocus);
    pane.show();
    QWidget::setTabOrder(&pane, first);
    pane.setFocus();
    pane.hide();
    EXPECT_TRUE(picture->hasFocus()) << "nobody has gone to the notice";
}

} // namespace
