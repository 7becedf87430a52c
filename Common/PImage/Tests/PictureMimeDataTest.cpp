#include "Common/PImage/CPictureMimeData.h"

#include <QImage>

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

TEST(PictureMimeData, GivesOthersAFileOrSaysThatItCant)
{
    QImage picture(300, 200, QImage::Format_RGB32);
    picture.fill(Qt::red);
    CPictureMimeData data;
    data.setImageData(picture);
    for (const QString& format : {u"image/png"_s, u"application/x-qt-image"_s})
        EXPECT_EQ(QImage::fromData(data.data(format)), picture);

    int failures = 0;
    CPictureMimeData::s_onFailure = [&] { ++failures; };
    data.setImageData(QImage()); // as without memory
    EXPECT_FALSE(data.data(u"image/png"_s).isEmpty());
    EXPECT_EQ(failures, 1);
    CPictureMimeData::s_onFailure = {};
}

} // namespace
