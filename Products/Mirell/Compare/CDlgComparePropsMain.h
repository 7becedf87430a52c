// CDlgComparePropsMain: people choose what is told about compared pictures: below them, below their thumbnails, and in
// the pane with the properties.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Compare/CompareFieldSet.h"

#include <array>

class CDlgComparePropSetup;

class CDlgComparePropsMain : public CMirellDialog {
    Q_OBJECT

public:
    using Sets = std::array<CompareFieldSet, 3>; // by CompareFieldSet::Place
    CDlgComparePropsMain(QWidget* owner, const Sets& sets);

    [[nodiscard]] Sets GetSets() const;

private:
    std::array<CDlgComparePropSetup*, 3> m_pages{};
};
