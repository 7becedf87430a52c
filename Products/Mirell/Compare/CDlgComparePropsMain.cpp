#include "Products/Mirell/Compare/CDlgComparePropsMain.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Compare/CDlgComparePropSetup.h"

#include <QTabWidget>
#include <QVBoxLayout>

using orv::Str;

CDlgComparePropsMain::CDlgComparePropsMain(QWidget* owner, const Sets& sets)
    : CMirellDialog(owner, Str(268228, "What is told about the pictures"), 460)
{
    auto* const tabs = new QTabWidget;
    tabs->setDocumentMode(true);
    constexpr int names[]
        = {orv::TextId(268230, "Picture"), orv::TextId(18196, "Thumbnail"), orv::TextId(78, "Properties")};
    for (size_t place = 0; place < sets.size(); ++place) {
        m_pages[place] = new CDlgComparePropSetup(sets[place], CompareFieldSet::Place(place));
        tabs->addTab(m_pages[place], Str(names[place]));
    }
    Body()->addWidget(tabs);
    SetAction(Str(268229, "Apply"));
}

auto CDlgComparePropsMain::GetSets() const -> Sets
{
    Sets sets;
    for (size_t place = 0; place < sets.size(); ++place)
        sets[place] = m_pages[place]->GetSet();
    return sets;
}
