// CPropertiesFeature: the properties pane of the Manage window, and the ways to its pages.
#include "Common/Settings/CGenericOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Properties/CMetadataPropsPickerDlg.h"
#include "Products/Mirell/Properties/Commands.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QApplication>
#include <QPointer>
#include <QScopeGuard>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const char* GetTaskContext(const CSelectionProperties& selection)
{
    if (selection.count == 0)
        return "PropertiesOfNothing";
    if (!selection.allImages)
        return "PropertiesOfOthers";
    return selection.count > 1 ? "PropertiesOfPictures" : "PropertiesOfPicture";
}

class CPropertiesFeature : public IManageFeature {
public:
    explicit CPropertiesFeature(IManageHost& host);
    bool OnOverlayIconClicked(const DirEntryRefCountPtr& entry, OverlayKind kind, bool isSelected) override;

private:
    IManageHost& m_host;
    CPropertyBar2* m_bar = new CPropertyBar2(m_host);
};

CPropertiesFeature::CPropertiesFeature(IManageHost& host)
    : m_host(host)
{
    host.AddPane({.id = Cmd::PropertiesPane,
        .goTo = Cmd::GoToProperties,
        .place = {Qt::RightDockWidgetArea},
        .rank = 10,
        .size = {290, 0},
        .bar = m_bar,
        .focus = FocusPaneId::Properties,
        .taskContext = [&host] { return GetTaskContext(host.GetSelectionProperties()); },
        .helpTopic = Topic::Properties});
    for (const auto& [id, tag] :
        {std::pair(Cmd::KeywordsPane, MDSF_DB_KEYWORDS), {Cmd::CategoriesPane, MDSF_DB_CATEGORIES}})
        host.AddPane({.id = id,
            .place = {Qt::RightDockWidgetArea, Cmd::PropertiesPane, PanePlace::Closed},
            .rank = 15,
            .bar = new CPropertyBar2(host, id, {tag}),
            .focus = FocusPaneId::Properties,
            .taskContext = [&host] { return GetTaskContext(host.GetSelectionProperties()); },
            .helpTopic = Topic::Properties});
    Include(*m_bar);
    On(Cmd::Properties, [&host] { host.GetFrameWnd()->OnCmdMsg(Cmd::PropertiesPane, nullptr); });
    On(Cmd::EditFileKeywords, [this] { m_bar->FocusField(MDSF_IPTC_KEYWORDS); });
}

bool CPropertiesFeature::OnOverlayIconClicked(const DirEntryRefCountPtr& entry, OverlayKind kind, bool isSelected)
{
    constexpr std::pair<OverlayKind, CPropertyBar2::Tab> pages[]
        = {{OverlayKind::Metadata, CPropertyBar2::Metadata}, {OverlayKind::Categories, CPropertyBar2::Organize},
            {OverlayKind::Collections, CPropertyBar2::Organize}, {OverlayKind::FileType, CPropertyBar2::File}};
    const auto* page = std::ranges::find_if(pages, [kind](const auto& each) { return each.first == kind; });
    if (page == std::end(pages))
        return false;
    if (!isSelected)
        m_host.GetFileList().SelectEntries(CDirRefTable({entry}));
    m_bar->ActivateTab(page->second);
    return true;
}

void FillOptionsPage(COptionsDlgTemplate& page)
{
    page.AddHeading(Str(222152, "At the top of the pane"));
    page.AddCheck(Str(222153, "Tag and rating"), page.Bind(&CGenericOptions::propertyPaneHeaderRow1));
    page.AddCheck(Str(222154, "Categories"), page.Bind(&CGenericOptions::propertyPaneHeaderRow2));
    page.AddHeading(Str(22175, "Metadata"));
    page.AddButton(Str(222321, "Choose what the page shows…"), [&page] {
        CMetadataPropsPickerDlg::ChooseView(page.window());
        BroadcastOptionsChange({.mask = OptionsChanged::DisplayFields, .isAnything = true});
    });
}

// Writes what a killed program has left, before all that is typed now. What a drive has to be there for is written when
// it is connected: later, it would replace what was typed since.
class CLeftTexts
    : public QObject
    , private CNewsListener {
public:
    explicit CLeftTexts(IApplication& application)
        : m_dataManager(application.GetDataManager())
        , m_writer(m_dataManager)
    {
        connect(&m_writer, &CMetadataWriter::Failed, this, [this](const auto& failures) {
            if (AskToWriteAgain(QApplication::activeWindow(), failures))
                m_writer.Write(failures.job);
        });
        RescueWithoutDisplay([writer = QPointer(&m_writer)] {
            if (writer)
                writer->FinishSoon();
        });
        Start();
    }
    ~CLeftTexts() override
    {
        m_threads.QuitAll(true);
        m_writer.LeaveForNextStart();
    }

private:
    void OnVolumeChanged(const orv::Volume& /*volume*/, bool isThere) override
    {
        if (isThere)
            Start();
    }

    void Start()
    {
        CWriteNote::SetLeftAreQueued(false);
        m_threads.Start(u"Texts that were left"_s, [this](auto&) {
            const auto goOn = qScopeGuard([] { CWriteNote::SetLeftAreQueued(true); });
            const std::lock_guard guard(m_lock);
            std::vector<std::pair<std::shared_ptr<CWriteNote>, MetadataJob>> left; // all follow when one is written
            for (const QString& path : CWriteNote::FindLeft()) {
                const auto note = std::make_shared<CWriteNote>(path);
                if (MetadataJob job = note->Read(m_dataManager); job.entries.IsEmpty() || job.edits.empty())
                    note->Forget();
                else {
                    note->CountAttempt();
                    left.emplace_back(note, std::move(job));
                }
            }
            for (auto& [note, job] : left)
                m_writer.WriteLeft(note, std::move(job));
        });
    }

    CDataManager& m_dataManager;
    CMetadataWriter m_writer;
    std::mutex m_lock; // two drives may come at once, and each text is written once
    orv::CThreadStore m_threads;
};

} // namespace

void JoinProperties()
{
    AddService<CLeftTexts>();
    AddOptionsPage(OptionsPage::Properties, FillOptionsPage);
    AddManageFeature<CPropertiesFeature>();
}
