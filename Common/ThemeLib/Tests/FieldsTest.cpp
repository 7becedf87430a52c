#include "Common/Platform/Tests/SilentDisk.h"
#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/Color/CAdvancedColorPickerDialog.h"
#include "Common/ThemeLib/Color/CRecentColors.h"
#include "Common/ThemeLib/Controls/CChoiceWindowBtn.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/EmptyHint.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/SaveQuestion.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CPlaceField.h"

#include <QClipboard>
#include <QComboBox>
#include <QCompleter>
#include <QLabel>
#include <QListWidget>
#include <QSignalSpy>
#include <QTest>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

template<typename Widget>
Widget* Named(const QWidget& window, const QString& name)
{
    const auto all = window.findChildren<Widget*>();
    return *std::ranges::find(all, name, &QWidget::accessibleName);
}

void Leave(QWidget& field)
{
    QFocusEvent leave(QEvent::FocusOut, Qt::TabFocusReason);
    QCoreApplication::sendEvent(&field, &leave);
}

TEST(LetType, WhatIsTypedIsNeitherCompletedNorGivenAnotherCase)
{
    QComboBox list;
    list.addItems({u"trip ##"_s, u"IMG ####"_s});
    LetType(list);
    for (const QString& typed : {u"TRIP ##"_s, u"img"_s}) {
        list.lineEdit()->selectAll();
        QTest::keyClicks(list.lineEdit(), typed);
        QTest::keyClick(list.lineEdit(), Qt::Key_Return);
        Leave(*list.lineEdit());
        EXPECT_EQ(list.currentText(), typed);
    }
}

TEST(NumericEdit, KeepsOfWhatIsTypedANumberInItsRange)
{
    const struct {
        CMirellNumericEdit::Rules rules;
        const char *typed, *shown;
        double value;
    } cases[] = {
        {{.least = 1, .greatest = 100}, "250", "100", 100},
        {{.least = 10, .greatest = 100, .value = 50}, "25", "25", 25},
        {{.least = 10, .greatest = 100, .value = 50}, "2", "10", 10},
        {{.greatest = 100, .value = 7}, "nan", "7", 7},
        {{.greatest = 100}, "-7", "7", 7},
        {{.least = -100, .decimals = 2, .unit = u" cm"_s}, "12.5-", "-12.5 cm", -12.5},
        {{.decimals = 4}, "1.23456", "1.2345", 1.2345},
        {{.decimals = 2, .padsDecimals = true}, "007.5", "7.50", 7.5},
        {{.least = -999, .greatest = 999, .wholeDigits = 3, .padsWholeDigits = true}, "-5", "-005", -5},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.typed);
        CMirellNumericEdit field(row.rules);
        field.selectAll();
        QTest::keyClicks(&field, QLatin1String(row.typed));
        Leave(field);
        EXPECT_EQ(field.text(), QLatin1String(row.shown));
        EXPECT_EQ(field.GetValue(), row.value);
    }
}

TEST(NumericEdit, AnAngleGoesRoundHoweverItIsTyped)
{
    CMirellIntegerEdit field(0, 359, 45, u"°"_s);
    field.setWrapping(true);
    for (const auto& [typed, value] : {std::pair{"360", 0}, {"-90", 270}, {"725", 5}, {"-", 5}, {"359", 359}}) {
        SCOPED_TRACE(typed);
        field.selectAll();
        QTest::keyClicks(&field, QLatin1String(typed));
        EXPECT_EQ(field.value(), value);
        Leave(field);
        EXPECT_EQ(field.text(), QString::number(value) + u'°');
    }
    QTest::keyClick(&field, Qt::Key_Up);
    EXPECT_EQ(field.value(), 0);
}

TEST(NumericEdit, RoundsAwayFromZeroAndSpeaksThePersonsLanguage)
{
    CMirellNumericEdit field({.least = -9999, .decimals = 1});
    QSignalSpy changed(&field, &CMirellNumericEdit::ValueChanged);
    for (const auto& [given, kept] : {std::pair{-2.26, -2.3}, {2.25, 2.3}, {-2.25, -2.3}, {qQNaN(), -2.3}}) {
        field.SetValue(given);
        EXPECT_EQ(field.GetValue(), kept);
    }
    EXPECT_TRUE(changed.isEmpty());

    field.setLocale(QLocale::German);
    QGuiApplication::clipboard()->setText(u"1.234,56 EUR"_s);
    field.selectAll();
    QTest::keySequence(&field, QKeySequence::Paste);
    EXPECT_EQ(changed, (QList<QVariantList>{{1234.5}}));
}

