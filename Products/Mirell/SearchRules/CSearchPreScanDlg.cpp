#include "Products/Mirell/SearchRules/CSearchPreScanDlg.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

void CSearchPreScanDlg::Scan(IBrowser& browser, const CatalogQuery& query)
{
    if (!query.folders.IsEmpty())
        CSearchPreScanDlg(browser, query).exec();
}

CSearchPreScanDlg::CSearchPreScanDlg(IBrowser& browser, const CatalogQuery& query)
    : CMirellDialog(browser.GetFrameWnd(), Str(123042, "Search"), 440)
    , m_folder(Note({}))
    , m_bar(new QProgressBar)
{
    m_folder->setWordWrap(false);
    m_folder->setTextFormat(Qt::PlainText);
    m_bar->setTextVisible(false);
    m_bar->setRange(0, 0);
    m_bar->setAccessibleName(Str(123050, "Looking for new files before the search…"));
    Body()->addWidget(new QLabel(Str(123050, "Looking for new files before the search…")));
    Body()->addWidget(m_bar);
    Body()->addWidget(m_folder);
    QPushButton* skip = PushButton(Str(123051, "Search now"));
    connect(skip, &QPushButton::clicked, this, &QDialog::reject);
    SetButtons({nullptr, skip});
    ShowFolder(query.folders[0]);

    OnMsg<ScanProgressMsg>([this](ScanProgressMsg& message) {
        m_bar->setRange(0, message.total);
        m_bar->setValue(message.done);
    });
    OnMsg<EntriesScannedMsg>([this](EntriesScannedMsg& message) {
        if (!message.entries.IsEmpty())
            ShowFolder(message.entries[0]->GetParent());
    });
    OnMsg<ScanCompletedMsg>([this](ScanCompletedMsg&) { accept(); });

    CBrowseParam folders;
    folders.entries = query.folders;
    folders.withSubfolders = query.withSubfolders;
    CScanParam scan = MakeScanParam(*browser.GetOptions());
    scan.makeThumbnails = false; // those of what is found follow
    m_job = browser.GetBrowseAndScanManager()->BrowseAndScan({folders}, scan, {*this, m_port});
}

CSearchPreScanDlg::~CSearchPreScanDlg()
{
    m_port.Close();
    m_job->Cancel();
}

void CSearchPreScanDlg::ShowFolder(const DirEntryRefCountPtr& folder)
{
    if (folder)
        m_folder->setText(fontMetrics().elidedText(folder->GetDisplayPath(), Qt::ElideMiddle, width() - 48));
}
