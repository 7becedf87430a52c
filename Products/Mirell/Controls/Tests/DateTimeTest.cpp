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

TEST(DateTime, TakesWholeDatesAsPeopleTypeThem)
{
    const auto type = [](const QString& shown, const QString& typed, bool isTabbed) {
        CDBDateTimeCtrl date;
        date.setDisplayFormat(u"dd.MM.yyyy HH:mm:ss"_s);
        date.SetTime(shown.isEmpty() ? orv::FileTime::None : ParseMetadataDate(shown));
        if (isTabbed)
            date.setSelectedSection(date.sectionAt(0));
        else
            date.selectAll();
        for (const QChar letter : typed) {
            if (letter == u':')
                QTest::keyPress(&date, Qt::Key_Shift);
            QTest::keyClick(&date, letter.toLatin1());
        }
        return date.dateTime().toString(u"yyyy-MM-dd HH:mm:ss"_s);
    };
    for (const QString& shown : {u"2026-12-28T16:03:37"_s, u"2026-02-28T00:00:00"_s, QString()})
        for (const bool isTabbed : {false, true})
            for (const auto& [typed, taken] : {
                     std::pair(u"12.05.1898 10:30:15"_s, u"1898-05-12 10:30:15"_s),
                     {u"1.5.1898 8:05:00"_s, u"1898-05-01 08:05:00"_s},
                     {u"31.05.1901 07:30:15"_s, u"1901-05-31 07:30:15"_s},
                     {u"29.02.1904 07:30:15"_s, u"1904-02-29 07:30:15"_s},
                     {u"31051899073015"_s, u"1899-05-31 07:30:15"_s},
                 })
                EXPECT_EQ(type(shown, typed, isTabbed), taken)
                    << shown.toStdString() << typed.toStdString() << isTabbed;
}
