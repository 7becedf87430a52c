#include "Products/Mirell/Burn/Burning/CBurnWizard.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/CBurnBasketOptions.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/ThemeLib/Wizard/CResultPage.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Burn/Commands.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QScopeGuard>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr qsizetype LongestLabel = 32; // of ISO 9660
constexpr int MostNamed = 8;

QString FromField(const QLineEdit& field)
{
    return orv::FromTypedPath(orv::ExpandHome(field.text().trimmed()));
}

QString ListNames(const QStringList& paths)
{
    QStringList names;
    for (const QString& path : paths.first(std::min<qsizetype>(paths.size(), MostNamed)))
        names << orv::ToDisplayName(path);
    if (paths.size() > MostNamed)
        names << u"…"_s;
    return names.join(u'\n');
}

} // namespace

CBurnWizard::CBurnWizard(QWidget* owner, CDataManager& data, orv::COptions& options, CBurnBasket& basket)
    : CMirellWizard(owner, Str(227810, "Burn a disc"), {640, 480})
    , m_data(data)
    , m_options(options)
    , m_content(basket.GetRoot())
    , m_discSize(basket.GetDiscSize())
{
    AddWelcomePage();
    AddTargetPage();
    AddWorkPage();
    AddResultPage();
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::BurnBasket); });
    AddSideButton(help);
}

CBurnWizard::~CBurnWizard()
{
    m_port.Close();
}

bool CBurnWizard::IsBurning() const
{
    return m_work->IsRunning();
}

void CBurnWizard::AddWelcomePage()
{
    auto* const skip = new QCheckBox(Str(227811, "Don't show this page again"));
    const bool isWanted = m_options.Get<orv::CBurnBasketOptions>()->burnBasketShowWelcomePage;
    auto* const page = AddPage(new CAskingPage(Str(227812, "Welcome"),
        {.isWanted = [isWanted] { return isWanted; },
            .onNext =
                [this, skip] {
                    m_options.Get<orv::CBurnBasketOptions>().Lock()->burnBasketShowWelcomePage = !skip->isChecked();
                    return true;
                }}));
    page->SetWatermark(u"disc"_s);
    page->Body()->addWidget(Heading(Str(227810, "Burn a disc")));
    auto* const text
        = Note(Str(227813, "The files of the burn basket go onto a disc, or into an image file that can be"));
    text->setWordWrap(true);
    page->Body()->addWidget(text);
    page->Body()->addStretch();
    page->Body()->addWidget(skip);
}

void CBurnWizard::AddTargetPage()
{
    auto* const page = AddPage(new CAskingPage(Str(227814, "Disc"),
        {.isComplete = [this] { return m_where->currentIndex() > 0 || !m_image->text().trimmed().isEmpty(); },
            .onNext = [this] { return CheckTarget(); }}));
    page->SetAction(Str(227815, "Burn"));
    auto* const form = new CFormPage;
    m_where = new QComboBox;
    m_where->addItem(Str(227816, "Image file"));
    form->AddRow(Str(227817, "Write to"), m_where);
    m_image = new QLineEdit(orv::ToDisplayName(
        orv::PathCombine(m_options.Get<orv::CBurnBasketOptions>()->burnBasketLoadSaveFolder, u"Pictures.iso"_s)));
    auto* const browse = PushButton(Str(227818, "Browse…"));
    m_imageRow = WithButton(m_image, browse);
    form->AddRow(Str(227819, "File"), m_imageRow);
    m_label = new QLineEdit(QLocale::c().toString(QDate::currentDate(), u"'Pictures' yyyy-MM-dd"_s));
    m_label->setMaxLength(LongestLabel);
    form->AddRow(Str(227820, "Name of the disc"), m_label);
    m_speed = new QComboBox;
    m_speed->addItem(Str(227821, "As fast as possible"), 0);
    for (const int speed : {2, 4, 8, 16})
        m_speed->addItem(u"%1×"_s.arg(speed), speed);
    form->AddRow(Str(227822, "Speed"), m_speed);
    const auto options = m_options.Get<orv::CBurnBasketOptions>();
    m_withCatalog
        = form->AddCheck(Str(227823, "Add ratings, keywords and thumbnails as a catalog"), options->includeCatalog);
    m_withCompanions = form->AddCheck(Str(227824, "Add the sidecars, originals and sound notes of the pictures"), true);
    m_leavesOpen = form->AddCheck(Str(227825, "Leave the disc open, so that more can be added later"), true);
    m_verifies = form->AddCheck(Str(227826, "Read everything back and compare it"), true);
    page->Body()->addWidget(form);
    page->Body()->addStretch();
    connect(m_where, &QComboBox::currentIndexChanged, this, &CBurnWizard::ShowTarget);
    for (QLineEdit* const field : {m_image, m_label})
        connect(field, &QLineEdit::textChanged, page, &CMirellPropertyPage::Changed);
    connect(m_where, &QComboBox::currentIndexChanged, page, &CMirellPropertyPage::Changed);
    connect(browse, &QPushButton::clicked, this, &CBurnWizard::BrowseForImage);
    ShowTarget();
    LookForDrives();
}

