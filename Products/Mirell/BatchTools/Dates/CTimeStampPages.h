// The two steps of the wizard that changes dates: which one, and to what.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/BatchTools/Dates/CBatchTimeStamp.h"

class CDBDateTimeCtrl;
class QButtonGroup;
class QCheckBox;
class QComboBox;
class QLabel;
class QStackedWidget;

class CTimeStampSourceDialog : public CMirellPropertyPage {
    Q_OBJECT

public:
    CTimeStampSourceDialog(CBatchTimeStamp& dates, const CDirRefTable& files);

    [[nodiscard]] bool IsComplete() const override;
    void OnSetActive() override { OnChanged(); } // the other page has a part in what the button says
    bool OnWizardNext() override;

private:
    void AddSource(CBatchTimeStamp::Source source, const QString& text);
    QCheckBox* AddCheck(const QString& text, bool& value, int indent = 0);
    void OnChanged();

    CBatchTimeStamp& m_dates;
    const CDirRefTable m_files;
    QButtonGroup* m_sources;
    std::vector<QCheckBox*> m_exifDates;
};

class CTimeStampDestinationDialog : public CMirellPropertyPage {
    Q_OBJECT

public:
    CTimeStampDestinationDialog(CBatchTimeStamp& dates, const CDirRefTable& files);

    [[nodiscard]] bool IsWanted() const override { return !m_dates.StartsAtOnce(); }
    [[nodiscard]] bool IsComplete() const override;
    void OnSetActive() override;
    bool OnWizardNext() override;

private:
    QWidget* MakeFixed();
    QWidget* MakeOffset();
    void ShowMode();
    void TakeEarliestDate();

    CBatchTimeStamp& m_dates;
    const CDirRefTable m_files;
    QComboBox* m_mode;
    QLabel* m_note;
    QStackedWidget* m_details;
    QComboBox* m_syncSource;
    CDBDateTimeCtrl* m_fixed = nullptr;
    QWidget* m_earliest = nullptr;
};
