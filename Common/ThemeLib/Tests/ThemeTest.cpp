#include "Common/ThemeLib/Theme.h"

#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/FitPixmap.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/ThemeEditor/CMirellThemeEditor.h"
#include "Common/Utils/QtValues.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QComboBox>
#include <QCoreApplication>
#include <QFile>
#include <QHeaderView>
#include <QMenuBar>
#include <QPainter>
#include <QRadioButton>
#include <QScopeGuard>
#include <QScreen>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QTest>
#include <QTreeWidget>
#include <QWheelEvent>

#include <gmock/gmock.h>

#include <cmath>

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
    ASSERT_TRUE(m_themes.LoadFromFile(Write(R"({"Dark": {"Template": "Light", "Colors": {"Look": {}, "Button": {"Push":
        {"Text": "#6495b4", "Unknown": "#FFFFFF", "Background": 5}}}},
        "Mine": {"Template": "Light", "StringID": 70000, "Colors": {"Look": {"Accent": "#FFCC00"}}}, "Empty": {}})")));
    m_themes.SetCurrentTheme("Dark");

    EXPECT_EQ(ThemeColor("Button/Push/Text"), QColor(0x64, 0x95, 0xB4));
    EXPECT_EQ(ThemeColor("Button/Push/Border"), Look::Line());
    EXPECT_TRUE(GetCurrentTheme()->IsDark());

    ASSERT_TRUE(m_themes.SetCurrentTheme("Mine"));
    EXPECT_FALSE(GetCurrentTheme()->IsDark());
    EXPECT_EQ(GetCurrentTheme()->GetStringId(), 4464); // the low half of 70000
    EXPECT_EQ(ThemeColor("Button/Push/Text"), Look::Text());
    // What follows a token goes with it, and a text on it stays readable.
    EXPECT_EQ(ThemeColor("ProgressCtrl/Marquee"), QColor(0xFFCC00));
    EXPECT_LT(Look::OnAccent().lightness(), 40);
    EXPECT_FALSE(m_themes.SetCurrentTheme("Empty"));
    EXPECT_EQ(GetCurrentTheme()->GetName(), "Mine");
}

