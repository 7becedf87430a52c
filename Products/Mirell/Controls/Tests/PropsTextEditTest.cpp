#include "Products/Mirell/Controls/CPropsTextEdit.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QScreen>
#include <QTest>
#include <QTextBlock>
#include <QToolTip>
#include <QVBoxLayout>

#include <gtest/gtest.h>

TEST(PropsTextEdit, ShowsAllItsLinesFromTheFirstMomentAndInAnyWidth)
{
    QWidget pane;
    auto* const edit = new CPropsTextEdit;
    auto* const column = new QVBoxLayout(&pane);
    column->addWidget(edit);
    column->addStretch();
    edit->SetTextQuietly(
        QStringLiteral("Harbour, Lighthouse, Morning, Mountains\nHarbour, Lighthouse, Morning, Mountains"));
    for (const int width : {200, 600, 150}) {
        pane.resize(width, 600);
        pane.show();
        const QTextCursor end(edit->document()->lastBlock());
        EXPECT_GE(edit->height(), edit->cursorRect(end).bottom()) << width;
        EXPECT_EQ(edit->height(), edit->sizeHint().height()) << width;
    }
}

TEST(PropsTextEdit, ShowsEachPlaceholderAtOnce)
{
    CPropsTextEdit edit;
    edit.show();
    QImage before;
    for (const char* const placeholder : {"", "Different values", "Loading", "Different values", ""}) {
        edit.setPlaceholderText(QString::fromLatin1(placeholder));
        edit.SetTextQuietly({});
        QCoreApplication::processEvents();
        const QImage now = edit.screen()->grabWindow(edit.winId()).toImage(); // what is there, not drawn anew
        EXPECT_NE(now, before) << placeholder;
        before = now;
    }
}

TEST(PropsTextEdit, TellsWhyALetterDoesNotCome)
{
    CPropsTextEdit edit;
    edit.SetRefused(QStringLiteral(">"), QStringLiteral("Not in keywords"));
    edit.show();
    QTest::keyClicks(&edit, "Nature>Sea");
    EXPECT_EQ(edit.toPlainText(), "NatureSea");
    EXPECT_EQ(QToolTip::text(), "Not in keywords");
    QGuiApplication::clipboard()->setText(QStringLiteral(", Town>Square"));
    edit.paste();
    EXPECT_EQ(edit.toPlainText(), "NatureSea, Town_Square") << "as lists of keywords that are read from files";
}

TEST(PropsTextEdit, TellsWhenThereIsNoRoomForAll)
{
    CPropsTextEdit edit;
    edit.SetMaxLength(3);
    edit.show();
    QTest::keyClicks(&edit, "CHEF");
    EXPECT_EQ(edit.toPlainText(), "CHE");
    const QString whenTyped = QToolTip::text();
    EXPECT_FALSE(whenTyped.isEmpty());
    QGuiApplication::clipboard()->setText(QStringLiteral("Italy"));
    edit.selectAll();
    edit.paste();
    EXPECT_EQ(edit.toPlainText(), "Ita");
    EXPECT_FALSE(QToolTip::text().isEmpty() || QToolTip::text() == whenTyped);
}
