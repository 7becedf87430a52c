#include "Products/Mirell/Print/Dialog/CPrintDlg.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Print/Commands.h"
#include "Products/Mirell/Print/Dialog/CPrinterSettingsDlg.h"
#include "Products/Mirell/Print/Dialog/PrintGroups.h"
#include "Products/Mirell/Shell/OptionsChange.h"

#include <QEventLoop>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>
#include <QTabBar>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// Goes on without what can't be read.
class CSilentHost final : public IBatchHost {
public:
    BatchAnswer Ask(const QString& what, const BatchQuestion& /*question*/) override
    {
        leftOut << what;
        return BatchAnswer::Yes;
    }

    QStringList leftOut;
};

const QString s_placeValue = u"DlgPosSize"_s;

QString TitleOf(PrintFormat format)
{
    return format == PrintFormat::OutputContactSheet ? Str(13373, "Create a contact sheet")
        : format == PrintFormat::PrintContactSheet   ? Str(13374, "Print a contact sheet")
                                                     : Str(13375, "Print");
}

} // namespace

CPrintDlg::CPrintDlg(const PrintJobInfo& job, CPrintImages images, LockedRefPtr<CColorMgtOptions> colours)
    : CMirellDialog(job.owner, {}, 1180)
    , m_store(job.launch == PrintLaunch::SheetFiles)
    , m_session(job, std::move(images), m_store)
    , m_colours(std::move(colours))
    , m_preview(new CPrintPreview(m_session.images, m_colours))
    , m_tabs(new QTabBar)
    , m_columns(new QStackedWidget)
{
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    LoadSettings();
    Body()->setContentsMargins({});
    Body()->setSpacing(0);
    auto* columns = new QHBoxLayout;
    columns->setSpacing(0);
    columns->addWidget(MakeLeft());
    columns->addWidget(MakeMiddle(), 1);
    columns->addWidget(MakeRight());
    Body()->addLayout(columns, 1);
    SetUpButtons();
    resize(1180, 780);
    RestoreDialogPlace(*this, {RegRoot::User, GetPlaceKey()}, s_placeValue);

    connect(&m_session, &CPrintSession::Changed, this, &CPrintDlg::OnChanged);
    connect(m_preview, &CPrintPreview::LaidOut, this, &CPrintDlg::OnLaidOut);
    OnChanged();
}

QString CPrintDlg::GetPlaceKey() const
{
    return IsForFiles() ? m_store.GetKeyPath() + u"\\OutputContactSheet"_s : m_store.GetKeyPath();
}

void CPrintDlg::LoadSettings()
{
    PrintSetup& setup = m_session.setup;
    m_session.isMetric = QLocale().measurementSystem() != QLocale::ImperialUSSystem;
    setup.page = m_store.LoadFullPage();
    setup.sheet = m_store.LoadSheet();
    setup.adjustments = IsForFiles() ? PrintAdjustments() : m_store.LoadAdjustments();
    setup.format
        = m_session.job.launch == PrintLaunch::Choose ? m_store.LoadFormat() : PrintFormat(m_session.job.launch);
    const RegKey key(RegRoot::User, m_store.GetKeyPath() + u"\\ColorManagement"_s);
    CPrintColorManagementOptions& colours = setup.colours;
    colours.mode = PrintColorMode(std::min(key.GetDWORD(u"Color Management Mode"_s, 1), 1U));
    colours.usesExif22 = key.GetDWORD(u"Use EXIF 2.2"_s, 0);
    colours.gamutWarning = key.GetDWORD(u"Gamut Warning Enabled"_s, 0);
    if (m_colours) {
        const auto options = m_colours.Lock();
        colours.softProof = key.GetDWORD(u"Soft Proof Enabled"_s, options->IsProofEnabled());
        colours.profile = options->GetProofProfile();
        colours.intent = std::clamp(options->GetProofIntent(), 0, 3);
    }
    if (IsForFiles() && setup.sheet.outputFile.isEmpty()) {
        const QString name = PathCombine(GetUsualFolder(), Str(13366, "Contact sheet"));
        setup.sheet.outputFile = name + u".jpg"_s;
        setup.sheet.imageMapFile = name + u".html"_s;
    }
}