TEST(NumericEdit, ReadsTheNumbersOfAllCountriesTypedOrPasted)
{
    const QLocale english(QLocale::English, QLocale::UnitedStates), german(QLocale::German),
        french(QLocale::French, QLocale::France), swiss(QLocale::German, QLocale::Switzerland);
    const struct {
        const char16_t* text;
        double withPoint, withComma, whole; // where one writes 2.5, where 2,5, and in a field without decimals
    } cases[] = {
        {u"2.5", 2.5, 2.5, 2},
        {u"2,5", 2.5, 2.5, 2},
        {u"1,920", 1920, 1.92, 1920},
        {u"1.920", 1.92, 1920, 1920},
        {u"0.125", .125, .125, 0},
        {u"0,125", .125, .125, 0},
        {u"1920.5", 1920.5, 1920.5, 1920},
        {u"1,920.5", 1920.5, 1920.5, 1920},
        {u"1.920,5", 1920.5, 1920.5, 1920},
        {u"1,920,000", 1920000, 1920000, 1920000},
        {u"1.920.000", 1920000, 1920000, 1920000},
        {u"1 920", 1920, 1920, 1920},
        {u"1\u202f920,5", 1920.5, 1920.5, 1920},
        {u"1\u2019920.5", 1920.5, 1920.5, 1920},
        {u"-1'920", -1920, -1920, -1920},
        {u"2,,5", 2.5, 2.5, 2},
    };
    CMirellNumericEdit real({.least = -1e8, .greatest = 1e8, .decimals = 4}),
        whole({.least = -1e8, .greatest = 1e8, .unit = u" px"_s});
    const auto type = [](CMirellNumericEdit& field, const QString& text) {
        field.selectAll();
        for (const QChar c : text)
            QTest::sendKeyEvent(QTest::Click, &field, Qt::Key_unknown, QString(c), {});
    };
    for (const QLocale& locale : {english, german, french, swiss})
        for (const auto& [characters, withPoint, withComma, wholeNumber] : cases)
            for (CMirellNumericEdit* const field : {&real, &whole}) {
                const QString text = QString::fromUtf16(characters);
                const double expected = field == &whole ? wholeNumber
                    : locale.decimalPoint() == u","     ? withComma
                                                        : withPoint;
                SCOPED_TRACE((locale.name() + u' ' + text + field->suffix()).toStdString());
                field->setLocale(locale);
                field->selectAll();
                field->findChild<QLineEdit*>()->insert(text);
                EXPECT_EQ(field->value(), expected) << "pasted";
                field->SetValue(0);
                type(*field, text);
                QTest::keyClick(field, Qt::Key_Return);
                EXPECT_EQ(field->value(), expected) << "typed";
                EXPECT_EQ(field->text(), field->textFromValue(expected) + field->suffix());
            }
    real.setLocale(english);
    type(real, u"12,3456"_s);
    EXPECT_EQ(real.value(), 12.3456) << "these are no thousands";
    real.SetRules({.least = -5, .greatest = 5, .decimals = 3});
    type(real, u"1,125"_s);
    EXPECT_EQ(real.value(), 1.125) << "nor can there be any";
    whole.setLocale(german);
    whole.setGroupSeparatorShown(true);
    whole.SetValue(12345);
    whole.findChild<QLineEdit*>()->setCursorPosition(6);
    QTest::keyClicks(&whole, u"67"_s);
    EXPECT_EQ(whole.value(), 1234567) << "it goes on behind its thousands";
    real.setLocale(french); // whose keypad says "."
    real.SetRules({.decimals = 3});
    type(real, u"2"_s);
    QTest::keyClick(&real, '.', Qt::KeypadModifier);
    QTest::keyClicks(&real, u"125"_s);
    EXPECT_EQ(real.value(), 2.125);
}

