#include "Products/Mirell/View/CViewerMarks.h"

#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/DesktopParts/KeysAhead.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CatalogPanes/Commands.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Controls/CSetCaptionDlg.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CatalogMenus.h"
#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/Trees/NewCategory.h"
#include "Products/Mirell/View/Commands.h"

using namespace orv;
using namespace Qt::StringLiterals;

CViewerMarks::CViewerMarks(IViewerHost& host)
    : CViewerFeature(host)
{
    const auto canMark = [this](CmdUI& ui) { ui.enabled = !Listing().GetCurrentFile().IsEmpty(); };
    On(
        Cmd::RateNone, Cmd::Rate5,
        [this](int id) {
            Mark(CommandName(id), &CAutoAdvanceOptions::ratingEnabled,
                [id](IDirEntry& entry) { return entry.SetRating(id - Cmd::RateNone); });
        },
        [this, canMark](CmdUI& ui) {
            canMark(ui);
            ui.checkable = true;
            ui.checked = ui.enabled && Listing().GetCurrent()->GetRating() == ui.id - Cmd::RateNone;
        });
    On(
        Cmd::LabelNone, Cmd::LabelPurple,
        [this](int id) {
            const QString label = CColorLabelMapper::GetLabelName(id - Cmd::LabelNone);
            Mark(label.isEmpty() ? CommandName(id) : label, &CAutoAdvanceOptions::labelEnabled,
                [label](IDirEntry& entry) { return entry.SetLabel(label); });
        },
        [this, canMark](CmdUI& ui) {
            canMark(ui);
            ui.text = CColorLabelMapper::GetLabelName(ui.id - Cmd::LabelNone);
            ui.checkable = true;
            ui.checked = ui.enabled && Listing().GetCurrent()->GetLabel() == ui.text;
        });
    OnToggle(
        Cmd::TagPicture, [this] { return Listing().GetCurrent() && Listing().GetCurrent()->IsTagged(); },
        [this](bool on) {
            Mark(Str(on ? TextId(122817, "Tagged") : TextId(122818, "Not tagged")), &CAutoAdvanceOptions::tagEnabled,
                [](IDirEntry& entry) { return entry.SetTagged(!entry.IsTagged(LoadMode::Catalog)); });
        },
        canMark);
    On(Cmd::TagGiven, [this] { AdvanceAfterChange(&CAutoAdvanceOptions::tagEnabled); });
    On(Cmd::RatingGiven, [this] { AdvanceAfterChange(&CAutoAdvanceOptions::ratingEnabled); });
    On(Cmd::LabelGiven, [this] { AdvanceAfterChange(&CAutoAdvanceOptions::labelEnabled); });
    On(Cmd::CategoryGiven, [this] { AdvanceAfterChange(&CAutoAdvanceOptions::categoryEnabled); });
    On(Cmd::KeywordGiven, [this] { AdvanceAfterChange(&CAutoAdvanceOptions::keywordEnabled); });
    On(
        Cmd::CaptionPicture, [this] { AskForCaption(); }, canMark);
    OnToggle(
        Cmd::NextAfterMarking, [this] { return m_host.GetOptions()->Get<CAutoAdvanceOptions>()->enabledView.Get(); },
        [this](bool on) { m_host.GetOptions()->Get<CAutoAdvanceOptions>()->enabledView = on; });
    TakeAssignments();
    connect(&Listing(), &CViewerListing::Replaced, this, [this] {
        if (m_categoryKeys)
            m_categoryKeys->Read();
    });
    host.Attach(this);
}

CViewerMarks::~CViewerMarks()
{
    m_host.Detach(this);
}

void CViewerMarks::TakeAssignments()
{
    const auto picture = [this] {
        const DirEntryRefCountPtr file = Listing().GetCurrentFile();
        return file ? CDirRefTable({file}) : CDirRefTable();
    };
    const auto hasPicture = [this](CmdUI& ui) { ui.enabled = !Listing().GetCurrentFile().IsEmpty(); };
    On(
        Cmd::RemoveAllCategories, [this, picture] { RemoveAllAssignments(m_host, CatalogKind::Category, picture()); },
        hasPicture);
    On(
        Cmd::NewTopCategory, [this, picture] { GiveNewCategory(m_host, picture()); }, hasPicture);
    Frame().Actions().Provide(u"GiveCategory"_s,
        [this, picture](QMenu& menu) { FillAssignmentMenu(menu, m_host, CatalogKind::Category, picture()); });
    Frame().Actions().Provide(u"GiveKeyword"_s,
        [this, picture](QMenu& menu) { FillAssignmentMenu(menu, m_host, CatalogKind::Keyword, picture()); });
}

void CViewerMarks::OnLayoutChanged()
{
    if (m_host.GetSubMode() != AppMode::View) {
        m_categoryKeys.reset();
    } else if (!m_categoryKeys) {
        m_categoryKeys = std::make_unique<CCategoryAccelUpdater>(m_host);
        if (Frame().isVisible())
            m_categoryKeys->Read();
    }
}

void CViewerMarks::OfferKeys(CORVKeyboardCustomize& page)
{
    if (m_categoryKeys)
        m_categoryKeys->OfferIn(page);
}

void CViewerMarks::Update(Observable* /*subject*/, const UpdateType* notification)
{
    if (m_categoryKeys && notification && notification->code == Notification::CategoriesRefresh)
        m_categoryKeys->Read(); // one may have gone, or have another name
}

void CViewerMarks::Mark(const QString& name, Advances advances, const std::function<bool(IDirEntry&)>& change)
{
    m_host.GetFileListController()->ChangeEntries(m_host.GetEntries(EntrySource::Selection), change);
    if (Frame().StatusBar()->isHidden()) // nothing else shows it
        ShowScreenMessage(m_host.SubMode().Canvas(), name);
    AdvanceAfterChange(advances);
}

void CViewerMarks::AdvanceAfterChange(Advances advances)
{
    const auto options = m_host.GetOptions()->Get<CAutoAdvanceOptions>();
    if (m_host.GetSubMode() != AppMode::View) // who edits a picture wants to go on with it
        return;
    if (const bool isWanted = (*options.Lock()).*advances; isWanted && options->enabledView)
        Listing().GoTo(Listing().GetCurrentIndex() + 1);
}

void CViewerMarks::AskForCaption()
{
    orv::HoldKeysForDialog();
    Frame().Workers().Start(u"Read a caption"_s, [this, port = Frame().Port(), entry = Listing().GetCurrent()](auto&) {
        const CCatalogAnswers answers;
        const QString old = entry->GetCaption(LoadMode::CatalogOrFile);
        port.Post([this, entry, old, isRead = answers.AreComplete()] {
            if (!isRead) // Enter would replace a caption that nobody has seen
                return void(MirellMessageBox(&Frame(), Str(169100, "The catalog can't be read at the moment.")));
            CSetCaptionDlg dialog(&Frame(), entry->GetDisplayName(), old);
            if (dialog.exec() == QDialog::Accepted)
                m_host.GetFileListController()->ChangeEntries(CDirRefTable({entry}),
                    [caption = dialog.GetCaption()](IDirEntry& each) { return each.SetCaption(caption); });
        });
    });
}
