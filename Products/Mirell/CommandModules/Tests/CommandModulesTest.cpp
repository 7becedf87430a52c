#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Products/Mirell/CommandModules/CCmdExtList.h"
#include "Products/Mirell/CommandModules/CModuleServices.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QDialog>
#include <QTimer>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

class CommandModules : public testing::Test {
protected:
    void SetUp() override
    {
        for (const auto& name : {u"CX_Other.apl"_s, u"CX_Email.apl"_s})
            ASSERT_TRUE(orv::CopyFile(orv::GetProgramFolder() + u"/TestPlugIns/CX_Test.apl"_s, m_modules.filePath(name),
                orv::IfThere::Replace));
        m_list.Build(m_modules.path());
    }

    QTemporaryDir m_modules;
    CCmdExtList m_list;
};

TEST_F(CommandModules, EachCommandHasItsNumberAndMenu)
{
    ASSERT_EQ(m_list.GetAll().size(), 4U);
    EXPECT_EQ(m_list.FindCmdExt(2071)->module->fileName, u"CX_Email.apl"_s) << "as ever";
    const CCmdExtInfo* const other = m_list.FindCmdExt(CCmdExtList::FirstId + 2);
    ASSERT_TRUE(other) << "numbers go on behind the known modules";
    EXPECT_EQ(other->menu, CommandMenu::Send);
    EXPECT_FALSE(other->IsOfferedFor({}));
    EXPECT_EQ(m_list.FindCmdExt(CCmdExtList::FirstId + 3)->menu, CommandMenu::Tools);
    EXPECT_EQ(m_list.FindCmdExt(CCmdExtList::FirstId), nullptr);
    EXPECT_TRUE(m_list.IsCmdExtListed(u"cx_other.APL"_s, 1));
    EXPECT_FALSE(m_list.IsCmdExtListed(u"cx_other.APL"_s, 2));
}

TEST_F(CommandModules, HearWhatAPageLeadsBackWithWhileTheyRun)
{
    QTemporaryDir catalog;
    TestWindow window({catalog.filePath(u"Catalog"_s)});
    EXPECT_FALSE(CModuleServices::TakeReturnedText(u"early"_s));
    {
        const CModuleServices services(window, window.Port(), std::make_shared<std::stop_source>());
        const orv_services& table = services.GetTable();
        char text[8] = {};
        EXPECT_EQ(table.returned_text(table.ctx, text, sizeof text), ORV_E_MISSING);
        EXPECT_TRUE(CModuleServices::TakeReturnedText(u"token=1"_s));
        EXPECT_EQ(table.returned_text(table.ctx, text, sizeof text), ORV_OK);
        EXPECT_STREQ(text, "token=1");
    }
    EXPECT_FALSE(CModuleServices::TakeReturnedText(u"late"_s));
}

TEST_F(CommandModules, GetWhatTheyAskFor)
{
    const TestPictures pictures;
    QTemporaryDir catalog;
    TestWindow window({catalog.filePath(u"Catalog"_s)});
    window.show();
    ASSERT_TRUE(window.Browse(pictures.Path()));
    QTimer accept;
    QObject::connect(&accept, &QTimer::timeout, [] {
        if (auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            dialog->accept();
    });
    accept.start(50);

    std::optional<uint32_t> result;
    const QString red = pictures.Path(u"red.jpg"_s);
    m_list.FindCmdExt(CCmdExtList::FirstId + 2)
        ->Invoke(window, CDirRefTable({window.GetDataManager()->GetEntryForPath(red)}),
            [&](uint32_t answer) { result = answer; });
    ASSERT_TRUE(QTest::qWaitFor([&] { return result.has_value(); }, 20'000));
    EXPECT_EQ(*result, ORV_R_FILES_ADDED);
    QFile answers(red + u".answers"_s);
    ASSERT_TRUE(answers.open(QIODevice::ReadOnly));
    EXPECT_EQ(QString::fromUtf8(answers.readAll()), uR"(items 1 12
image 0 300x200
page 0 300, next -9
pixels 0 60x40 red 1
pixels 0 60x40 red 1
set 0, list -3
get 0 Grüße
unrated 1
select 0 1
folder 0 [Originals], short -5
convert 0 30x20
address 0
step 1
)"_s);
}

} // namespace
