// TestPictures: a folder with pictures in plain colours: "red.jpg", "green.jpg", "blue.jpg", and the folder "Holidays".
#pragma once

#include <QDir>
#include <QImage>
#include <QTemporaryDir>

#include <gmock/gmock.h>

class TestPictures {
public:
    TestPictures()
    {
        for (const char* name : {"red", "green", "blue"}) {
            QImage image(300, 200, QImage::Format_RGB32);
            image.fill(QColor(name));
            EXPECT_TRUE(image.save(Path(name + QStringLiteral(".jpg"))));
        }
        EXPECT_TRUE(QDir(m_folder.path()).mkdir("Holidays"));
    }
    [[nodiscard]] QString Path(const QString& name = {}) const
    {
        return name.isEmpty() ? m_folder.path() : m_folder.filePath(name);
    }

private:
    QTemporaryDir m_folder;
};