TEST(AlphanumericEdit, PastingKeepsWhatIsAllowedAndAFullFieldIsOvertyped)
{
    CMirellAlphanumericEdit edit({.maxChars = 7, .refused = u":*"_s, .overwritesWhenFull = true});
    QGuiApplication::clipboard()->setText(u"a:b  c*"_s);
    edit.paste();
    EXPECT_EQ(edit.text(), u"ab  c"_s);
    QTest::keyClicks(&edit, u"d:ef"_s);
    edit.home(false);
    QTest::keyClicks(&edit, u"X"_s);
    EXPECT_EQ(edit.text(), u"Xb  cde"_s);
}

TEST(ChoiceWindowButton, ItsListStaysOpenWhileOneTicks)
{
    CChoiceWindowBtn button;
    button.AddChoice(QStringLiteral("Captions"), true);
    button.AddChoice(QStringLiteral("Notes"));
    button.show();
    button.showPopup();
    auto* list = button.findChild<QMenu*>();
    ASSERT_TRUE(QTest::qWaitFor([&] { return list->isVisible(); }));
    for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Down, Qt::Key_Space})
        QTest::keyClick(list, key);
    EXPECT_TRUE(list->isVisible());
    QTest::keyClick(list, Qt::Key_Return);
    EXPECT_FALSE(list->isVisible());
    EXPECT_EQ(button.currentText(), QStringLiteral("Notes"));
}

TEST(MessageBox, EnterMeansTheDefaultButton)
{
    for (const auto& [standard, answer] : {std::pair{MessageAnswer::None, MessageAnswer::Yes},
             {MessageAnswer::No, MessageAnswer::No}, {MessageAnswer::Retry, MessageAnswer::Cancel}}) {
        QTimer::singleShot(
            0, [] { QTest::keyClick(QApplication::activeModalWidget()->focusWidget(), Qt::Key_Return); });
        EXPECT_EQ(MirellMessageBox(nullptr, u"Replace it?"_s, MessageButtons::YesNoCancel, MessageIcon::Question,
                      {.defaultAnswer = standard}),
            answer);
    }
}

TEST(MessageBox, NothingIsSavedWhenTheQuestionGoesWithoutAnAnswer)
{
    for (const bool canReplace : {true, false}) {
        QTimer::singleShot(0, [] { QApplication::activeModalWidget()->hide(); });
        EXPECT_EQ(AskToSave(nullptr, u"Save the changes?"_s, canReplace), SaveAnswer::Cancel);
    }
}

TEST(MessageBox, NamesAreOfferedInAnyLetterCaseAndByEachOfTheirWords)
{
    QStringList offered;
    QTimer::singleShot(0, [&] {
        auto* const edit = QApplication::activeModalWidget()->findChild<QLineEdit*>();
        for (const QString& typed : {u"anna"_s, u"mil"_s}) {
            edit->completer()->setCompletionPrefix(typed);
            offered << edit->completer()->currentCompletion();
        }
        edit->setText(offered.last());
        QTest::keyClick(edit, Qt::Key_Return);
    });
    const NameQuestion question{.suggestions = {u"Bert"_s, u"Anna Miller"_s}, .maxChars = 5};
    EXPECT_EQ(AskForName(nullptr, question), u"Anna Miller"_s) << "what can be typed is shorter";
    EXPECT_EQ(offered, QStringList(2, u"Anna Miller"_s));
}

TEST(MessageBox, ANameOfManyLettersMakesItNoWiderAndIsReadAsItIs)
{
    int width = 0;
    QTimer::singleShot(0, [&width] {
        width = QApplication::activeModalWidget()->width();
        EXPECT_EQ(QApplication::activeModalWidget()->findChild<QLabel*>()->accessibleName(),
            u"“%1” already exists."_s.arg(QString(200, u'a')));
        QTest::keyClick(QApplication::activeModalWidget()->focusWidget(), Qt::Key_Return);
    });
    MirellMessageBox(nullptr, u"“%1” already exists. Replace it?"_s.arg(QString(200, u'a')));
    EXPECT_LT(width, 500);

    CMirellDialog question(nullptr, {}, 460);
    QLabel* const name = Heading(QString(200, u'a'));
    name->setWordWrap(true);
    question.Body()->addWidget(name);
    question.show();
    EXPECT_LT(question.width(), 500);
}

