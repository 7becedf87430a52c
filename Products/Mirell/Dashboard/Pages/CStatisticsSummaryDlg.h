// CStatisticsSummaryDlg: rows of names and figures.
#pragma once

#include <QWidget>

#include <vector>

class CMirellLabel;

class CStatisticsSummaryDlg : public QWidget {
public:
    explicit CStatisticsSummaryDlg(const QStringList& names);

    void SetValues(const QStringList& values); // in the order of the names

private:
    std::vector<CMirellLabel*> m_values;
};
