#include "Products/Mirell/Indexing/Wizard/CScanWizard.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Indexing/CCrawlerAddFolderDialog.h"
#include "Products/Mirell/Indexing/CFolderRows.h"
#include "Products/Mirell/Indexing/Commands.h"
#include "Products/Mirell/Indexing/Wizard/CScanPage3.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/Shell/Services.h"

#include <QCheckBox>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

bool RunScanWizard(CModeFrameWnd& frame, CDataManager& data, const CDirRefTable& folders)
{
    CScanWizard wizard(frame, data, folders);
    wizard.exec();
    return wizard.HasBegun();
}

CScanWizard::CScanWizard(CModeFrameWnd& frame, CDataManager& data, const CDirRefTable& folders)
    : CMirellWizard(&frame, Str(1348, "Add folders to the catalog"), {640, 672})
    , m_frame(frame)
    , m_data(data)
{
    m_settings.LoadFromOptions(*frame.GetOptions(), folders);
    AddFoldersPage();
    AddPage(new CScanPage3([this] {
        auto* const scan = new CCatalogScan(
            m_frame, m_data, m_settings.GetBrowseParams(m_data), m_settings.GetScanParam(*m_frame.GetOptions()));
        if (m_settings.makesPreviews)
            scan->MakePreviews();
        return scan;
    }));
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::CatalogFolders); });
    AddSideButton(help);
}

void CScanWizard::AddFoldersPage()
{
    auto* const page = AddPage(new CAskingPage(Str(297022, "Folders"), {.onNext = [this] { return TakeFolders(); }}));
    page->SetAction(Str(297023, "Add to the catalog"));
    page->Body()->addWidget(Note(Str(297024,
        "Your pictures stay where they are. The catalog learns what is in them, so that you can search "
        "and sort them.")));
    m_folders = new CFolderRows([this] { return AskForFolders(this, m_data, *m_frame.GetOptions()); });
    m_folders->Show(m_settings.folders);
    page->Body()->addWidget(m_folders, 1);
    page->Body()->addWidget(Heading(Str(297025, "What to take")));
    for (const auto& [text, member] :
        {std::pair{TextId(297026, "Only pictures, videos and sounds"), &ScanSettings::onlyMedia},
            {TextId(297027, "What the camera wrote: date, lens, exposure"), &ScanSettings::importsExifMetadata},
            {TextId(297028, "Ratings, keywords and captions"), &ScanSettings::importsOrganizerInfo},
            {TextId(297037, "Names of people that are written in the files"), &ScanSettings::takesFaceNames},
            {TextId(297029, "Thumbnails"), &ScanSettings::buildsThumbnails},
            {TextId(297036, "Previews of developed camera files"), &ScanSettings::makesPreviews},
            {TextId(297030, "Also what is in archives, such as ZIP files"), &ScanSettings::includesArchives}}) {
        auto* const box = new QCheckBox(Str(text));
        box->setChecked(m_settings.*member);
        page->Body()->addWidget(box, 0, Qt::AlignLeft);
        m_switches.emplace_back(box, member);
    }
}

bool CScanWizard::TakeFolders()
{
    m_settings.folders = m_folders->GetFolders();
    for (const auto& [box, member] : m_switches)
        m_settings.*member = box->isChecked();
    if (m_settings.folders.empty()) {
        MirellMessageBox(this, Str(1351, "Add at least one folder to scan."));
        return false;
    }
    orv::COptions changes(m_frame.GetOptions()->GetKeyPath());
    m_settings.SaveToScannerOptions(*changes.Get<orv::CScannerOptions>().Lock());
    changes.HandChangesToAll(); // faces are searched as the first window's settings say
    if (auto* const people = Service<CPeopleService>())
        people->OnOptionsSaved();
    return m_hasBegun = true;
}