TEST(EmptyHint, IsThereWhileTheListHasNoRows)
{
    QListWidget list;
    ShowWhenEmpty(list, u"Nothing"_s);
    const QLabel* const hint = list.findChild<QLabel*>();
    EXPECT_TRUE(hint->isVisibleTo(&list));
    list.addItem(u"One"_s);
    EXPECT_FALSE(hint->isVisibleTo(&list));
    list.clear();
    EXPECT_TRUE(hint->isVisibleTo(&list));
}

TEST(PlaceField, SuggestsAFreeNameAndNeverWaitsForASilentDisk)
{
    const QTemporaryDir folder;
    ASSERT_TRUE(QFile(folder.filePath(u"a.pdf"_s)).open(QIODevice::WriteOnly));
    CPlaceField field(CPlaceField::Kind::NewFile, u"pdf"_s);
    field.Suggest(folder.filePath(u"a.pdf"_s));
    EXPECT_TRUE(QTest::qWaitFor([&] { return field.GetPath() == folder.filePath(u"a_2.pdf"_s); }));

    const SilentDisk disk;
    if (!disk.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    field.Suggest(disk.Path() + u"/a.pdf"_s);
    QTimer::singleShot(0, [] { QTest::keyClick(QApplication::activeModalWidget()->focusWidget(), Qt::Key_Return); });
    EXPECT_FALSE(field.Check());
}

TEST(ColorPickerDialog, ItsFieldsAgreeAndCustomColoursAreKept)
{
    {
        CAdvancedColorPickerDialog dialog(nullptr, Qt::black);
        auto* hex = Named<QLineEdit>(dialog, u"Hex"_s);
        hex->selectAll();
        QTest::keyClicks(hex, u"ff8000"_s);
        EXPECT_EQ(Named<CMirellNumericEdit>(dialog, u"Hue"_s)->GetInt(), 21);
        Named<CMirellNumericEdit>(dialog, u"Blue"_s)->stepBy(1);
        EXPECT_EQ(hex->text(), u"FF8001"_s);
        QTest::keyClick(Named<QAbstractButton>(dialog, u"Custom colour 3"_s), Qt::Key_Insert);
    }
    CAdvancedColorPickerDialog dialog(nullptr, Qt::black);
    Named<QAbstractButton>(dialog, u"Custom colour 3"_s)->click();
    QTest::keySequence(&dialog, QKeySequence::Copy);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), u"RGB (255, 128, 1)"_s);
    Named<QAbstractButton>(dialog, u"Custom colour 4"_s)->click();
    EXPECT_EQ(dialog.GetCurrentColor(), QColor(Qt::white));
}

TEST(ColorButton, ItsPopupChangesTheColourAtOnceAndEscapeTakesThatBack)
{
    CMirellColorButton button(u"Text"_s, QColor(200, 0, 0));
    button.show();
    QTest::keyClick(&button, Qt::Key_Down);
    QWidget* plane = QApplication::activePopupWidget()->focusWidget();
    QTest::keyClick(plane, Qt::Key_Up);
    EXPECT_EQ(button.GetColor(), QColor(213, 0, 0));
    QTest::keyClick(plane, Qt::Key_Escape);
    EXPECT_EQ(button.GetColor(), QColor(200, 0, 0));
    EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST(ColorButton, OffersTheColoursThatWereUsedLast)
{
    CRecentColors colors;
    EXPECT_EQ(colors.Use(QColor(255, 0, 0)), 13) << "it is there";
    EXPECT_EQ(colors.Use(QColor(1, 2, 3)), 10) << "the one that wasn't used for longest goes";
    EXPECT_EQ(colors.Use(QColor(4, 5, 6)), 9);
    CRecentColors restored;
    EXPECT_TRUE(restored.Restore(colors.Serialize()));
    EXPECT_EQ(restored.GetAt(10), QColor(1, 2, 3));
    EXPECT_FALSE(restored.Restore(QByteArray(100, 1)));

    CMirellColorButton button(u"Text"_s, Qt::black);
    button.UseRecentColors();
    button.show();
    button.click();
    QWidget* const cells = QApplication::activePopupWidget()->focusWidget();
    QTest::keyClick(cells, Qt::Key_Right);
    QTest::keyClick(cells, Qt::Key_Return);
    EXPECT_EQ(button.GetColor(), QColor(0x80, 0, 0));
}

} // namespace
