#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"

#include <QElapsedTimer>
#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <random>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int MostMs = 2000; // until a file is refused

class DamagedPictures : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        QImage picture(96, 64, QImage::Format_RGB32);
        QPainter painter(&picture);
        QLinearGradient colours(0, 0, 96, 64);
        colours.setColorAt(0, Qt::darkBlue);
        colours.setColorAt(1, Qt::yellow);
        painter.fillRect(picture.rect(), colours);
        painter.end();
        ASSERT_TRUE(picture.save(Path(u"source.png"_s)));
    }

    static QString Path(const QString& name) { return s_folder.filePath(name); }

    // As other programs write it.
    static QByteArray MakeFile(const QString& name)
    {
        const QString path = Path(name);
        if (name.endsWith(u".heic"_s))
            QProcess::execute(u"heif-enc"_s, {Path(u"source.png"_s), u"-o"_s, path});
        else if (name.endsWith(u".jxl"_s))
            QProcess::execute(u"ffmpeg"_s, {u"-loglevel"_s, u"error"_s, u"-y"_s, u"-i"_s, Path(u"source.png"_s), path});
        else
            QProcess::execute(u"convert"_s, {Path(u"source.png"_s), path});
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    // Whatever the file holds, the answer comes in time.
    static bool Decodes(const QString& name, const QByteArray& bytes)
    {
        QElapsedTimer timer;
        timer.start();
        Image image(std::make_shared<MemoryImageSource>(name, bytes));
        const bool done = image.Decode({});
        EXPECT_LT(timer.elapsed(), MostMs);
        EXPECT_EQ(done, image.GetLastError() == PlugInOk);
        EXPECT_NE(image.GetLastError(), PlugInDecoderCrashed);
        EXPECT_FALSE(image.GetErrorText().isEmpty());
        return done;
    }

    static inline QTemporaryDir s_folder;
};

TEST_F(DamagedPictures, NeverHoldAnybodyUp)
{
    for (const char* format :
        {"jpg", "png", "tif", "bmp", "gif", "webp", "heic", "jxl", "jp2", "psd", "ico", "ppm", "tga"}) {
        const QString name = u"picture."_s + QString::fromLatin1(format);
        const QByteArray whole = MakeFile(name);
        ASSERT_GT(whole.size(), 100) << format;
        EXPECT_TRUE(Decodes(name, whole)) << format;
        for (int tenth = 0; tenth < 10; ++tenth) {
            SCOPED_TRACE(testing::Message() << format << " cut at " << tenth << "0 %");
            Decodes(name, whole.first(whole.size() * tenth / 10));
        }
        std::minstd_rand random(7);
        for (int i = 0; i < 20; ++i) {
            // Half of the changes hit the start, where sizes and offsets stand.
            const auto at = qsizetype(random()) % (i % 2 ? std::min<qsizetype>(whole.size(), 200) : whole.size());
            QByteArray changed = whole;
            changed[at] = char(random() >> 8);
            SCOPED_TRACE(testing::Message() << format << " changed at " << at);
            Decodes(name, changed);
        }
        EXPECT_TRUE(Decodes(name, whole)) << format << ": the next picture suffers from the one before";
    }
}

// Files that bring a library down. tests/fuzz/run found them.
TEST_F(DamagedPictures, CostNoOtherPictureWhenALibraryFalls)
{
    const QByteArray good = MakeFile(u"good.png"_s);
    for (const QFileInfo& file : QDir(u"Slow/BrokenFiles"_s).entryInfoList(QDir::Files)) {
        SCOPED_TRACE(file.fileName().toStdString());
        QElapsedTimer timer;
        timer.start();
        EXPECT_FALSE(Image(file.filePath()).Decode({}));
        EXPECT_LT(timer.elapsed(), MostMs);
        EXPECT_TRUE(Decodes(u"good.png"_s, good));
    }
}

// Its metadata are 6 kB that unpack to 3 GB.
TEST_F(DamagedPictures, ShowWithoutBlocksThatWouldFillTheMemory)
{
    QElapsedTimer timer;
    timer.start();
    EXPECT_TRUE(Image(u"Slow/huge-blocks.jxl"_s).Decode({}));
    EXPECT_LT(timer.elapsed(), 10 * MostMs);
}

TEST_F(DamagedPictures, CantAskForMoreThanTheMachineHas)
{
    struct {
        const char* name;
        int widthAt, heightAt;
        QByteArray size;
    } const cases[] = {
        {"bomb.bmp", 18, 22, QByteArray::fromHex("ffffff0f")},
        {"bomb.gif", 6, 8, QByteArray::fromHex("ffff")},
        {"bomb.psd", 18, 14, QByteArray::fromHex("000493e0")},
    };
    for (const auto& [name, widthAt, heightAt, size] : cases) {
        SCOPED_TRACE(name);
        QByteArray bytes = MakeFile(QString::fromLatin1(name));
        bytes.replace(widthAt, size.size(), size);
        bytes.replace(heightAt, size.size(), size);
        EXPECT_FALSE(Decodes(QString::fromLatin1(name), bytes));
    }
    EXPECT_FALSE(Decodes(u"bomb.svg"_s, "<svg xmlns='http://www.w3.org/2000/svg' width='1e9' height='1e9'/>"));
}

} // namespace
