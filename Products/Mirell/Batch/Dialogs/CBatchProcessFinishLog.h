// CBatchProcessFinishLog: the log of a batch run as a list, which can be saved as a table.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"

class QHeaderView;

class CBatchProcessFinishLog : public CMirellDialog {
    Q_OBJECT

public:
    CBatchProcessFinishLog(QWidget* owner, const std::vector<BatchLogLine>& log, const QString& title = {});
    // While all goes well, as the tool remembers it.
    void OfferToHide(bool isHidden, std::function<void(bool isHidden)> remember);

    // Comma-separated, with a line of titles; what needs it is quoted.
    [[nodiscard]] static QString ToCsv(const std::vector<BatchLogLine>& log);

    void done(int result) override;

private:
    void Save();
    void StoreSizes() const;
    [[nodiscard]] QString GetWidthValue(int column) const;

    const std::vector<BatchLogLine>& m_log; // the caller's: it may have tens of thousands
    QHeaderView* m_columns = nullptr;
    std::vector<int> m_widths;  // of the columns, when the window opened
    const QString m_placeValue; // each tool's window has its own size
};
