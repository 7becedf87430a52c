#include "Products/Mirell/Controls/CPropsTextEdit.h"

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