void CBurnWizard::LookForDrives()
{
    m_threads.Start(u"Look for burners"_s, [this, port = m_port](auto&) {
        port.Post([this, drives = FindBurnDrives()] {
            m_drives = drives;
            for (const BurnDrive& drive : drives)
                m_where->addItem(u"%1  (%2)"_s.arg(drive.name, drive.address));
            if (!drives.empty() && GetActivePage() != m_work)
                m_where->setCurrentIndex(1);
        });
    });
}

void CBurnWizard::ShowTarget()
{
    const bool isImage = m_where->currentIndex() <= 0;
    m_imageRow->setEnabled(isImage);
    m_speed->setEnabled(!isImage);
}

void CBurnWizard::BrowseForImage()
{
    const QString chosen = orv::BrowseForNewFile(this,
        {.title = Str(227827, "Choose the image file"),
            .kinds = Str(227828, "Disc images") + u" (*.iso)"_s,
            .path = FromField(*m_image),
            .extension = u"iso"_s,
            .isReplacedLater = true});
    if (!chosen.isEmpty())
        m_image->setText(orv::ToDisplayName(chosen));
}

bool CBurnWizard::CheckTarget()
{
    const int drive = m_where->currentIndex() - 1;
    m_target = {.drive = drive >= 0 ? m_drives[static_cast<size_t>(drive)].address : QString(),
        .image = FromField(*m_image),
        .label = m_label->text().trimmed(),
        .speedKB = m_speed->currentData().toInt() * 1385, // of a DVD; drives round it to what they can
        .leavesOpen = m_leavesOpen->isChecked(),
        .verifies = m_verifies->isChecked(),
        .withCatalog = m_withCatalog->isChecked(),
        .workFolder = m_options.Get<orv::CBurnBasketOptions>()->burnBasketTempFolder};
    m_companions = m_withCompanions->isChecked() ? Companions::ComeAlong : Companions::StayHere;
    m_options.Get<orv::CBurnBasketOptions>().Lock()->includeCatalog = m_target.withCatalog;
    if (drive >= 0)
        return true;
    if (!m_target.image.endsWith(u".iso"_s, Qt::CaseInsensitive))
        m_target.image += u".iso"_s;
    const QString folder = orv::GetParentPath(m_target.image);
    if (!AwaitTarget(this, windowTitle(), folder))
        return false;
    if (folder.startsWith(u'/') && !orv::FileExists(folder)) { // as the one for documents, which is proposed
        if (MirellMessageBox(this,
                Str(10339, "The folder “%1” doesn't exist. Create it?").arg(orv::ToDisplayName(folder)),
                MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(133017, "Create")})
            != MessageAnswer::Ok)
            return false;
        static_cast<void>(orv::CreateFolders(folder, &m_madeFolders)); // what follows tells when it can't be
    }
    if (!m_target.image.startsWith(u'/') || !orv::IsFolder(folder) || !orv::IsFolderWritable(folder)
        || orv::IsFolder(m_target.image)) {
        MirellMessageBox(this,
            Str(227829, "Nothing can be written to “%1”. Choose another folder.").arg(orv::ToDisplayName(folder)));
        return false;
    }
    if (!orv::FileExists(m_target.image))
        return true;
    switch (MirellMessageBox(this,
        Str(227830, "“%1” is there already. Add the files to what it holds, or replace it?")
            .arg(orv::GetFileNamePart(m_target.image)),
        MessageButtons::YesNoCancel, MessageIcon::Question,
        {.action = Str(227831, "Add"), .refusal = Str(227832, "Replace")})) {
    case MessageAnswer::Yes:
        m_target.addsSession = true;
        return true;
    case MessageAnswer::No:
        return true;
    default:
        return false;
    }
}

void CBurnWizard::AddWorkPage()
{
    m_work = AddPage(new CWorkPage(Str(227833, "Burning"),
        {Str(227834, "Looking at the files"), Str(227835, "Making the catalog for the disc"),
            Str(227836, "Preparing the files"), Str(227837, "Writing"), Str(227838, "Comparing")}));
    m_work->SetWork([this](CWorkPage::Host& host) {
        std::stop_source quit;
        const auto tidy = qScopeGuard([made = std::exchange(m_madeFolders, {})] { // unless the image has come
            for (auto folder = made.crbegin(); folder != made.crend(); ++folder)
                static_cast<void>(orv::DeleteEmptyFolder(*folder));
        });
        m_report = {.wasCancelled = true};
        if (!host.OnProgress(0, 0))
            return;
        const BurnPlan plan = MakeBurnPlan(m_content, m_companions, quit.get_token());
        if (host.OnProgress(0, 1) && CheckPlan(plan, host.Port()) && CheckMedium(plan, host.Port()))
            m_report = RunBurn(m_data, plan, m_target,
                [&](BurnStep step, double part) { return host.OnProgress(static_cast<int>(step) + 1, part); });
    });
}

