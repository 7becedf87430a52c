#include "Products/Mirell/Originals/Originals.h"

#include "Common/Catalog/Model/COriginalsController.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QPushButton>

#include <gmock/gmock.h>

#include <cstring>

using namespace Qt::StringLiterals;

namespace {

TEST(Originals, OneThatCantBeRestoredSaysWhy)
{
    const TestPictures pictures;
    TestWindow window;
    const DirEntryRefCountPtr picture = window.m_dataManager.GetEntryForPath(pictures.Path(u"red.jpg"_s));
    ASSERT_TRUE(QDir().mkpath(COriginalsController::GetOriginalPath(picture->GetPath()))); // can't be copied as a file

    QString said;
    QTimer person;
    person.callOnTimeout([&] {
        auto* const question = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!question || question->findChildren<QPushButton*>().isEmpty())
            return;
        for (const QLabel* text : question->findChildren<QLabel*>())
            said += text->text();
        question->findChildren<QPushButton*>().last()->click();
    });
    person.start(10);
    EXPECT_TRUE(RestoreOriginals(window, CDirRefTable({picture})).IsEmpty());
    EXPECT_THAT(said.toStdString(), testing::HasSubstr(std::strerror(EISDIR)));
}

} // namespace
