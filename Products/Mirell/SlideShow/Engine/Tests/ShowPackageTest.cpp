#include "Common/Utils/FontRecord.h"
#include "Products/Mirell/SlideShow/Engine/CSlideShowPackage.h"
#include "Products/Mirell/SlideShow/Engine/ShowRecords.h"

using namespace Qt::StringLiterals;

namespace {

class ShowPackage : public testing::Test {
protected:
    ShowPackage() { Write("a program"); }

    void Write(const QByteArray& bytes) const
    {
        QFile file(m_path);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size());
    }
    QByteArray Bytes() const
    {
        QFile file(m_path);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    QByteArrayList Blocks() const // "name=content"
    {
        CSlideShowPackage package;
        QByteArrayList blocks;
        if (!package.Open(m_path, CSlideShowPackage::Mode::Read))
            return {"damaged"};
        for (const auto& entry : package.GetEntries())
            blocks.append(entry.name + '=' + package.Read(entry).value_or("cut"));
        return blocks;
    }

    QTemporaryDir m_folder;
    const QString m_path = m_folder.filePath(u"show.run"_s);
};

TEST_F(ShowPackage, KeepsTheProgramAndItsBlocksInOrderAlsoWhenOneComesBetween)
{
    const QString picture = m_folder.filePath(u"picture"_s);
    const QByteArray large(5 << 20, 'x');
    QFile file(picture);
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(large) == large.size());
    file.close();
    CSlideShowPackage package;
    ASSERT_TRUE(package.Open(m_path, CSlideShowPackage::Mode::Write));
    ASSERT_TRUE(package.AddFile(-1, "picture", picture) && package.AddData(-1, "last", "z"));
    ASSERT_TRUE(package.AddData(1, "music", "la la") && package.AddData(0, "", "settings") && package.Finish());
    EXPECT_EQ(Blocks(), QByteArrayList({"=settings", "picture=" + large, "music=la la", "last=z"}));
    EXPECT_TRUE(Bytes().startsWith("a programsettings"));

    ASSERT_TRUE(package.Open(m_path, CSlideShowPackage::Mode::Write)); // more is added later
    ASSERT_TRUE(package.AddData(-1, "more", "!") && package.Finish());
    EXPECT_EQ(Blocks().size(), 5);
    EXPECT_EQ(Blocks().last(), "more=!");
}

TEST_F(ShowPackage, TakesNothingMoreAfterAFailure)
{
    CSlideShowPackage package;
    ASSERT_TRUE(package.Open(m_path, CSlideShowPackage::Mode::Write));
    EXPECT_FALSE(package.AddFile(-1, "gone", m_folder.filePath(u"gone"_s)));
    EXPECT_FALSE(package.AddData(-1, "next", "1"));
    EXPECT_FALSE(package.Finish());
    EXPECT_EQ(Bytes(), "a program");
}

TEST_F(ShowPackage, NoticesEveryDamageOfItsDirectory)
{
    CSlideShowPackage package;
    ASSERT_TRUE(package.Open(m_path, CSlideShowPackage::Mode::Write));
    ASSERT_TRUE(package.AddData(-1, "one", "1111") && package.Finish());
    const QByteArray whole = Bytes();
    for (qsizetype at = 13; at < whole.size() - 8; ++at) { // in front of it are contents
        QByteArray damaged = whole;
        damaged[at] = char(0xFF);
        Write(damaged);
        const QByteArrayList blocks = Blocks();
        EXPECT_TRUE(blocks == QByteArrayList{"damaged"} || blocks.size() == 1) << at;
    }
    Write(whole.chopped(1)); // a program without a show
    EXPECT_TRUE(Blocks().isEmpty());
}

TEST(ShowRecords, ComeBackAsTheyWere)
{
    ShowProperties show;
    show.settings.look.background = Qt::red;
    show.settings.look.enlargesPictures = show.settings.isManual = true;
    show.settings.repeat = false;
    show.settings.order = SlideOrder::Backward;
    show.settings.look.header = {.isOn = true, .align = SlideTextAlign::Right, .font = QFont(u"Inter"_s, 30)};
    show.settings.look.topText.boxColour = Qt::blue;
    show.music = ShowMusic::Repeated;
    const QByteArray bytes = show.ToBytes();
    EXPECT_EQ(bytes.size(), 364);
    EXPECT_EQ(bytes.sliced(20, 4), QByteArray("\xFF\0\0\0", 4)); // the lowest byte is red
    const auto read = ShowProperties::FromBytes(bytes);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->ToBytes(), bytes);
    EXPECT_EQ(read->settings.look.header.font.pointSize(), 30);
    EXPECT_FALSE(ShowProperties::FromBytes(bytes.chopped(1)));

    const SlideRecord slide{
        SlideRecord::AnyTransition, u"Random"_s, 4000, 750, {}, u"Ярослав 🙂"_s, u"A caption"_s};
    const auto same = SlideRecord::FromBytes(slide.ToBytes());
    ASSERT_TRUE(same);
    EXPECT_EQ(same->footer, slide.footer);
    EXPECT_EQ(same->slideMs, 4000);
    EXPECT_EQ(same->caption, slide.caption);
    EXPECT_FALSE(SlideRecord::FromBytes("song.wma"));
    EXPECT_EQ(GetTransitionsOf(SlideRecord::AnyTransition).size(), std::size(SlideTransitionNames));
    EXPECT_TRUE(GetTransitionsOf(SlideRecord::NoTransition).empty());
    EXPECT_EQ(GetTransitionsOf(1), std::vector{SlideTransition::Fade});
}

} // namespace