// Where the first picture lies, unless that is an archive or a disc that can't be written.
QString CPrintDlg::GetUsualFolder() const
{
    const DirEntryRefCountPtr first = m_session.images.empty() ? nullptr : m_session.images.front()->GetEntry(),
                              folder = first ? first->GetParent() : nullptr;
    const QString path = folder && folder->IsFolder() ? folder->GetPath() : QString();
    const auto volume = path.isEmpty() || IsSilent(path) ? std::nullopt : FindVolume(path);
    return volume && !volume->isReadOnly ? path : GetKnownFolder(KnownFolder::Pictures);
}

void CPrintDlg::SaveSettings()
{
    const CRegistryTransaction together;
    const PrintSetup& setup = m_session.setup;
    if (setup.IsSheet())
        m_store.SaveSheet(setup.sheet);
    if (IsForFiles())
        return;
    m_store.Save(setup.page);
    m_store.Save(setup.adjustments);
    if (m_session.job.launch == PrintLaunch::Choose)
        m_store.SaveFormat(setup.format);
    SaveColours();
}

void CPrintDlg::SaveColours()
{
    const CPrintColorManagementOptions& colours = m_session.setup.colours;
    const RegKey key(RegRoot::User, m_store.GetKeyPath() + u"\\ColorManagement"_s);
    key.SetDWORD(u"Color Management Mode"_s, uint32_t(colours.mode));
    key.SetDWORD(u"Use EXIF 2.2"_s, colours.usesExif22);
    key.SetDWORD(u"Gamut Warning Enabled"_s, colours.gamutWarning);
    key.SetDWORD(u"Soft Proof Enabled"_s, colours.softProof);
    if (!m_colours || colours.mode != PrintColorMode::ByProgram)
        return;
    {
        const auto options = m_colours.Lock();
        if (options->GetProofProfile() == colours.profile && options->GetProofIntent() == colours.intent)
            return;
    }
    // The proofs of all windows are of this printer from now on.
    COptions changed;
    {
        const auto options = changed.Get<CColorMgtOptions>().Lock();
        options->SetProofProfile(colours.profile);
        options->SetProofIntent(colours.intent);
    }
    changed.HandChangesToAll();
    BroadcastOptionsChange({.mask = OptionsChanged::ColourPage});
}

QWidget* CPrintDlg::MakeLeft()
{
    constexpr int Width = 272;
    std::vector<CPropsGroup*> groups;
    if (m_session.job.launch == PrintLaunch::Choose)
        groups.push_back(MakeFormatGroup(m_session));
    if (!IsForFiles()) {
        groups.push_back(MakeSizeGroup(m_session));
        groups.push_back(MakeLayoutGroup(m_session));
    }
    const std::vector<CPropsGroup*> sheet = MakeSheetGroups(m_session);
    groups.insert(groups.end(), sheet.begin(), sheet.end());
    auto* column = new CPropsColumn;
    column->SetGroups(groups);
    FixTextWidth(column, Width);
    return column;
}

QWidget* CPrintDlg::MakeMiddle()
{
    auto* middle = new QWidget;
    auto* rows = new QVBoxLayout(middle);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_preview, 1);

    m_first = IconButton(u"chevron-bar-left"_s, Str(167102, "First page"));
    m_previous = IconButton(u"chevron-left"_s, Str(167103, "Previous page"));
    m_next = IconButton(u"chevron-right"_s, Str(167104, "Next page"));
    m_last = IconButton(u"chevron-bar-right"_s, Str(167105, "Last page"));
    m_pageText = new QLabel;
    auto* turn = new QHBoxLayout;
    turn->setContentsMargins(0, 6, 0, 6);
    turn->setSpacing(6);
    turn->addStretch();
    for (QWidget* part : std::initializer_list<QWidget*>{m_first, m_previous, m_pageText, m_next, m_last})
        turn->addWidget(part);
    turn->addStretch();
    rows->addLayout(turn);
    connect(m_first, &QToolButton::clicked, this, [this] { ShowPage(1); });
    connect(m_previous, &QToolButton::clicked, this, [this] { ShowPage(m_page - 1); });
    connect(m_next, &QToolButton::clicked, this, [this] { ShowPage(m_page + 1); });
    connect(m_last, &QToolButton::clicked, this, [this] { ShowPage(m_session.pageCount); });
    m_previous->setShortcut(QKeySequence(Qt::Key_PageUp));
    m_next->setShortcut(QKeySequence(Qt::Key_PageDown));
    return middle;
}

