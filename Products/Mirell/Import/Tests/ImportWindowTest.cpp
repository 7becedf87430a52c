#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Platform/Tests/SilentDisk.h"
#include "Common/Presets/CToolPreset.h"
#include "Common/ThemeLib/Controls/CChip.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Import/Dialog/CImportMetadataDialog.h"
#include "Products/Mirell/Import/Dialog/CImportOptionsPane.h"
#include "Products/Mirell/Import/KnownCard.h"

#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QScopedValueRollback>
#include <QTest>
#include <QTimer>
#include <QToolButton>

using namespace Qt::StringLiterals;

TEST_F(CatalogTest, TheWindowOfAnImportClosesThoughItsCardNoLongerAnswers)
{
    orv::CThreadStore smallWork;
    const QScopedValueRollback rollback(CModeFrameWnd::s_smallWork, &smallWork);
    SilentDisk card;
    if (!card.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    Open();
    auto pane = std::make_unique<CImportOptionsPane>(
        *data, ImportSource{ImportSource::Kind::Card, card.Path(), u"EOS"_s}, PlaceholderStyle());
    pane->Begin({.name = u"EOS"_s, .place = KnownCard::Place{.folder = home.path(), .hasDateFolders = true}});
    ImportItem picture;
    picture.path = card.Path() + u"/a.jpg"_s;
    picture.entry = data->GetEntryForPath(picture.path);
    pane->SetSample(&picture); // whose day the example shows
    QTest::qWait(100);
    pane.reset();
    EXPECT_FALSE(smallWork.AwaitAll(std::chrono::milliseconds(0))) << "nobody has asked the card";
}

TEST_F(CatalogTest, AnImportShowsTheKeywordsThatItAdds)
{
    Open();
    CMetadataPreset preset;
    for (size_t i = 0; i < preset.values.size(); ++i)
        if (CMetadataPreset::GetFields()[i].tag == MDSF_DB_KEYWORDS)
            preset.values[i].text = u"*, Paris"_s;
    ASSERT_TRUE(CMetadataPresets::Save(u"Trip"_s, preset));
    CImportOptionsPane pane(*data, ImportSource{ImportSource::Kind::Folder, home.path(), {}}, PlaceholderStyle());
    for (QComboBox* const choice : pane.findChildren<QComboBox*>())
        if (const int trip = choice->findText(u"Trip"_s); trip >= 0) {
            choice->setCurrentIndex(trip);
            Q_EMIT choice->activated(trip);
        }
    QStringList keywords;
    for (const CChip* chip : pane.findChildren<CChip*>())
        keywords << chip->accessibleName();
    EXPECT_EQ(keywords, QStringList(u"Paris"_s)) << "the picture's own stay in any case";
}

TEST_F(CatalogTest, FoldersAsOnACardAreChosenAgainAfterAnImportFromACamera)
{
    using enum ImportSettings::Subfolders;
    orv::RegisterToolPresets<ImportSettings>({orv::CORVPreset::PRESET_IMPORT, u"Import"_s});
    Open();
    const auto open = [&](ImportSource::Kind kind) {
        return std::make_unique<CImportOptionsPane>(*data, ImportSource{kind, home.path(), {}}, PlaceholderStyle());
    };
    auto pane = open(ImportSource::Kind::Card);
    for (QComboBox* const choice : pane->findChildren<QComboBox*>())
        if (const int same = choice->findText(u"Same folders as the source"_s); same >= 0)
            Q_EMIT choice->activated(same);
    ASSERT_EQ(pane->GetSettings().subfolders, AsOnSource);
    pane->StoreLastUsed();
    pane = open(ImportSource::Kind::Device);
    EXPECT_EQ(pane->GetSettings().subfolders, None) << "it isn't offered, so nobody would see it";
    pane->StoreLastUsed();
    pane = open(ImportSource::Kind::Card);
    EXPECT_EQ(pane->GetSettings().subfolders, AsOnSource);
}

TEST_F(CatalogTest, KeywordsForAnImportAreChosenFromTheCatalogsList)
{
    Open();
    ASSERT_TRUE(data->GetMetadataHandler()->ObtainLookupItem(MDSF_IPTC_KEYWORDS, u"boat"_s));
    CImportMetadataDialog dialog(nullptr, *data, {});
    dialog.show();
    QLineEdit* keywords = nullptr;
    for (QLineEdit* const text : dialog.findChildren<QLineEdit*>())
        if (text->accessibleName() == data->GetFieldDefinition(MDSF_IPTC_KEYWORDS).GetDisplayName())
            keywords = text; // the last one: the catalog's own have the same name
    ASSERT_TRUE(keywords);
    keywords->setText(u"*, lake; <Image:City>"_s);
    QStringList known;
    QTimer::singleShot(0, [&] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        QTimer::singleShot(0, [&] {
            auto* const picker = static_cast<QDialog*>(QApplication::activeModalWidget());
            const auto* const list = picker->findChild<QListWidget*>();
            for (int i = 0; i < list->count(); ++i)
                known << list->item(i)->text();
            list->findItems(u"boat"_s, Qt::MatchExactly)[0]->setCheckState(Qt::Checked);
            picker->accept();
        });
        menu->actions()[0]->trigger();
        menu->close();
    });
    keywords->parentWidget()->findChild<QToolButton*>()->click();
    EXPECT_EQ(known, QStringList({u"boat"_s, u"lake"_s}));
    EXPECT_EQ(keywords->text(), u"*, <Image:City>, boat, lake"_s);
}

TEST_F(CatalogTest, MetadataForAnImportThatIsOnlyLookedAtStaysNone)
{
    Open();
    CImportMetadataDialog dialog(nullptr, *data, {});
    dialog.show();
    EXPECT_TRUE(dialog.GetMetadata() == ImportMetadata());
}
