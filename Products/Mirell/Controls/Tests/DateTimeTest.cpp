#include "Common/Metadata/MetadataValue.h"
#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"

#include <QLineEdit>
#include <QTest>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(DateTime, DigitsReplaceTheNumberThatWasClicked)
{
    CDBDateTimeCtrl date;
    date.setDisplayFormat(u"dd.MM.yyyy HH:mm:ss"_s);
    date.SetTime(ParseMetadataDate(u"2026-12-26T18:45:43"_s));
    auto* text = date.findChild<QLineEdit*>();
    text->setCursorPosition(0);
    text->deselect();
    QTest::keyClicks(&date, u"01022020120000"_s);
    EXPECT_EQ(date.GetTime(), ParseMetadataDate(u"2020-02-01T12:00:00"_s));
    text->setCursorPosition(12); // between the digits of the hour
    QTest::keyClicks(&date, u"07"_s);
    EXPECT_EQ(date.GetTime(), ParseMetadataDate(u"2020-02-01T07:00:00"_s));
}