void CPrintDlg::AddTab(const QString& title, const std::vector<CPropsGroup*>& groups)
{
    auto* column = new CPropsColumn;
    column->SetGroups(groups);
    m_tabs->addTab(title);
    m_columns->addWidget(column);
}

QWidget* CPrintDlg::MakeRight()
{
    constexpr int Width = 324;
    auto* right = new QWidget;
    FixTextWidth(right, Width);
    auto* rows = new QVBoxLayout(right);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    m_tabs->setExpanding(true);
    m_tabs->setUsesScrollButtons(false);
    rows->addWidget(m_tabs);
    rows->addWidget(m_columns, 1);
    connect(m_tabs, &QTabBar::currentChanged, m_columns, &QStackedWidget::setCurrentIndex);

    std::vector<CPropsGroup*> texts = MakeTextGroups(m_session);
    if (IsForFiles()) {
        std::vector<CPropsGroup*> groups = MakeFileGroups(m_session, m_encoderOptions);
        groups.insert(groups.end(), texts.begin(), texts.end());
        AddTab(Str(13364, "Output"), groups);
        return right;
    }
    m_printer = new CPrinterSettingsDlg(m_session);
    auto* printer = new CPropsGroup(Str(13300, "Printer"), CPropsGroup::Style::Panel);
    printer->Body()->addWidget(m_printer);
    std::vector groups{printer, MakeColourGroup(m_session)};
    groups.insert(groups.end(), texts.begin(), texts.end());
    groups.push_back(m_printer->GetOptionsGroup()); // they come late: nothing below them moves
    AddTab(Str(13300, "Printer"), groups);
    AddTab(Str(13301, "Page"), MakePageGroups(m_session));
    AddTab(Str(167106, "Adjust"), {MakeAdjustGroup(m_session)});
    connect(m_printer, &CPrinterSettingsDlg::PrinterChanged, this, &CPrintDlg::UpdateAction);
    return right;
}

void CPrintDlg::SetUpButtons()
{
    QToolButton* help = IconButton(u"question-circle"_s, Str(26715, "Help"));
    QPushButton *reset = PushButton(Str(167107, "Reset")), *cancel = PushButton(Str(17421, "Cancel"));
    m_action = PushButton(IsForFiles() ? Str(13376, "C&reate") : Str(167108, "Print"), ButtonKind::Default);
    SetButtons({help, reset, nullptr, cancel, m_action});
    connect(help, &QToolButton::clicked, this, [this] { ShowHelp(IsForFiles() ? Topic::SheetFiles : Topic::Print); });
    connect(reset, &QPushButton::clicked, this, &CPrintDlg::Reset);
    connect(cancel, &QPushButton::clicked, this, &CPrintDlg::reject);
    connect(m_action, &QPushButton::clicked, this, &CPrintDlg::accept);
    reset->setVisible(true);
}

void CPrintDlg::ShowPage(int page)
{
    m_page = std::clamp(page, 1, std::max(m_session.pageCount, 1));
    m_preview->Show(m_session.setup, m_page);
}

void CPrintDlg::OnChanged()
{
    constexpr int PageTab = 1;
    setWindowTitle(TitleOf(m_session.setup.format));
    if (m_printer) // a layout says all that stands there
        m_tabs->setTabVisible(PageTab, m_session.setup.format != PrintFormat::Layout);
    m_preview->Show(m_session.setup, m_page);
}

void CPrintDlg::OnLaidOut(const CPrintPreview::Facts& facts)
{
    m_page = std::max(facts.page, 1);
    m_isLaidOut = true;
    m_session.pageCount = facts.pageCount;
    if (m_session.setup.IsSheet() && facts.mostColumns > 0 && facts.mostRows > 0) {
        m_session.mostColumns = facts.mostColumns;
        m_session.mostRows = facts.mostRows;
        m_session.setup.sheet.columns = std::min(m_session.setup.sheet.columns, facts.mostColumns);
        m_session.setup.sheet.rows = std::min(m_session.setup.sheet.rows, facts.mostRows);
    }
    m_pageText->setText(Str(13319, "Page %1 of %2").arg(facts.page).arg(facts.pageCount));
    for (QToolButton* back : {m_first, m_previous})
        back->setEnabled(facts.page > 1);
    for (QToolButton* on : {m_next, m_last})
        on->setEnabled(facts.page < facts.pageCount);
    UpdateAction();
    Q_EMIT m_session.LaidOut();
}

