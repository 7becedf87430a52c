#include "Common/ThemeLib/Theme.h"

#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/Utils/QtValues.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QCoreApplication>
#include <QFile>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QWheelEvent>

#include <gmock/gmock.h>

namespace {

class ThemeTest : public testing::Test {
protected:
    QString Write(const QByteArray& text)
    {
        const QString path = m_folder.filePath(QStringLiteral("theme.json"));
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        return path;
    }

    CMirellThemeManager& m_themes = CMirellThemeManager::Get();
    QTemporaryDir m_folder;
};

TEST_F(ThemeTest, ADocumentChangesOnlyWhatItNames)
{
    const QColor before = m_themes.GetTheme("Dark")->GetElement("Button")->GetChild("Push")->GetColor("Border");
    ASSERT_TRUE(m_themes.LoadFromFile(Write(R"({"Dark": {"Template": "Light", "Colors": {"Button": {"Push":
        {"Text": "#6495b4", "Unknown": "#FFFFFF", "Background": 5}}}},
        "Mine": {"Template": "Light", "StringID": 70000, "Colors": {}}, "Empty": {}})")));
    m_themes.SetCurrentTheme("Dark");

    EXPECT_EQ(ThemeColor("Button/Push/Text"), QColor(0x64, 0x95, 0xB4));
    EXPECT_EQ(ThemeColor("Button/Push/Border"), before);
    EXPECT_TRUE(GetCurrentTheme()->IsDark());

    ASSERT_TRUE(m_themes.SetCurrentTheme("Mine"));
    EXPECT_FALSE(GetCurrentTheme()->IsDark());
    EXPECT_EQ(GetCurrentTheme()->GetStringId(), 4464); // the low half of 70000
    EXPECT_NE(ThemeColor("Button/Push/Text"), QColor(0x64, 0x95, 0xB4));
    EXPECT_FALSE(m_themes.SetCurrentTheme("Empty"));
    EXPECT_EQ(GetCurrentTheme()->GetName(), "Mine");
}

TEST_F(ThemeTest, ADamagedDocumentLeavesTheThemesAsTheyWere)
{
    m_themes.SetCurrentTheme("Light");
    const QColor before = ThemeColor("Globals/WindowText");
    for (const QByteArray& text : {QByteArray("{\"Light\": {\"Colors\": {\"Globals\": {\"WindowText\": \"#010"),
             QByteArray("[1, 2]"), QByteArray("{\"Light\": 7, \"Dark\": {\"Colors\": []}}"), QByteArray(2000, '[')}) {
        SCOPED_TRACE(text.left(40).constData());
        std::ignore = m_themes.LoadFromFile(Write(text));
        EXPECT_EQ(ThemeColor("Globals/WindowText"), before);
    }
}

TEST_F(ThemeTest, ASavedDocumentBringsAllColoursBack)
{
    auto globals = m_themes.GetTheme("Light")->GetElement("Globals");
    const auto before = globals->GetColorRef("WindowText");
    globals->SetColor("WindowText", orv::MakeColorRef(1, 2, 3));
    const QString path = m_folder.filePath(QStringLiteral("saved.json"));
    ASSERT_TRUE(m_themes.SaveToFile(path));

    globals->SetColor("WindowText", before);
    ASSERT_TRUE(m_themes.LoadFromFile(path));
    EXPECT_EQ(orv::ToQColor(globals->GetColorRef("WindowText")), QColor(1, 2, 3));
    globals->SetColor("WindowText", before);
}

TEST(VisualStyle, AFieldWithoutTheKeyboardLeavesTheWheelToItsPanel)
{
    CMirellVisualStyle style;
    QSpinBox field;
    field.setStyle(&style);
    field.ensurePolished();
    QWheelEvent turn({}, {}, {}, {0, 120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&field, &turn);
    EXPECT_EQ(field.value(), 0);
    EXPECT_FALSE(turn.isAccepted());
}

TEST(VisualStyle, TheListOfANarrowComboBoxShowsItsLongestItem)
{
    CMirellVisualStyle style;
    QComboBox box;
    box.setStyle(&style);
    box.addItems({QStringLiteral("A4"), QStringLiteral("Borderless glossy photo paper, 13 × 18 cm")});
    box.setFixedWidth(70);
    box.show();
    box.showPopup();
    EXPECT_GT(box.view()->viewport()->width(), box.fontMetrics().horizontalAdvance(box.itemText(1)));
}

} // namespace
