#include "Products/Mirell/Import/Dialog/CImportDialog.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Import/Commands.h"
#include "Products/Mirell/Import/Dialog/CImportFilter.h"
#include "Products/Mirell/Import/Dialog/CImportFLController.h"
#include "Products/Mirell/Import/Dialog/CImportOptionsPane.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr QSize UsualSize(1180, 760);
constexpr int OptionsWidth = 348, HeadHeight = 56;
const QString s_placement = u"ImportWindowPlacement"_s;

orv::RegKey SettingsKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

} // namespace

CImportDialog::CImportDialog(QWidget* owner, FoundForImport found, const PlaceholderStyle& placeholders)
    : CMirellDialog(owner, Str(263080, "Import"), UsualSize.width())
    , m_data(found.data)
    , m_source(std::move(found.source))
    , m_controller(std::move(found.controller))
    , m_placeholders(placeholders)
    , m_choice(std::move(found.items))
    , m_list(new CImportFLController(m_choice))
    , m_options(new CImportOptionsPane(m_data, m_source, placeholders))
    , m_sum(Note({}))
    , m_import(PushButton(Str(263080, "Import"), ButtonKind::Default))
{
    auto* left = new QVBoxLayout;
    left->setSpacing(0);
    left->addWidget(MakeHead());
    left->addWidget(m_list, 1);
    auto* all = new QHBoxLayout;
    all->setSpacing(0);
    all->addLayout(left, 1);
    all->addWidget(m_options);
    FixTextWidth(m_options, OptionsWidth);
    Body()->setContentsMargins({});
    Body()->addLayout(all, 1);

    m_sum->setWordWrap(false);
    QToolButton* help = IconButton(u"question-circle"_s, Str(26715, "Help"));
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    SetButtons({help, m_sum, nullptr, cancel, m_import});
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::Import); });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(m_import, &QPushButton::clicked, this, &QDialog::accept);
    connect(&m_choice, &CImportChoice::Changed, this, &CImportDialog::ShowChoice);
    connect(m_list, &GroupingListView::SelectionChanged, this, &CImportDialog::ShowChoice);

    resize(UsualSize);
    RestoreDialogPlace(*this, SettingsKey(), s_placement);
    if (found.card)
        m_options->Begin(*found.card);
    if (found.card && found.card->letsChoose)
        m_choice.Choose(CImportChoice::Which::None);
    ShowChoice();
    m_list->setFocus();
}

CImportDialog::~CImportDialog()
{
    StoreDialogPlace(*this, SettingsKey(), s_placement);
}

QWidget* CImportDialog::MakeHead()
{
    auto* head = new QWidget;
    head->setFixedHeight(HeadHeight);
    auto* row = new QHBoxLayout(head);
    row->setContentsMargins(Look::PaneMargin + Look::Step, 0, Look::PaneMargin, 0);
    row->setSpacing(8);
    auto* title = new CMirellLabel(Str(21534, "Import from %1").arg(m_source.name));
    title->setFont(Look::Title());
    title->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a card may have a long name
    m_which = new QComboBox;
    m_which->addItems({Str(31075, "New files"), Str(31076, "All files"), Str(31077, "No files")});
    m_which->setPlaceholderText(Str(263081, "My choice"));
    m_which->setMinimumWidth(100);
    auto* choose = new QLabel(Str(263082, "Choose"));
    choose->setBuddy(m_which);
    m_which->setAccessibleName(choose->text());
    m_onlyChosen = IconButton(u"check2-square"_s, Str(263083, "Show only the chosen ones"));
    m_onlyChosen->setCheckable(true);
    row->addWidget(title, 1);
    row->addWidget(choose);
    row->addWidget(m_which);
    row->addWidget(new CImportFilter(m_choice, m_placeholders.dates));
    row->addWidget(m_onlyChosen);
    connect(m_which, &QComboBox::activated, this, [this](int which) { m_choice.Choose(CImportChoice::Which(which)); });
    connect(m_onlyChosen, &QToolButton::toggled, m_list, &CImportFLController::ShowOnlyChosen);
    return head;
}

void CImportDialog::ShowChoice()
{
    const auto which = m_choice.GetWhich();
    m_which->setCurrentIndex(which ? int(*which) : -1);
    const int chosen = m_choice.GetChosenCount();
    m_sum->setText(
        Str(263084, "%1, %2")
            .arg(Str(29807, "%1 of %2 files selected")
                     .arg(orv::FormatNumberForLocale(chosen), orv::FormatNumberForLocale(m_choice.GetCount())),
                orv::FormatByteSize(m_choice.GetChosenBytes())));
    m_import->setEnabled(chosen > 0);
    m_onlyChosen->setEnabled(chosen > 0 || m_onlyChosen->isChecked());
    const int sample = m_list->GetSample();
    m_options->SetSample(sample < 0 ? nullptr : &m_choice.GetItems()[size_t(sample)]);
}

