#include "Products/Mirell/OptionsDialog/COptionsDlg.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TabOrder.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageHost.h"

#include <QScreen>
#include <QScrollArea>
#include <QStackedWidget>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int FullWidth = 900, PageWidth = 640, TreeWidth = 220, FullHeight = 560;

const OptionsPageInfo& InfoOf(OptionsPage id)
{
    return *std::ranges::find(OptionsPages(), id, &OptionsPageInfo::id);
}

RegKey KeyOf(const COptions& options)
{
    return {RegRoot::User, options.GetKeyPath()};
}

void Run(IBrowser& frame, OptionsPage page, COptionsDlg::Extent extent)
{
    const OptionsPage usual = dynamic_cast<IManageHost*>(&frame) ? OptionsPage::ManageMode : OptionsPage::ViewMode;
    const QPointer<QWidget> window = frame.GetFrameWnd();
    const QPointer dialog = new COptionsDlg(window, *frame.GetOptions(), &frame, page, usual, extent);
    dialog->exec();
    if (!dialog) // it went with its window
        return;
    const OptionsChange change = dialog->GetChange();
    delete dialog;
    if (change.isAnything)
        BroadcastOptionsChange(change);
    if (change.needsRestart && Application()
        && MirellMessageBox(window, Str(22937, "MirellDesk has to restart to apply the changes."),
               MessageButtons::OkCancel, MessageIcon::Information, {.action = Str(222215, "Restart")})
            == MessageAnswer::Ok)
        Application()->Restart();
}

} // namespace

void ShowOptions(IBrowser& frame, OptionsPage page)
{
    Run(frame, page, COptionsDlg::Extent::AllPages);
}

void ShowOptionsPage(IBrowser& frame, OptionsPage page)
{
    Run(frame, page, COptionsDlg::Extent::OnePage);
}

OptionsChange SaveOptionsPages(COptions& options, const std::vector<COptionsDlgTemplate*>& pages, bool wasReset)
{
    COptions changes(options.GetKeyPath());
    options.SaveAll(); // what this window has of its own is what the pages began with
    if (wasReset)
        changes.RestoreDefaults();
    for (const COptionsDlgTemplate* page : pages) {
        page->SaveToOptions(changes, wasReset);
        // The store may have the new value already, from another window; then nothing would be handed here.
        page->SaveToOptions(options, false);
    }
    changes.HandChangesToAll();

    OptionsChange change;
    change.wasReset = wasReset;
    for (const COptionsDlgTemplate* page : pages)
        page->AddChangeMask(change);
    return change;
}

COptionsDlg::COptionsDlg(
    QWidget* owner, COptions& options, IBrowser* browser, OptionsPage start, OptionsPage usual, Extent extent)
    : CMirellDialog(owner, Str(extent == Extent::OnePage ? InfoOf(start).title : TextId(4135, "Options")),
        extent == Extent::OnePage ? PageWidth : FullWidth)
    , m_options(options)
    , m_pBrowser(browser)
    , m_extent(extent)
    , m_tree(new QTreeWidget)
    , m_title(Heading({}))
    , m_stack(new QStackedWidget)
{
    m_tree->setHeaderHidden(true);
    m_tree->setFrameShape(QFrame::NoFrame);
    FixTextWidth(m_tree, TreeWidth);
    m_tree->setAccessibleName(Str(222216, "Pages"));
    m_entries.reserve(OptionsPages().size());
    for (const OptionsPageInfo& info : OptionsPages()) {
        if (!info.IsOffered() || (extent == Extent::OnePage && info.id != start))
            continue;
        const Entry* parent = Find(info.parent);
        auto* item = new QTreeWidgetItem(parent ? parent->item : m_tree->invisibleRootItem(), {Str(info.title)});
        m_entries.push_back({&info, item});
    }
    m_tree->expandAll();

    QFont large = m_title->font();
    large.setPixelSize(QFontInfo(large).pixelSize() * 4 / 3);
    m_title->setFont(large);
    auto* right = new QVBoxLayout;
    right->addWidget(m_title);
    right->addWidget(m_stack, 1);
    auto* both = new QHBoxLayout;
    both->setSpacing(Look::GroupGap);
    both->addWidget(m_tree);
    both->addLayout(right, 1);
    Body()->addLayout(both, 1);
    m_tree->setHidden(extent == Extent::OnePage);
    m_title->setHidden(extent == Extent::OnePage);
    if (extent == Extent::AllPages)
        m_tree->setMinimumHeight(std::min(FullHeight, screen()->availableGeometry().height() * 3 / 4));
    AddButtons();

    for (const OptionsPage id : {start, OptionsPage(KeyOf(options).GetDWORD(u"LastOptionPage"_s, 0)), usual})
        if (Entry* entry = Find(id); entry && !m_pCurrent)
            Select(*entry);
    if (!m_pCurrent && !m_entries.empty())
        Select(m_entries.front());
    // Queued: a question must not open in the middle of the tree's own click.
    connect(
        m_tree, &QTreeWidget::currentItemChanged, this, [this] { OnItemChosen(m_tree->currentItem()); },
        Qt::QueuedConnection);
}

