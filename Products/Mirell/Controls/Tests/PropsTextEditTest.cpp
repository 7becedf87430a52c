#include "Products/Mirell/Controls/CPropsTextEdit.h"

#include <QCoreApplication>
#include <QScreen>
#include <QTextBlock>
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
