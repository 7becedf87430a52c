#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <gmock/gmock.h>

namespace {

class FileList : public testing::Test {
protected:
    void SetUp() override
    {
        m_window.show();
        ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    }

    TestPictures m_pictures;
    TestWindow m_window;
};

TEST_F(FileList, ShowsFoldersFirstAndRealThumbnails)
{
    EXPECT_EQ(m_window.Rows(), QStringList({"Holidays", "blue.jpg", "green.jpg", "red.jpg"}));

    ASSERT_TRUE(QTest::qWaitFor([this] { return !m_window.m_fileList.IsLoading(); }));
    const QImage picture = m_window.List().viewport()->grab().toImage();
    const QColor middle = picture.pixelColor(m_window.List().GetRowRect(3).center() - QPoint(0, 10));
    EXPECT_GT(middle.red(), 240);
    EXPECT_LT(middle.green(), 20);
}

} // namespace
