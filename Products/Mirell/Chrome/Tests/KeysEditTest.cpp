#include "Products/Mirell/Chrome/CKeysEdit.h"

#include <QTest>

#include <gtest/gtest.h>

namespace {

TEST(KeysEdit, KnowsASignWhetherOrNotTheKeyboardNeedsShiftForIt)
{
    CKeysEdit edit;
    const auto press = [&](int key, Qt::KeyboardModifiers modifiers) {
        QTest::keyClick(&edit, Qt::Key(key), modifiers);
        return edit.keySequence().toString();
    };
    constexpr auto CtrlShift = Qt::ControlModifier | Qt::ShiftModifier;
    EXPECT_EQ(press(Qt::Key_Plus, Qt::ControlModifier), "Ctrl++");
    EXPECT_EQ(press(Qt::Key_Plus, CtrlShift), "Ctrl++");
    EXPECT_EQ(press(Qt::Key_5, CtrlShift), "Ctrl+5"); // as French keyboards have it
    EXPECT_EQ(press(Qt::Key_Plus, Qt::ShiftModifier), "+");
    EXPECT_EQ(press(Qt::Key_A, CtrlShift), "Ctrl+Shift+A");
    EXPECT_EQ(press(Qt::Key_F5, CtrlShift), "Ctrl+Shift+F5");
    EXPECT_EQ(press(Qt::Key_Space, CtrlShift), "Ctrl+Shift+Space");
}

} // namespace