void COptionsDlg::AddButtons()
{
    QToolButton* help = IconButton(u"question-circle"_s, Str(222217, "Help"));
    QPushButton *reset = PushButton(Str(222218, "Reset all…")), *cancel = PushButton(Str(222219, "Cancel"));
    QPushButton* save = PushButton(Str(222220, "Save"), ButtonKind::Default);
    SetButtons({help, reset, nullptr, cancel, save});
    reset->setVisible(m_extent == Extent::AllPages);
    connect(help, &QToolButton::clicked, this,
        [this] { ShowHelp(m_pCurrent ? m_pCurrent->info->helpTopic : Topic::Contents); });
    connect(reset, &QPushButton::clicked, this, &COptionsDlg::AskToReset);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(save, &QPushButton::clicked, this, &QDialog::accept);
}

COptionsDlg::Entry* COptionsDlg::Find(OptionsPage id)
{
    const auto found = std::ranges::find(m_entries, id, [](const Entry& entry) { return entry.info->id; });
    return found == m_entries.end() ? nullptr : &*found;
}

void COptionsDlg::Make(Entry& entry)
{
    if (entry.page)
        return;
    entry.page = new COptionsDlgTemplate(m_options, m_pBrowser, entry.info->changeBits);
    entry.info->fill(*entry.page);
    static_cast<QBoxLayout*>(entry.page->layout())->addStretch();
    entry.holder = new QScrollArea;
    entry.holder->setFrameShape(QFrame::NoFrame);
    entry.holder->setFocusPolicy(Qt::NoFocus);
    entry.holder->setWidgetResizable(true);
    entry.holder->setWidget(entry.page);
    entry.holder->viewport()->setAutoFillBackground(false);
    entry.page->setAutoFillBackground(false);
    m_stack->addWidget(entry.holder);
    if (m_extent == Extent::OnePage)
        m_stack->setMinimumHeight(entry.page->sizeHint().height());

    // Tab goes from the tree through the page to the buttons, though the page was made last.
    PutNextInTabOrder(m_tree, *entry.page);
}

void COptionsDlg::Select(Entry& entry)
{
    Make(entry);
    m_pCurrent = &entry;
    m_tree->setCurrentItem(entry.item);
    m_title->setText(entry.item->text(0));
    m_stack->setCurrentWidget(entry.holder);
}

void COptionsDlg::OnItemChosen(QTreeWidgetItem* item)
{
    const auto chosen = std::ranges::find(m_entries, item, &Entry::item);
    if (chosen == m_entries.end() || &*chosen == m_pCurrent)
        return;
    m_tree->setCurrentItem(m_pCurrent->item);
    if (m_pCurrent->page->ValidatePage())
        Select(*chosen);
}

void COptionsDlg::AskToReset()
{
    const QString question = Str(1047, "Reset all options to their defaults?") + u'\n'
        + Str(222221,
            "Nothing changes before you save. If another catalog is open, the next start opens the default one again.");
    if (MirellMessageBox(
            this, question, MessageButtons::OkCancel, MessageIcon::Warning, {.action = Str(222222, "Reset all")})
        == MessageAnswer::Ok)
        ResetAll();
}

void COptionsDlg::ResetAll()
{
    m_wasReset = true;
    for (Entry& entry : m_entries) {
        Make(entry);
        entry.page->OnDefaults();
    }
}

// Only the page in sight can be wrong: none is left while it is.
void COptionsDlg::accept()
{
    if (m_pCurrent && !m_pCurrent->page->ValidatePage())
        return;
    Save();
    if (m_change.isAnything)
        TellIfNotStored();
    done(m_change.isAnything ? Accepted : Rejected);
}

void COptionsDlg::Save()
{
    std::vector<COptionsDlgTemplate*> pages;
    for (const Entry& entry : m_entries)
        if (entry.page)
            pages.push_back(entry.page);
    m_change = SaveOptionsPages(m_options, pages, m_wasReset);
}

// The changes hold in this run. A value that is new each time shows whether the store takes any.
void COptionsDlg::TellIfNotStored()
{
    if (KeyOf(m_options).SetQWORD(u"OptionsSaved"_s, uint64_t(QDateTime::currentMSecsSinceEpoch())) != RegResult::Done)
        MirellMessageBox(this,
            Str(222264,
                "The settings can't be stored in %1. Is the disk full, or the folder write-protected? Your "
                "changes hold until you close MirellDesk, and longer if they can be stored by then.")
                .arg(ToDisplayName(GetKnownFolder(KnownFolder::Settings))));
}

void COptionsDlg::done(int result)
{
    if (m_pCurrent && m_extent == Extent::AllPages) {
        KeyOf(m_options).SetDWORD(u"LastOptionPage"_s, uint32_t(m_pCurrent->info->id));
        KeyOf(m_options).SetString(u"LastOptionPageName"_s, m_title->text());
    }
    CMirellDialog::done(result);
}