TEST_F(ThemeTest, ADocumentFromBeforeTheTokensColoursEverything)
{
    ASSERT_TRUE(m_themes.LoadFromFile(
        Write(R"({"Old": {"Colors": {"Globals": {"WindowText": "#ABCDEF"}, "Frame": {"Accent": "#C08040"}}}})")));
    ASSERT_TRUE(m_themes.SetCurrentTheme("Old"));
    EXPECT_EQ(Look::Text(), QColor(0xABCDEF));
    EXPECT_EQ(ThemeColor("Edit/BorderFocus"), QColor(0xC08040));
}

TEST_F(ThemeTest, ADamagedDocumentLeavesTheThemesAsTheyWere)
{
    m_themes.SetCurrentTheme("Light");
    const QColor before = Look::Text();
    for (const QByteArray& text : {QByteArray("{\"Light\": {\"Colors\": {\"Globals\": {\"WindowText\": \"#010"),
             QByteArray("[1, 2]"), QByteArray("{\"Light\": 7, \"Dark\": {\"Colors\": []}}"), QByteArray(2000, '[')}) {
        SCOPED_TRACE(text.left(40).constData());
        std::ignore = m_themes.LoadFromFile(Write(text));
        EXPECT_EQ(Look::Text(), before);
    }
}

TEST_F(ThemeTest, OnlyWhatWasChosenIsSavedAndComesBack)
{
    const auto theme = m_themes.GetTheme("Light");
    const auto tokens = theme->GetElement("Look"), edit = theme->GetElement("Edit");
    m_themes.SetCurrentTheme("Light");
    tokens->SetColor("Text", orv::MakeColorRef(1, 2, 3));
    theme->Refresh();
    const QString path = m_folder.filePath(QStringLiteral("saved.json"));
    ASSERT_TRUE(m_themes.SaveToFile(path));

    tokens->ResetColor("Text");
    theme->Refresh();
    EXPECT_NE(Look::Text(), QColor(1, 2, 3));
    ASSERT_TRUE(m_themes.LoadFromFile(path, CMirellTheme::GivenBy::Person));
    EXPECT_EQ(edit->GetColor("Text"), QColor(1, 2, 3));
    EXPECT_FALSE(edit->IsColorSet("Text"));
    tokens->ResetColor("Text");
    theme->Refresh();
}

double GetContrast(const char* one, const char* other)
{
    const auto getLight = [](const QColor& colour) { // as eyes see it, from 0 to 1
        const auto part = [](float value) {
            return value <= 0.04045F ? value / 12.92F : std::pow((value + 0.055F) / 1.055F, 2.4F);
        };
        return 0.2126F * part(colour.redF()) + 0.7152F * part(colour.greenF()) + 0.0722F * part(colour.blueF());
    };
    const auto [dark, light] = std::minmax({getLight(ThemeColor(one)), getLight(ThemeColor(other))});
    return (light + 0.05F) / (dark + 0.05F);
}

TEST_F(ThemeTest, SmallTextsAndTheEdgeOfASubMenuAreSeenInEveryTheme)
{
    for (const char* const theme : {"Light", "Medium", "Dark"}) {
        ASSERT_TRUE(m_themes.SetCurrentTheme(theme));
        for (const char* const text : {"Look/Dim", "Edit/Prompt"})
            for (const char* const surface : {"Look/Field", "Look/Pane"})
                EXPECT_GE(GetContrast(text, surface), 4.5) << theme << ": " << text << " on " << surface;
        EXPECT_GE(GetContrast("ToolBar/Menu/Border", "ToolBar/Menu/Background"), 1.4) << theme;
    }
}

TEST(ThemeEditor, ShiftsWhatIsSimilar)
{
    constexpr CMirellThemeEditor::Tolerance all{.2, .2, .2};
    const auto hsl = [](double h, double s, double l) { return QColor::fromHslF(float(h), float(s), float(l)); };
    const auto shift = [&](const QColor& color, const QColor& base, const QColor& target) {
        return CMirellThemeEditor::Shift(color, base, target, all);
    };
    EXPECT_EQ(shift(hsl(.5, .5, .5), hsl(.5, .5, .5), Qt::red)->rgb(), QColor(Qt::red).rgb());
    EXPECT_FALSE(shift(hsl(.75, .5, .5), hsl(.5, .5, .5), Qt::red)); // another hue
    const auto wrapped = shift(hsl(.95, .5, .5), hsl(.8, .5, .5), hsl(.95, .5, .5));
    ASSERT_TRUE(wrapped);
    EXPECT_NEAR(wrapped->hslHueF(), .1, .01);
    EXPECT_EQ(shift(hsl(.5, .5, .9), hsl(.5, .5, .8), hsl(.5, .5, 1))->lightness(), 255);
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

TEST(VisualStyle, ANarrowComboBoxShowsHowALongPathEnds)
{
    CMirellVisualStyle style;
    QComboBox box;
    box.setStyle(&style);
    box.setFixedWidth(160);
    const auto look = [&](const QString& path) {
        box.clear();
        box.addItem(path);
        return box.grab().toImage();
    };
    EXPECT_NE(look(QStringLiteral("/home/anna/Pictures/Exhibitions/2026/Colour")),
        look(QStringLiteral("/home/anna/Pictures/Exhibitions/2026/Black")));
}

TEST(VisualStyle, AnIconBesideWhatIsTypedHasNoGroundOfItsOwn)
{
    CMirellVisualStyle style;
    QComboBox box;
    box.setStyle(&style);
    box.setEditable(true);
    box.resize(160, 28);
    QPixmap clear(16, 16);
    clear.fill(Qt::transparent);
    box.addItem(clear, QStringLiteral("/home/anna"));
    const QImage seen = box.grab().toImage();
    EXPECT_EQ(seen.pixelColor(16, 14), seen.pixelColor(4, 14));
}

TEST(VisualStyle, ATreeHasOneRingAroundTheWholeRow)
{
    CMirellVisualStyle style;
    QTreeWidget tree;
    tree.setStyle(&style);
    tree.setColumnCount(2);
    tree.setSelectionMode(QAbstractItemView::ExtendedSelection);
    auto* const folder = new QTreeWidgetItem(&tree, {QStringLiteral("Pictures")});
    auto* const chosen = new QTreeWidgetItem(folder, {QStringLiteral("Summer")});
    auto* const current = new QTreeWidgetItem(folder, {QStringLiteral("Winter")});
    tree.expandAll();
    tree.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&tree));
    tree.setCurrentItem(chosen);
    tree.setCurrentItem(current, 0, QItemSelectionModel::NoUpdate); // as Ctrl and an arrow key do

    const QImage seen = tree.viewport()->grab().toImage();
    const auto ringLength = [&](QTreeWidgetItem* item) {
        int length = 0;
        for (int x = 0; x < seen.width(); ++x)
            length += seen.pixelColor(x, tree.visualItemRect(item).top()) == Look::Accent();
        return length;
    };
    EXPECT_EQ(ringLength(chosen), 0);
    EXPECT_GT(ringLength(current), tree.header()->length() - 12); // but for its round corners
}

TEST(VisualStyle, TheLineAroundAMenuIsItsEdgeOnFineScreens)
{
    QImage seen(40, 20, QImage::Format_RGB32);
    seen.setDevicePixelRatio(2);
    QStyleOption option;
    option.rect = {0, 0, 20, 10};
    QPainter painter(&seen);
    CMirellVisualStyle().drawPrimitive(QStyle::PE_PanelMenu, &option, &painter, nullptr);
    painter.end();
    const QColor line = ThemeColor("ToolBar/Menu/Border"), ground = ThemeColor("ToolBar/Menu/Background");
    for (const int fromEdge : {0, 1, 2}) {
        const QColor wanted = fromEdge < 2 ? line : ground;
        EXPECT_EQ(seen.pixelColor(fromEdge, 10), wanted) << fromEdge;
        EXPECT_EQ(seen.pixelColor(39 - fromEdge, 10), wanted) << fromEdge;
        EXPECT_EQ(seen.pixelColor(20, fromEdge), wanted) << fromEdge;
        EXPECT_EQ(seen.pixelColor(20, 19 - fromEdge), wanted) << fromEdge;
    }
}

TEST(VisualStyle, TheLineAroundAListIsWholeAtItsCorners)
{
    CMirellVisualStyle style;
    QTreeWidget list;
    list.setProperty(StyleMark::Framed, true);
    list.setStyle(&style);
    EXPECT_NE(list.grab().toImage().pixelColor(1, 1), list.palette().color(QPalette::Base));

    QComboBox box;
    box.setStyle(&style);
    QWidget* const opened = box.view()->window();
    opened->setStyle(&style);
    opened->resize(80, 60);
    EXPECT_EQ(opened->grab().toImage().pixelColor(0, 1), Look::FieldLine());
}

TEST(VisualStyle, AnEmptyBoxShowsWhetherItCanBeTicked)
{
    CMirellVisualStyle style;
    const auto showsIt = [&](QAbstractButton&& box) {
        box.setStyle(&style);
        const QImage usual = box.grab().toImage();
        box.setEnabled(false);
        return box.grab().toImage() != usual;
    };
    EXPECT_TRUE(showsIt(QCheckBox()));
    EXPECT_TRUE(showsIt(QRadioButton()));
}

TEST(VisualStyle, ASelectedPictureKeepsItsColours)
{
    QPixmap picture(8, 8);
    picture.fill(Qt::white);
    const QStyleOption option;
    const QPixmap seen = CMirellVisualStyle().generatedIconPixmap(QIcon::Selected, picture, &option);
    EXPECT_EQ(seen.toImage().pixelColor(4, 4), QColor(Qt::white));
}

TEST(VisualStyle, ASlowClickLeavesTheListOfAComboBoxOpen)
{
    const int usual = QApplication::doubleClickInterval();
    const auto restore = qScopeGuard([=] { QApplication::setDoubleClickInterval(usual); });
    QApplication::setDoubleClickInterval(1);
    CMirellVisualStyle style;
    QComboBox box;
    box.setStyle(&style);
    box.addItems({QStringLiteral("A4"), QStringLiteral("A3")});
    box.show();
    QTest::mousePress(&box, Qt::LeftButton);
    QWidget* const list = box.view()->window();
    list->setStyle(&style);
    const bool hasClosed = QTest::qWaitFor(
        [list] {
            const QPointF above(5, -5); // where the box is
            QMouseEvent release(QEvent::MouseButtonRelease, above, list->mapToGlobal(above), Qt::LeftButton, {}, {});
            QCoreApplication::sendEvent(list, &release);
            return !list->isVisible();
        },
        200);
    EXPECT_FALSE(hasClosed);
}

TEST(VisualStyle, AMenuLongerThanTheScreenLeavesTheMenuBarFree)
{
    CMirellVisualStyle style;
    QMenuBar bar;
    auto* const menu = new QMenu(QStringLiteral("File"), &bar);
    bar.addMenu(menu);
    for (QWidget* const widget : {static_cast<QWidget*>(&bar), static_cast<QWidget*>(menu)})
        widget->setStyle(&style);
    for (int item = 0; item < 40; ++item)
        menu->addAction(QStringLiteral("Open…"));
    bar.move(0, 0);
    bar.show();
    bar.setActiveAction(menu->menuAction());
    EXPECT_GE(menu->y(), bar.actionGeometry(menu->menuAction()).bottom());
    EXPECT_LE(menu->geometry().bottom(), bar.screen()->geometry().bottom());
}

// On a screen at 200 %.
class CFineWidget : public QWidget {
    int metric(PaintDeviceMetric what) const override
    {
        return what == PdmDevicePixelRatioScaled ? int(2 * devicePixelRatioFScale()) : QWidget::metric(what);
    }
};

TEST(FitPixmap, HasAllPixelsOfTheScreen)
{
    const QPixmap pixmap = FitPixmap(QImage(900, 600, QImage::Format_RGB32), {90, 90}, CFineWidget());
    EXPECT_EQ(pixmap.size(), QSize(180, 120));
    EXPECT_EQ(pixmap.deviceIndependentSize(), QSizeF(90, 60));
    EXPECT_TRUE(FitPixmap({}, {90, 90}, CFineWidget()).isNull());
}

} // namespace
