#include "Products/Mirell/Duplicates/Wizard/CDFWizardFinderPage1.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Duplicates/Wizard/CEasyListCtrl.h"
#include "Products/Mirell/Duplicates/Wizard/ShowUnreadable.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QRadioButton>

using namespace orv;

namespace {

// Two ways, side by side.
QLayout* Choice(CMirellPropertyPage* page, const QString& label, QRadioButton* one, QRadioButton* other)
{
    auto* const group = new QButtonGroup(page);
    group->addButton(one);
    group->addButton(other);
    auto* const row = new QHBoxLayout;
    row->setSpacing(Look::GroupGap);
    auto* const name = new QLabel(label);
    name->setMinimumWidth(100);
    row->addWidget(name);
    row->addWidget(one);
    row->addWidget(other);
    row->addStretch();
    return row;
}

void Tell(QWidget* owner, const QString& text)
{
    MirellMessageBox(
        owner, text, MessageButtons::Ok, MessageIcon::Information, {.title = Str(41086, "Find duplicates")});
}

} // namespace

CDFWizardFinderPage1::CDFWizardFinderPage1(CDFinder& finder, const FinderItems& chosen)
    : CMirellPropertyPage(Str(282000, "Where to look"))
    , m_finder(finder)
    , m_first(new CEasyListCtrl(Str(282007, "Files and folders")))
    , m_second(new CEasyListCtrl(Str(282008, "Second list")))
    , m_inOneList(new QRadioButton(Str(282009, "In one list")))
    , m_betweenTwo(new QRadioButton(Str(282010, "Between two lists")))
    , m_contents(new QRadioButton(Str(282012, "Contents")))
    , m_names(new QRadioButton(Str(282013, "Names")))
    , m_imagesOnly(new QCheckBox(Str(282014, "Only pictures")))
{
    SetAction(Str(282001, "Find"));
    m_inOneList->setToolTip(Str(32735, "Finds files that exist more than once in the"));
    m_betweenTwo->setToolTip(Str(32734, "Finds files in the first list that also exist in"));
    Body()->addLayout(Choice(this, Str(282015, "Look"), m_inOneList, m_betweenTwo));
    Body()->addWidget(m_first, 1);
    Body()->addWidget(m_second, 1);
    Body()->addSpacing(Look::GroupGap - Look::RowGap);
    Body()->addLayout(Choice(this, Str(282011, "Compare"), m_contents, m_names));
    Body()->addWidget(m_imagesOnly, 0, Qt::AlignLeft);

    const CDFinder::Options& options = finder.options;
    const auto showLists = [this](bool areTwo) {
        m_second->setVisible(areTwo);
        m_first->SetName(areTwo ? Str(282026, "First list") : Str(282007, "Files and folders"));
    };
    connect(m_betweenTwo, &QRadioButton::toggled, this, showLists);
    showLists(options.twoLists);
    (options.twoLists ? m_betweenTwo : m_inOneList)->setChecked(true);
    (options.type == CDFinder::DupeType::Names ? m_names : m_contents)->setChecked(true);
    m_imagesOnly->setChecked(options.imagesOnly);
    m_first->SetRecursive(options.recursive);
    m_second->SetRecursive(options.recursive2);
    m_first->SetItems(chosen);
    m_second->SetItems(finder.secondList);
    connect(m_first, &CEasyListCtrl::Added, this,
        [this] { KeepApart(*m_first, *m_second, Str(32753, "Files that are also in the first list were removed")); });
    connect(m_second, &CEasyListCtrl::Added, this,
        [this] { KeepApart(*m_second, *m_first, Str(32733, "Files that are also in the second list were")); });
}

// What a person has just added belongs to that list alone.
void CDFWizardFinderPage1::KeepApart(CEasyListCtrl& added, CEasyListCtrl& other, const QString& message)
{
    if (m_betweenTwo->isChecked() && other.Remove(added.GetItems()))
        Tell(this, message);
}

void CDFWizardFinderPage1::ReadControls()
{
    m_finder.options = {.type = m_names->isChecked() ? CDFinder::DupeType::Names : CDFinder::DupeType::Contents,
        .imagesOnly = m_imagesOnly->isChecked(),
        .twoLists = m_betweenTwo->isChecked(),
        .recursive = m_first->IsRecursive(),
        .recursive2 = m_second->IsRecursive()};
    m_finder.secondList = m_second->GetItems();
}

bool CDFWizardFinderPage1::OnWizardNext()
{
    KeepApart(*m_first, *m_second, Str(32753, "Files that are also in the first list were removed"));
    ReadControls();
    const bool isEmpty = m_first->GetItems().isEmpty();
    if (m_finder.options.twoLists && (isEmpty || m_finder.secondList.isEmpty())) {
        Tell(this, Str(32738, "Add at least one file or folder to each list."));
        return false;
    }
    if (isEmpty) {
        Tell(this, Str(32737, "Add at least one file or folder."));
        return false;
    }
    m_finder.SaveSettings();
    if (!Search())
        return false;
    if (!m_finder.GetGroups().empty())
        return true;
    Tell(this,
        m_finder.options.imagesOnly ? Str(32739, "No duplicate pictures were found.")
                                    : Str(32740, "No duplicate files were found."));
    ShowUnreadable(this, m_finder);
    return false;
}

bool CDFWizardFinderPage1::Search()
{
    const FinderItems first = m_first->GetItems();
    const auto search = [&](MP_Callbacks& callbacks) {
        const CDFinder::Progress progress = [&](CDFinder::Step step, double part) {
            constexpr int fineness = 1000;
            if (step != CDFinder::Step::Looking)
                callbacks.SetPos(static_cast<int>(part * fineness), fineness);
            return !callbacks.IsCancelled();
        };
        m_finder.Clear();
        callbacks.SetText(Str(32721, "Looking for files…"));
        if (!m_finder.AddListItems(first, 0, progress)
            || (m_finder.options.twoLists && !m_finder.AddListItems(m_finder.secondList, 1, progress)))
            return false;
        callbacks.SetText(Str(32722, "Comparing files"));
        return m_finder.FindDupes(progress);
    };
    return CMirellMarqueeProgressDialog::Run(this, {.title = Str(32981, "Looking for duplicates…"), .work = search})
        == ORV_ProgressMarqueeResult::Succeeded;
}
