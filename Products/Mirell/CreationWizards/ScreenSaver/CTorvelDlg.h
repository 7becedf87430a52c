// CTorvelDlg: the pictures of the desktop's screen saver. Those that are selected in the window join those of last
// time.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/SlideShow/SaverPictures.h"

class CTorvelFileList;
class IBrowser;

class CTorvelDlg : public CMirellDialog {
    Q_OBJECT

public:
    explicit CTorvelDlg(IBrowser& browser);
    ~CTorvelDlg() override;

    void accept() override;

private:
    void AddEarlierOnes();
    enum class Then { Close, Show };
    void Save(Then then);
    void ChangeSettings();
    void Finish(const QString& problem, Then then);

    IBrowser& m_browser;
    CTorvelFileList* m_pictures;
    QCheckBox* m_isCurrent;
    QPushButton* m_done;
    bool m_hasAll = false;              // those of last time too
    std::optional<Then> m_wish;         // until then
    std::vector<SaverPicture> m_away;   // of these, on drives that aren't connected: with the texts that they had
    std::vector<SaverPicture> m_silent; // not in the list, which would wait for their drives
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last: the work ends first
};
