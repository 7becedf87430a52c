#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/Controls/CChip.h"
#include "Products/Mirell/Online/Frame/COnlineTransferStatusListBox.h"
#include "Products/Mirell/Online/Frame/COnlineTransferStatusWnd.h"
#include "Products/Mirell/Online/Frame/ServicePages.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"
#include "Products/Mirell/Online/Share/CEmailEditCtrl.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTest>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using enum OnlineTransferState;
using testing::ElementsAre;

TEST(Recipients, AreReadAsPeopleTypeThem)
{
    const auto read = ReadRecipients(u"ann+x@a.example; \"Smith, Ben\" <ben@b.example>,\nBob; ;"_s);
    EXPECT_THAT(read,
        ElementsAre(Recipient{u"ann+x@a.example"_s, u"ann+x@a.example"_s},
            Recipient{u"Smith, Ben"_s, u"ben@b.example"_s}, Recipient{u"Bob"_s, u"Bob"_s}));
    for (const auto& [address, isValid] : std::initializer_list<std::pair<QString, bool>>{{u"a@b.c"_s, true},
             {u"ann+x&y@a-b.example"_s, true}, {u"ann@example"_s, false}, {u"ann@a..example"_s, false},
             {u"ann@a.example2"_s, false}, {u"ann@a.example."_s, false}, {u".ann@a.example"_s, false},
             {u"@a.example"_s, false}, {u"a b@a.example"_s, false}, {u"a@a.example\n"_s, false}, {{}, false}})
        EXPECT_EQ(IsValidEmailAddress(address), isValid) << address.toStdString();
}

TEST(Recipients, AreTakenWhenTheyWereTypedLast)
{
    CEmailEditCtrl recipients;
    recipients.resize(400, 60);
    auto* const field = recipients.findChild<QLineEdit*>();
    QTest::keyClicks(field, u"ann@a.example;ben@b.example"_s);
    EXPECT_EQ(recipients.GetRecipients().size(), 2U);
    QTest::keyClick(field, Qt::Key_Backspace); // the last one comes back
    EXPECT_EQ(field->text(), u"ben@b.example");
    field->clear();
    EXPECT_EQ(recipients.GetRecipients().size(), 1U);
}

TEST(Recipients, WithOneNameShowTheirAddresses)
{
    CEmailEditCtrl recipients;
    recipients.Add(
        {{u"Ann"_s, u"ann@home.example"_s}, {u"Ben"_s, u"ben@b.example"_s}, {u"Ann"_s, u"ann@work.example"_s}});
    QStringList shown;
    for (const auto* chip : recipients.findChildren<CChip*>())
        shown += chip->accessibleName();
    EXPECT_EQ(shown, QStringList({u"ann@home.example"_s, u"Ben"_s, u"ann@work.example"_s}));
}

TEST(ServicePages, AreAskedForOverTlsAndKeepEveryLetterOfAnAddress)
{
    ASSERT_TRUE(SetOnlineAddress(u"http://storage.example:8080"_s));
    const CServicePages pages(*OnlineService::Load());
    EXPECT_EQ(pages.Share(7, {u"a+b@c.example"_s, u"d&e@f.example"_s}).toString(QUrl::FullyEncoded),
        u"https://storage.example/share_folder.php?folderid=7&email=a%2Bb%40c.example%2C%20d%26e%40f.example");
}

TEST(OnlineProfile, KeepsWhatADocumentDoesNotName)
{
    COnlineAccountProfile profile;
    profile.Read(u"<profile><screenname>Ann &amp; Ben</screenname><unknown><totalspace>1</totalspace></unknown>"
                 "<usedspace>900</usedspace><totalspace>5368709120</totalspace><aac-upload>2</aac-upload></profile>"_s);
    EXPECT_EQ(profile.screenName, u"Ann & Ben");
    EXPECT_EQ(profile.totalSpace, 5'368'709'120);
    EXPECT_FALSE(profile.mayUpload);
    EXPECT_FALSE(profile.IsStorageNearlyFull());
    profile.Read(u"<profile><totalspace>1000</totalspace></profile>"_s);
    EXPECT_EQ(profile.screenName, u"Ann & Ben");
    EXPECT_TRUE(profile.IsStorageNearlyFull());
    profile.Read(u"<html>Welcome to our hotel"_s);
    EXPECT_EQ(profile.usedSpace, 900);
}

namespace {

struct Transfers final : IOnlineTransfers {
    uint64_t GetRevision() const override { return revision; }
    std::vector<OnlineTransfer> GetAll(TransferKind kind) const override
    {
        return kind == TransferKind::Upload ? uploads : std::vector<OnlineTransfer>();
    }
    OnlineTransfer Get(TransferKind, uint32_t) const override { return {}; }
    TransferTotals GetTotals(TransferKind) const override { return {}; }
    void Apply(TransferKind kind, const std::vector<uint32_t>& ids, TransferAction action) override
    {
        EXPECT_EQ(kind, TransferKind::Upload);
        applied.emplace_back(action, ids);
    }
    void RemoveFinished(TransferKind) override
    {
        std::erase_if(uploads, [](const OnlineTransfer& transfer) { return transfer.state == Finished; });
        ++revision;
    }

    uint64_t revision = 1;
    std::vector<OnlineTransfer> uploads;
    std::vector<std::pair<TransferAction, std::vector<uint32_t>>> applied;
};

OnlineTransfer Make(uint32_t id, OnlineTransferState state)
{
    return {.id = id, .state = state, .name = u"%1.jpg"_s.arg(id), .totalBytes = 100, .doneBytes = 40};
}

} // namespace

TEST(TransferWindow, ActsOnWhatTheSelectionAllowsAndKeepsIt)
{
    CDataManager data({});
    Transfers transfers;
    transfers.uploads = {Make(1, Finished), Make(2, Transferring), Make(3, Paused), Make(4, Failed), Make(5, Pausing)};
    COnlineTransferStatusWnd window(nullptr, data, transfers);
    window.show();
    auto* const list = static_cast<COnlineTransferStatusListBox*>(window.findChild<QTabWidget*>()->currentWidget());
    const auto press = [&](const QString& text) {
        for (auto* const button : window.findChildren<QPushButton*>())
            if (button->text() == text && button->isEnabled())
                return button->click();
        ADD_FAILURE() << text.toStdString() << " can't be pressed";
    };
    list->SelectAll();
    QTest::qWait(1);
    press(u"Pause"_s);
    press(u"Cancel"_s);
    using IDs = std::vector<uint32_t>;
    EXPECT_THAT(transfers.applied,
        ElementsAre(std::pair(TransferAction::Pause, IDs{2}), std::pair(TransferAction::Cancel, IDs{2, 3, 4, 5})));

    list->SelectOnly(2);
    transfers.uploads.push_back(Make(9, Waiting));
    press(u"Clear the list"_s);
    EXPECT_EQ(list->RowCount(), 5);
    EXPECT_THAT(list->GetSelected(TransferAction::Resume), ElementsAre(3));
}
