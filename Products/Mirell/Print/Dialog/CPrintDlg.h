// CPrintDlg: the print dialog: the format left, the page as it will be in the middle, printer, page and changes right.
//
// Contact sheets that become files have the same dialog without a printer.
#pragma once

#include "Common/Settings/CColorMgtOptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Print/Dialog/CPrintSession.h"
#include "Products/Mirell/Print/Preview/CPrintPreview.h"

class CPrinterSettingsDlg;
class CPropsGroup;
class QLabel;
class QPushButton;
class QStackedWidget;
class QTabBar;
class QToolButton;

class CPrintDlg : public CMirellDialog {
    Q_OBJECT

public:
    CPrintDlg(const PrintJobInfo& job, CPrintImages images, orv::LockedRefPtr<orv::CColorMgtOptions> colours);

    // Without being shown: as the last time, once the printer has answered. False: it couldn't be done, and
    // the person was told why.
    bool PrintSilently();

    void accept() override; // prints; the dialog stays when that fails
    void reject() override;

private:
    void LoadSettings();
    void SaveSettings();
    void SaveColours();
    [[nodiscard]] bool IsForFiles() const { return m_session.job.launch == PrintLaunch::SheetFiles; }
    [[nodiscard]] QString GetPlaceKey() const;
    [[nodiscard]] QString GetUsualFolder() const; // for files

    QWidget* MakeLeft();
    QWidget* MakeMiddle();
    QWidget* MakeRight();
    void AddTab(const QString& title, const std::vector<CPropsGroup*>& groups);
    void SetUpButtons();

    void ShowPage(int page);
    void OnChanged();
    void OnLaidOut(const CPrintPreview::Facts& facts);
    void UpdateAction();
    void Reset();
    [[nodiscard]] bool PrintOnPaper(bool isSilent);
    void TellProblem(const QString& problem);
    [[nodiscard]] bool WriteFiles();
    void TellWhere(const QStringList& files) const;
    [[nodiscard]] bool MatchExtension(); // of the file to its format; false: the person wants neither

    const CPrintStore m_store;
    CPrintSession m_session;
    const orv::LockedRefPtr<orv::CColorMgtOptions> m_colours;
    QByteArray m_encoderOptions;
    int m_page = 1;
    bool m_isLaidOut = false;

    CPrintPreview* m_preview;
    CPrinterSettingsDlg* m_printer = nullptr; // none for files
    QTabBar* m_tabs;
    QStackedWidget* m_columns;
    QToolButton *m_first, *m_previous, *m_next, *m_last;
    QLabel* m_pageText;
    QPushButton* m_action;
};