bool CBurnWizard::AskInWindow(const orv::UiPort& port, const QString& question, const QString& action)
{
    bool agrees = false;
    port.Ask([&] {
        agrees = MirellMessageBox(this, question, MessageButtons::OkCancel, MessageIcon::Warning,
                     {.action = action, .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok;
    });
    return agrees;
}

bool CBurnWizard::CheckPlan(const BurnPlan& plan, const orv::UiPort& port)
{
    if (!plan.missing.isEmpty()
        && !AskInWindow(port,
            Str(227850, "These files and folders couldn't be found or read").arg(ListNames(plan.missing)),
            Str(227851, "Burn the others")))
        return false;
    if (!m_target.drive.isEmpty())
        return true; // the medium itself tells
    const auto space = orv::GetDiskSpace(orv::GetParentPath(m_target.image));
    if (space && space->free < plan.bytes) {
        port.Ask([&] {
            MirellMessageBox(this,
                Str(227852, "The image needs %1, but only %2 are free there. Choose another folder.")
                    .arg(orv::FormatByteSize(plan.bytes), orv::FormatByteSize(space->free)));
        });
        return false;
    }
    return plan.bytes <= GetDiscBytes(m_discSize)
        || AskInWindow(port,
            Str(227853, "The files need %1, which is more than a disc of the chosen size holds (%2).")
                .arg(orv::FormatByteSize(plan.bytes), GetDiscSizeName(m_discSize)),
            Str(227854, "Write the image anyway"));
}

bool CBurnWizard::CheckMedium(const BurnPlan& plan, const orv::UiPort& port)
{
    while (!m_target.drive.isEmpty()) {
        using enum BurnMedium::State;
        const auto medium = LookAtMedium(m_target.drive);
        const bool isErasable = medium && medium->state == Closed && medium->CanBeErased();
        if (isErasable) {
            m_target.erases = AskInWindow(
                port, Str(227855, "The disc is full or closed. Erase everything that is on it?"), Str(227856, "Erase"));
            return m_target.erases;
        }
        const bool hasRoom = medium && (medium->state == Blank || medium->state == Appendable);
        if (hasRoom && medium->freeBytes >= plan.bytes)
            return true;
        bool triesAgain = false;
        const QString problem = hasRoom
            ? Str(227857, "The files need %1, but the disc has only %2 left. Put in another one.")
                  .arg(orv::FormatByteSize(plan.bytes), orv::FormatByteSize(medium->freeBytes))
            : Str(227858, "Put a disc into the drive that can be written to.");
        port.Ask([&] {
            triesAgain = MirellMessageBox(this, problem, MessageButtons::RetryCancel, MessageIcon::Information)
                == MessageAnswer::Retry;
        });
        if (!triesAgain)
            return false;
    }
    return true;
}

void CBurnWizard::AddResultPage()
{
    auto* const page = AddPage(new CResultPage(m_work->GetStep(), [this] {
        CResultPage::Result result{.heading = m_report.isDone ? Str(227860, "The disc is ready")
                : m_report.wasCancelled                       ? Str(227861, "Burning was stopped")
                                                              : Str(227862, "The disc wasn't finished")};
        if (!m_report.failure.isEmpty())
            result.details << m_report.failure;
        if (m_report.isDone && m_target.verifies)
            result.details << Str(227863, "All files were read back and are equal.");
        if (m_report.isDone && m_report.before.renamed > 0)
            result.details << Str(
                227865, "Other files on the disc had these names already, so this many got a number: %1")
                                  .arg(orv::FormatNumberForLocale(m_report.before.renamed));
        if (m_report.isDone && m_report.before.there > 0)
            result.details << Str(227866, "Files that the disc had already: %1")
                                  .arg(orv::FormatNumberForLocale(m_report.before.there));
        if (m_report.isDone && m_target.drive.isEmpty())
            result.links.emplace_back(Str(227864, "Show the image file"), orv::GetParentPath(m_target.image));
        for (const QString& path : m_report.damaged)
            result.files << orv::ToDisplayName(path);
        result.canGoBack = !m_report.isDone;
        return result;
    }));
    m_work->SetWanted([this, page] { return GetActivePage() != page; }); // Back leads to what was asked
}
