#include "Common/PlugIns/PlugInManager.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/UIControls/SaveAs/CSaveAsDialog.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

TEST(SaveAsDialog, KeepsNameAndFormatInStepAndRemembersOptionsWhenAsked)
{
    const QTemporaryDir folder;
    const struct {
        const char* typed; // over the proposed name
        QString chosen;    // afterwards, in the list of formats
        QString saved;
    } cases[] = {
        {"Day 1.5", {}, u"Day 1.5.jpg"_s},
        {"zoo.png", {}, u"zoo.png"_s},
        {"zoo.jpeg", {}, u"zoo.jpeg"_s},
        {"zoo", u"TIFF"_s, u"zoo.tif"_s},
        {"zoo.webp", {}, u"zoo.jpg"_s},
    };
    int quality = 90;
    for (const auto& [typed, chosen, saved] : cases) {
        SCOPED_TRACE(typed);
        SaveAsParams params;
        params.targetPath = folder.filePath(u"a.jpg"_s);
        params.targetFormat = FormatId("JPG");
        CSaveAsDialog dialog(params, {});
        dialog.show();
        EXPECT_EQ(dialog.findChild<CMirellIntegerEdit*>()->value(), quality);
        auto* name = qobject_cast<QLineEdit*>(dialog.focusWidget());
        ASSERT_TRUE(name);
        QTest::keyClicks(name, QString::fromLatin1(typed));
        if (auto* formats = dialog.findChild<QComboBox*>(); !chosen.isEmpty())
            formats->setCurrentIndex(formats->findText(chosen, Qt::MatchStartsWith));
        if (saved.contains(u".jp"))
            dialog.findChild<CMirellIntegerEdit*>()->setValue(quality - 10);
        if (saved == u"Day 1.5.jpg") {
            const auto boxes = dialog.findChildren<QCheckBox*>();
            const auto remember
                = std::ranges::find(boxes, Str(222452, "Use these settings for other"), &QCheckBox::text);
            ASSERT_NE(remember, boxes.end());
            (*remember)->click();
            quality -= 10;
        }
        bool isTold = false; // that such files can only be read
        QTimer::singleShot(0, &dialog, [&] {
            QWidget* const question = QApplication::activeModalWidget();
            for (const QLabel* label : question ? question->findChildren<QLabel*>() : QList<QLabel*>())
                isTold |= label->text().contains(u".webp");
            if (isTold)
                QTest::keyClick(question, Qt::Key_Return);
        });
        QTest::keyClick(name, Qt::Key_Return);

        EXPECT_EQ(isTold, saved == u"zoo.jpg");
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
        EXPECT_EQ(params.targetPath, folder.filePath(saved));
        EXPECT_EQ(params.targetFormat, PlugInManager::GetInstance().GetFormatIdForPath(saved));
    }
}

} // namespace