void CPrintDlg::UpdateAction()
{
    const ContactSheetSettings& sheet = m_session.setup.sheet;
    const bool hasTarget = IsForFiles()
        ? !sheet.outputFile.isEmpty() && (!sheet.hasImageMap || !sheet.imageMapFile.isEmpty())
        : m_printer->HasPrinter() && m_printer->IsReady();
    m_action->setEnabled(m_session.pageCount > 0 && hasTarget);
}

void CPrintDlg::Reset()
{
    PrintSetup& setup = m_session.setup;
    switch (setup.format) {
    case PrintFormat::FullPage: {
        FullPageSettings usual;
        usual.ownFormats = setup.page.ownFormats; // what people have made stays
        usual.printer = setup.page.printer;
        usual.options = setup.page.options;
        usual.lastLayout = setup.page.lastLayout;
        setup.page = usual;
        break;
    }
    case PrintFormat::PrintContactSheet:
        setup.sheet = {};
        break;
    case PrintFormat::OutputContactSheet: {
        constexpr double Pixels = 10;
        ContactSheetSettings usual = ContactSheetSettings::ForFiles();
        usual.xSpacing = usual.ySpacing = usual.xFrame = usual.yFrame = Pixels;
        usual.outputFormat = setup.sheet.outputFormat;
        usual.outputFile = setup.sheet.outputFile;
        usual.imageMapFile = setup.sheet.imageMapFile;
        setup.sheet = usual;
        break;
    }
    case PrintFormat::Layout:
        setup.layoutCopies = 1;
        break;
    }
    setup.copies = 1;
    m_session.Touch();
}

void CPrintDlg::accept()
{
    if (IsForFiles() ? WriteFiles() : PrintOnPaper(false)) {
        StoreDialogPlace(*this, {RegRoot::User, GetPlaceKey()}, s_placeValue);
        CMirellDialog::accept();
    } else
        activateWindow(); // a question and the progress window go at once, and take the keyboard along
}

void CPrintDlg::reject()
{
    StoreDialogPlace(*this, {RegRoot::User, GetPlaceKey()}, s_placeValue);
    FullPageSettings stored = m_store.LoadFullPage();
    if (!IsForFiles() && stored.ownFormats != m_session.setup.page.ownFormats) { // sizes that were made stay
        constexpr qsizetype FirstOwn = FullPageSettings::FitPage;                // row of the list
        const QString last = stored.ownFormats.split(u'|').value(stored.lastFormat - FirstOwn);
        stored.ownFormats = m_session.setup.page.ownFormats;
        if (stored.lastFormat >= FirstOwn) { // without a removed one, the row means another size
            const qsizetype own = stored.ownFormats.split(u'|').indexOf(last);
            stored.lastFormat = own < 0 ? -1 : int(FirstOwn + own);
        }
        m_store.Save(stored);
    }
    CMirellDialog::reject();
}

bool CPrintDlg::PrintOnPaper(bool isSilent)
{
    const std::optional<PageRange> range = m_printer->GetRange();
    if (!range)
        return false;
    const PrintTicket ticket = m_printer->GetTicket();
    m_session.setup.page.printer = QString::fromStdString(ticket.queue);
    SaveSettings();
    bool isCancelled = false;
    QString problem;
    const auto work = [&](IBatchHost& host) {
        const CPrintPages pages(m_session.setup, m_session.images);
        const Result<> printed = PrintPages(pages, *range, ticket, host);
        isCancelled = !printed && printed.error().code == PrintWasCancelled;
        if (!printed && !isCancelled) {
            const QString reason = QString::fromStdString(printed.error().message);
            problem = printed.error().code == EINPROGRESS ? reason
                                                          : Str(167109, "The pictures weren't printed: %1").arg(reason);
        }
        return BatchReport();
    };
    if (isSilent) {
        const auto silently = [&](MP_Callbacks& /*progress*/) {
            CSilentHost host;
            work(host);
            constexpr qsizetype MostNames = 9;
            host.leftOut.removeDuplicates(); // of a picture with copies or pages
            if (host.leftOut.size() > MostNames)
                host.leftOut = host.leftOut.first(MostNames) << u"…"_s;
            if (problem.isEmpty() && !host.leftOut.isEmpty())
                problem
                    = Str(266054, "These pictures can't be read and were left out:") + u'\n' + host.leftOut.join(u'\n');
            return true;
        };
        // The windows of a copy that runs already live on meanwhile, and see nothing of it.
        (void)CMirellMarqueeProgressDialog::Run(nullptr, {.work = silently, .showDelayMs = INT_MAX});
    } else {
        (void)RunWithProgress(this, Str(13331, "Printing"), work);
    }
    if (!problem.isEmpty()) {
        m_printer->LookAgain(); // it may have gone
        TellProblem(problem);
    }
    return problem.isEmpty() && !isCancelled;
}

