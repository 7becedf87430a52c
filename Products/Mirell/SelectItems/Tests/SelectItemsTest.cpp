#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/SelectItems/CCXSelectItemsDialog.h"
#include "Products/Mirell/SelectItems/CSelectItemsFileList.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QPushButton>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

QStringList Names(const CDirRefTable& entries)
{
    QStringList names;
    for (const auto& entry : entries)
        names.append(entry->GetDisplayName().section(u'.', 0, 0));
    return names;
}

class SelectItems : public testing::Test {
protected:
    SelectItems()
    {
        QFile text(m_pictures.Path(u"notes.txt"_s));
        EXPECT_TRUE(text.open(QIODevice::WriteOnly));
        m_window.show();
    }
    [[nodiscard]] DirEntryRefCountPtr Entry(const QString& name)
    {
        return m_window.GetDataManager()->GetEntryForPath(m_pictures.Path(name));
    }
    [[nodiscard]] CDirRefTable Entries(const QStringList& names)
    {
        CDirRefTable entries;
        for (const QString& name : names)
            entries.Add(Entry(name));
        return entries;
    }

    TestPictures m_pictures;
    TestWindow m_window;
};

TEST_F(SelectItems, OffersPicturesAndAnswersThemInTheirOrder)
{
    ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    CCXSelectItemsDialog dialog(
        {.chosen = Entries({u"red.jpg"_s, u"Holidays"_s, u"notes.txt"_s, u"gone.txt"_s})}, m_window, &m_window);
    dialog.show();
    CAdvancedFileListCtrl* offer = nullptr;
    for (auto* const list : dialog.findChildren<CAdvancedFileListCtrl*>())
        if (list->RowCount() == 0)
            offer = list; // its listing is on the way
    ASSERT_TRUE(offer);
    const auto rows = [&] {
        QStringList names;
        for (int row = 0; row < offer->RowCount(); ++row)
            names.append(offer->GetRowText(row));
        return names;
    };
    EXPECT_TRUE(QTest::qWaitFor([&] { return rows() == QStringList({"blue.jpg", "green.jpg", "red.jpg"}); }));
    offer->SetSelection({0, 1}, 0);
    for (auto* const button : dialog.findChildren<QPushButton*>())
        if (button->text() == u"&Choose"_s) {
            ASSERT_TRUE(QTest::qWaitFor([&] { return button->isEnabled(); }));
            button->click();
        }
    EXPECT_EQ(Names(dialog.GetChosenEntries()), QStringList({"red", "blue", "green"}));
    EXPECT_EQ(dialog.GetChosenPaths().front(), m_pictures.Path(u"red.jpg"_s));

    CCXSelectItemsDialog nothing({}, m_window, &m_window);
    for (const auto* const button : nothing.findChildren<QPushButton*>())
        EXPECT_EQ(button->isEnabled(), button->text() == u"Cancel"_s) << button->text().toStdString();
}

TEST_F(SelectItems, SelectedOnesMoveAndGoTogether)
{
    QStringList all;
    for (const QChar letter : u"ABCDE"_s) {
        all.append(letter + u".jpg"_s);
        ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(all.back())));
    }
    const struct {
        std::vector<int> selected;
        int to;
        const char* result;
    } cases[]
        = {{{0, 2}, 4, "BDACE"}, {{2, 4}, 1, "ACEBD"}, {{1}, 5, "ACDEB"}, {{3}, 0, "DABCE"}, {{0, 1}, 1, "ABCDE"}};
    for (const auto& each : cases) {
        CSelectItemsFileList list(m_window, CSelectItemsFileList::Role::Choice, &m_window);
        list.SetEntries(Entries(all));
        list.GetListCtrl()->SetSelection(each.selected, each.selected.front());
        list.MoveSelectionTo(each.to);
        EXPECT_EQ(Names(list.GetGroups()->GetAllEntries()).join(QString()), QLatin1String(each.result));
        list.RemoveSelected();
        EXPECT_EQ(list.GetItemCount(), 5 - int(each.selected.size()));
        EXPECT_EQ(list.GetListCtrl()->GetSelectedCount(), 1) << "the next one, for the next key";
        delete list.GetListCtrl();
    }
}

TEST_F(SelectItems, FilmsAreChosenWhereTheyAreWanted)
{
    using enum CSelectItemsFileList::Role;
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"notes.txt"_s), m_pictures.Path(u"film.mp4"_s)));
    for (const auto& [role, chosen] :
        {std::pair(Choice, QStringList{u"red"_s}), std::pair(ChoiceWithFilms, QStringList{u"red"_s, u"film"_s})}) {
        CSelectItemsFileList list(m_window, role, &m_window);
        list.SetEntries(Entries({u"red.jpg"_s, u"film.mp4"_s, u"notes.txt"_s}));
        EXPECT_EQ(Names(list.GetGroups()->GetAllEntries()), chosen);
        delete list.GetListCtrl();
    }
}

TEST_F(SelectItems, FiltersLeaveOutWhatTheyName)
{
    const CDirRefTable all = Entries({u"red.jpg"_s, u"notes.txt"_s, u"Holidays"_s, u"scan.PNG"_s});
    const struct {
        ItemFilter filter;
        QStringList left;
    } cases[] = {
        {{}, {"red", "notes", "Holidays", "scan"}},
        {{ItemFilter::AllButPictures}, {"red", "scan"}},
        {{ItemFilter::Folders}, {"red", "notes", "scan"}},
        {{ItemFilter::Files}, {"Holidays"}},
        {{ItemFilter::NotWritable}, {"red", "scan"}},
        {{ItemFilter::OtherExtensions, {"bmp", "png"}}, {"scan"}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Names(each.filter.Filter(all)), each.left) << each.filter.leaveOut;
}

} // namespace
