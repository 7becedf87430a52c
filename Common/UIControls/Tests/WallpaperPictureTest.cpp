#include "Common/UIControls/Wallpaper/WallpaperPicture.h"

#include <QPainter>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// "r" red, "b" blue, "." nothing: what is seen in the middle of each twentieth of the screen's two middle lines.
std::string Look(const QImage& picture, Qt::Orientation line)
{
    std::string seen;
    for (int i = 0; i < 20; ++i) {
        const int across = picture.width() * (2 * i + 1) / 40, down = picture.height() * (2 * i + 1) / 40;
        const QColor colour = line == Qt::Horizontal ? picture.pixelColor(across, picture.height() / 2)
                                                     : picture.pixelColor(picture.width() / 4, down);
        seen += colour.red() > 128 ? 'r' : colour.blue() > 128 ? 'b' : '.';
    }
    return seen;
}

TEST(WallpaperPicture, CoversTheScreenInEveryStyle)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.png"_s);
    QImage picture(80, 40, QImage::Format_RGB32); // left red, right blue
    picture.fill(Qt::red);
    QPainter(&picture).fillRect(40, 0, 40, 40, Qt::blue);
    ASSERT_TRUE(picture.save(path));

    const QSize screen(400, 400);
    const struct {
        WallpaperOrder order;
        const char *across, *down;
    } cases[] = {
        {{.style = WallpaperStyle::Centred}, "........rrbb........", "...................."},
        {{.style = WallpaperStyle::Fitted}, "rrrrrrrrrrbbbbbbbbbb", ".....rrrrrrrrrr....."},
        {{.style = WallpaperStyle::Stretched}, "rrrrrrrrrrbbbbbbbbbb", "rrrrrrrrrrrrrrrrrrrr"},
        {{.style = WallpaperStyle::Tiled}, "rrbbrrbbrrbbrrbbrrbb", "rrrrrrrrrrrrrrrrrrrr"},
        {{.style = WallpaperStyle::Fitted, .part = {0.5, 0, 0.5, 1}}, "bbbbbbbbbbbbbbbbbbbb", "bbbbbbbbbbbbbbbbbbbb"},
        {{.style = WallpaperStyle::Stretched, .turnDegrees = 90}, "bbbbbbbbbbbbbbbbbbbb", "rrrrrrrrrrbbbbbbbbbb"},
    };
    for (auto [order, across, down] : cases) {
        SCOPED_TRACE(across);
        order.path = path;
        const auto made = MakeWallpaperPicture(order, screen);
        ASSERT_TRUE(made);
        EXPECT_EQ(made->size(), screen);
        EXPECT_EQ(Look(*made, Qt::Horizontal), across);
        EXPECT_EQ(Look(*made, Qt::Vertical), down);
    }
    EXPECT_FALSE(MakeWallpaperPicture({.path = folder.filePath(u"gone.png"_s)}, screen));
}

} // namespace
