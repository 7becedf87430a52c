// CDlgComparePropSetup: the page with the texts of one place.
#pragma once

#include "Products/Mirell/Compare/CompareFieldSet.h"

#include <QWidget>

class QCheckBox;
class QPlainTextEdit;

class CDlgComparePropSetup : public QWidget {
    Q_OBJECT

public:
    CDlgComparePropSetup(const CompareFieldSet& set, CompareFieldSet::Place place);

    [[nodiscard]] CompareFieldSet GetSet() const;

private:
    void AddFields();

    const CompareFieldSet m_set;
    std::vector<std::pair<QCheckBox*, bool CompareFieldSet::*>> m_switches;
    QPlainTextEdit* m_fields;
};
