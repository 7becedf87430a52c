#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SlideShow/StartSlideShow.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QPainter>

namespace {

TEST(SlideTransitions, BeginWithTheOldPictureAndEndWithTheNewOne)
{
    QImage red(320, 180, QImage::Format_RGB32), blue(red.size(), red.format()), screen(red.size(), red.format());
    red.fill(Qt::red);
    blue.fill(Qt::blue);
    for (const auto& [text, transition] : SlideTransitionNames)
        for (const auto& [progress, expected] : {std::pair(0.0, red), std::pair(1.0, blue)}) {
            screen.fill(Qt::green);
            QPainter painter(&screen);
            DrawSlideTransition(painter, transition, red, blue, progress);
            painter.end();
            for (const QPoint point : {QPoint(2, 2), QPoint(160, 90), QPoint(317, 177)})
                EXPECT_EQ(screen.pixelColor(point), expected.pixelColor(point))
                    << qPrintable(orv::Str(text)) << " at " << progress << ", " << point.x();
        }
}

class SlideShow : public testing::Test {
protected:
    QString Shown() const { return QFileInfo(m_show.GetCurrentPath()).baseName(); }
    bool WaitFor(const QString& name)
    {
        return QTest::qWaitFor([&] { return Shown() == name; });
    }

    TestPictures m_pictures;
    CD3DSlideShow m_show{{}};
};

TEST_F(SlideShow, GoesRoundAndLeavesOutWhatCannotBeRead)
{
    QFile damaged(m_pictures.Path(QStringLiteral("damaged.jpg")));
    ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write("not a picture") > 0);
    damaged.close();
    m_show.resize(320, 180);
    m_show.show();
    CD3DSlideShow::Items items;
    for (const char* name : {"red", "damaged", "green", "blue"})
        items.push_back({m_pictures.Path(name + QStringLiteral(".jpg"))});
    m_show.Start(items);

    ASSERT_TRUE(WaitFor(QStringLiteral("red")));
    m_show.Next();
    EXPECT_TRUE(WaitFor(QStringLiteral("green")));
    EXPECT_EQ(m_show.GetItemCount(), 3);
    m_show.Next();
    EXPECT_TRUE(WaitFor(QStringLiteral("blue")));
    m_show.Next();
    EXPECT_TRUE(WaitFor(QStringLiteral("red")));
    m_show.Previous();
    EXPECT_TRUE(WaitFor(QStringLiteral("blue")));
}

TEST_F(SlideShow, EndsAfterTheLastPictureUnlessItRepeats)
{
    m_show.resize(320, 180);
    m_show.show();
    bool ended = false;
    QObject::connect(&m_show, &CD3DSlideShow::Ended, [&] { ended = true; });
    m_show.SetRepeat(false);
    m_show.Start({{m_pictures.Path(QStringLiteral("red.jpg"))}, {m_pictures.Path(QStringLiteral("blue.jpg"))}});
    ASSERT_TRUE(WaitFor(QStringLiteral("red")));
    m_show.Next();
    ASSERT_TRUE(WaitFor(QStringLiteral("blue")));
    m_show.Next();
    EXPECT_TRUE(QTest::qWaitFor([&] { return ended; }));
}

TEST_F(SlideShow, TellsInItsTextsWhatIsShown)
{
    TestWindow window;
    const auto entry = window.m_dataManager.GetEntryForPath(m_pictures.Path(QStringLiteral("red.jpg")));
    const QString name = GetFieldPlaceholder(MDSF_FILE_NAME), size = GetFieldPlaceholder(MDSF_IMAGE_DIMENSIONS);
    ASSERT_NE(name, size);
    EXPECT_EQ(ExpandFieldPlaceholders(name + QStringLiteral(" <3 <a:b> ") + name, *entry),
        QStringLiteral("red.jpg <3 <a:b> red.jpg"));
    EXPECT_TRUE(ExpandFieldPlaceholders(size, *entry).contains(QStringLiteral("300")));
}

TEST_F(SlideShow, TakesTheFilesOfTheChoice)
{
    ASSERT_TRUE(
        QFile::copy(m_pictures.Path(QStringLiteral("red.jpg")), m_pictures.Path(QStringLiteral("Holidays/beach.jpg"))));
    TestWindow window;
    const auto entry = [&](const char* name) {
        return window.m_dataManager.GetEntryForPath(m_pictures.Path(QString::fromLatin1(name)));
    };
    SlideSelection selection;
    selection.chosen = CDirRefTable({entry("Holidays"), entry("red.jpg")});
    selection.listing = CDirRefTable({entry("Holidays"), entry("blue.jpg"), entry("green.jpg"), entry("red.jpg")});
    EXPECT_EQ(Classify(selection), SlideSelectionKind::FilesAndFolders);

    const std::pair<int, QStringList> cases[] = {
        {0, {"blue", "green", "red"}},
        {1, {"beach", "blue", "green", "red"}},
        {2, {"red"}},
        {3, {"beach"}},
        {5, {"beach", "red"}},
    };
    for (const auto& [choice, expected] : cases) {
        QStringList names;
        for (const CD3DSlideShowItem& item : CollectSlides(choice, selection))
            names.append(QFileInfo(item.path).baseName());
        EXPECT_EQ(names, expected) << choice;
    }
}

} // namespace