void CPrintDlg::TellProblem(const QString& problem)
{
    MirellMessageBox(
        isVisible() ? this : nullptr, problem, MessageButtons::Ok, MessageIcon::Error, {.title = Str(13354, "Print")});
}

bool CPrintDlg::MatchExtension()
{
    ContactSheetSettings& sheet = m_session.setup.sheet;
    const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(sheet.outputFormat);
    if (!format || std::ranges::any_of(format->extensions, [&](const QString& extension) {
            return PathHasExtension(sheet.outputFile, extension);
        }))
        return true;
    const MessageAnswer answer = MirellMessageBox(this,
        Str(13372, "The file name doesn't end with the extension of the chosen format. Change the extension?"),
        MessageButtons::YesNoCancel, MessageIcon::Question, {.title = Str(13370, "Create a contact sheet")});
    if (answer == MessageAnswer::Yes) {
        sheet.outputFile = GiveSheetExtension(sheet.outputFile, format->extensions.value(0));
        m_session.Touch();
    }
    return answer == MessageAnswer::Yes || answer == MessageAnswer::No;
}

bool CPrintDlg::WriteFiles()
{
    for (QString* path : {&m_session.setup.sheet.outputFile, &m_session.setup.sheet.imageMapFile}) {
        *path = ExpandHome(*path);
        if (!path->isEmpty() && !path->startsWith(u'/'))
            *path = PathCombine(GetUsualFolder(), *path);
    }
    if (!MatchExtension() || !AwaitTarget(this, windowTitle(), GetParentPath(m_session.setup.sheet.outputFile)))
        return false;
    SaveSettings();
    QStringList written;
    QString problem;
    (void)RunWithProgress(this, Str(13367, "Creating the contact sheet…"), [&](IBatchHost& host) {
        const CPrintPages pages(m_session.setup, m_session.images);
        const Result<QStringList> result = WriteSheetFiles(pages, m_encoderOptions, host);
        written = result.value_or(QStringList());
        if (!result && result.error().code != PrintWasCancelled)
            problem = QString::fromStdString(result.error().message);
        return BatchReport();
    });
    if (!problem.isEmpty())
        MirellMessageBox(
            this, problem, MessageButtons::Ok, MessageIcon::Error, {.title = Str(13370, "Create a contact sheet")});
    if (written.isEmpty())
        return false; // whoever replaces nothing chooses another name
    Q_EMIT m_session.Written();
    TellWhere(written);
    return true;
}

// They may lie in another folder than the one that is shown.
void CPrintDlg::TellWhere(const QStringList& files) const
{
    const QString folder = ToDisplayName(GetParentPath(files.front()));
    if (auto* const frame = qobject_cast<CModeFrameWnd*>(m_session.job.owner))
        frame->StatusBar()->ShowNotice(files.size() == 1
                ? Str(265141, "“%1” is in the folder “%2”.").arg(ToDisplayName(GetFileNamePart(files.front())), folder)
                : Str(265142, "%1 new files are in the folder “%2”.").arg(files.size()).arg(folder));
}

bool CPrintDlg::PrintSilently()
{
    const auto isReady = [this] { return m_printer->IsReady() && m_isLaidOut; };
    if (!isReady()) {
        QEventLoop wait;
        const auto look = [&] {
            if (isReady())
                wait.quit();
        };
        connect(m_printer, &CPrinterSettingsDlg::PrinterChanged, &wait, look);
        connect(&m_session, &CPrintSession::LaidOut, &wait, look);
        wait.exec();
    }
    const QString problem = !m_printer->HasPrinter() ? Str(13357, "No printer is available.")
        : m_session.pageCount == 0                   ? Str(13395, "The pictures don't fit on the page.")
                                                     : QString();
    if (!problem.isEmpty())
        TellProblem(problem);
    return problem.isEmpty() && PrintOnPaper(true);
}