std::shared_ptr<CImportSession> CImportDialog::MakeSession() const
{
    auto session = std::make_shared<CImportSession>(m_data);
    session->source = m_source;
    session->controller = m_controller;
    session->items = m_choice.GetChosen();
    session->settings = m_options->GetSettings();
    const orv::TRenameTemplate names = m_options->GetTemplate();
    session->namePattern = names.text;
    session->keepsFilmNames = names.skipVideo;
    session->placeholders = m_placeholders;
    return session;
}

// A folder that was chosen once, and isn't there any more, may lie on a drive that is away. Made anew it would be on
// this computer's own disk, and out of sight when the drive is back in its place.
bool CImportDialog::MayMakeMissingFolders(const ImportSettings& settings)
{
    QStringList missing;
    const auto mayBeAway = [](const QString& folder) {
        const bool isFirst = folder == orv::GetKnownFolder(orv::KnownFolder::Pictures) // of a new user
            && orv::IsFolder(orv::GetParentPath(folder));
        return (!isFirst && !orv::IsFolder(folder)) || !orv::FindEmptyMountPoint(folder).isEmpty();
    };
    const auto look = [&](auto&) {
        for (const QString& folder : {settings.destination, settings.keepsBackup ? settings.backup : QString()})
            if (!folder.isEmpty() && mayBeAway(folder))
                missing << folder;
        return true;
    };
    if (CMirellMarqueeProgressDialog::Run(
            this, {.title = windowTitle(), .text = Str(220, "Preparing the import…"), .work = look})
        != ORV_ProgressMarqueeResult::Succeeded)
        return false;
    return std::ranges::all_of(missing, [this](const QString& folder) {
        return MirellMessageBox(this,
                   Str(271003, "The folder “%1” isn't there. Is its disk connected?").arg(orv::ToDisplayName(folder)),
                   MessageButtons::OkCancel, MessageIcon::Warning,
                   {.action = Str(120130, "Create folder"), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok;
    });
}

// What would fail for every single picture is told before the first.
bool CImportDialog::MayStart()
{
    const ImportSettings& settings = m_options->GetSettings();
    const auto refuse = [this](const QString& text) {
        MirellMessageBox(this, text);
        return false;
    };
    if (settings.HasSubfolderText() && MakeSafeSubfolder(settings.subfolder).isEmpty())
        return refuse(settings.HasDateFolders()
                ? Str(21461, "Enter a date format for the subfolders, for example")
                : Str(230, "Enter a valid folder name. It can't be empty or contain any"));
    if (settings.apart != ImportSettings::Apart::Nothing && MakeSafeSubfolder(settings.apartFolder).isEmpty())
        return refuse(Str(21662, "Enter a valid folder name. It can't be empty or contain any"));

    if (!MayMakeMissingFolders(settings))
        return false;

    enum class Fault { None, Destination, Backup, OneFolder, InsideSource, NoRoom } fault = Fault::None;
    QString where;
    std::optional<orv::FileInfo> before; // the folder that was looked at first
    const auto look = [&](const QString& folder, Fault whenMissing) {
        if (fault != Fault::None)
            return;
        where = orv::ToDisplayName(folder);
        const auto source = orv::GetRealPath(m_source.path);
        if (!orv::CreateFolders(folder) || !orv::IsFolderWritable(folder))
            fault = whenMissing;
        else if (const auto real = orv::GetRealPath(folder);
                 settings.deletesOriginals && source && real && orv::IsBelowFolder(*real, *source))
            fault = Fault::InsideSource;
        if (fault != Fault::None)
            return;
        const orv::FileInfo info = orv::GetFileInfo(folder).value_or(orv::FileInfo());
        const uint64_t copies = before && before->device == info.device ? 2 : 1;
        if (before && before->IsSameFile(info))
            fault = Fault::OneFolder;
        else if (const auto space = orv::GetDiskSpace(folder);
                 space && space->free / copies < m_choice.GetChosenBytes())
            fault = Fault::NoRoom;
        before = info;
    };
    CMirellMarqueeProgressDialog::Run(
        this, {.title = windowTitle(), .text = Str(220, "Preparing the import…"), .work = [&](auto&) {
                   look(settings.destination, Fault::Destination);
                   if (settings.keepsBackup)
                       look(settings.backup, Fault::Backup);
                   return true;
               }});
    switch (fault) {
    case Fault::None:
        return true;
    case Fault::Destination:
        return refuse(Str(21441, "The folder can't be created. Check that you may write to the folder above it."));
    case Fault::Backup:
        return refuse(Str(21446, "The backup folder can't be created. Choose another folder."));
    case Fault::OneFolder:
        return refuse(Str(263088, "The second copies can't lie in the same folder as the pictures."));
    case Fault::InsideSource:
        return refuse(Str(263085, "“%1” lies in the folder that is imported.").arg(where));
    case Fault::NoRoom:
        return MirellMessageBox(this, Str(263086, "There isn't enough room in “%1” for all").arg(where),
                   MessageButtons::OkCancel, MessageIcon::Warning,
                   {.action = Str(263087, "Import what fits"), .defaultAnswer = MessageAnswer::Cancel})
            == MessageAnswer::Ok;
    }
    return false;
}

void CImportDialog::accept()
{
    if (!m_import->isEnabled() || !MayStart())
        return;
    m_options->StoreLastUsed();
    CMirellDialog::accept();
}
