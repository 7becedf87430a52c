#include "Products/Mirell/Maintenance/Wizard/CExportWizard.h"

#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/ThemeLib/Wizard/CResultPage.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Maintenance/Wizard/ExchangeFolder.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLineEdit>
#include <QRadioButton>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int LabelWidth = 130, HelpTopic = 4000;

} // namespace

CExportWizard::CExportWizard(QWidget* owner, CDatabaseAccess& database, const CDirRefTable& selected)
    : CMirellWizard(owner, Str(11461, "Export catalog"), {620, 440})
    , m_database(database)
    , m_selected(selected)
{
    AddContentsPage();
    AddTargetPage();
    AddWorkPage();
    AddFinishPage();
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(HelpTopic); });
    AddSideButton(help);
}

// --- What

void CExportWizard::AddContentsPage()
{
    auto* const page = AddPage(new CAskingPage(Str(6082, "What to export"),
        {.isComplete = [this] { return m_isCatalog->isChecked() || GetChoice().what.parts != 0; }}));
    m_isWhole = new QRadioButton(Str(6059, "The whole catalog"));
    m_isSelection = new QRadioButton(
        Str(281010, "Only the selected files (%1)").arg(FormatNumberForLocale(m_selected.GetCount())));
    m_isCatalog = new QRadioButton(Str(281011, "As a catalog that MirellDesk can open or import"));
    m_isText = new QRadioButton(Str(281012, "As a text file with"));
    for (const auto& [first, second] : {std::pair(m_isWhole, m_isSelection), {m_isCatalog, m_isText}}) {
        auto* const choice = new QButtonGroup(page);
        choice->addButton(first);
        choice->addButton(second);
        first->setChecked(true);
        page->Body()->addWidget(first, 0, Qt::AlignLeft);
        page->Body()->addWidget(second, 0, Qt::AlignLeft);
        if (first == m_isWhole)
            page->Body()->addSpacing(Look::GroupGap);
        connect(choice, &QButtonGroup::buttonToggled, page, &CMirellPropertyPage::Changed);
    }
    m_isSelection->setEnabled(!m_selected.IsEmpty());
    auto* const parts = new QVBoxLayout;
    parts->setContentsMargins(Look::DialogMargin, 0, 0, 0);
    for (const auto& [text, part] :
        {std::pair(Str(281013, "Files, with all that is said about them"), ExchangePart::Assets + 0U),
            {Str(281014, "Keywords"), ExchangePart::Keywords + 0U},
            {Str(281015, "Categories"), ExchangePart::Categories + 0U}}) {
        auto* const check = new QCheckBox(text);
        check->setChecked(true);
        check->setEnabled(false);
        parts->addWidget(check, 0, Qt::AlignLeft);
        connect(m_isText, &QRadioButton::toggled, check, &QCheckBox::setEnabled);
        connect(check, &QCheckBox::toggled, page, &CMirellPropertyPage::Changed);
        m_parts.emplace_back(check, part);
    }
    page->Body()->addLayout(parts);
    page->Body()->addStretch();
}

// --- Where to

void CExportWizard::AddTargetPage()
{
    auto* const page = AddPage(new CAskingPage(
        Str(6193, "Export folder"), {.onShown = [this] { ShowHints(); }, .onNext = [this] { return CheckTarget(); }}));
    page->SetAction(Str(6138, "Export"));
    auto* const form = new CFormPage(LabelWidth);
    m_folder = new QLineEdit(ToDisplayName(GetExchangeFolder(m_database.GetPath())));
    auto* const browse = PushButton(Str(280029, "Browse…"));
    form->AddRow(Str(280030, "Folder"), WithButton(m_folder, browse));
    m_name = new QLineEdit(ToDisplayName(GetFileNamePart(m_database.GetPath())));
    form->AddRow(Str(280033, "Name"), m_name);
    m_hint = Note({});
    page->Body()->addWidget(form);
    page->Body()->addWidget(m_hint);
    page->Body()->addStretch();
    connect(browse, &QPushButton::clicked, this, [this] {
        if (const QString chosen = BrowseForFolderDialog(this, m_folder->text(), Str(6020, "Choose the export folder"));
            !chosen.isEmpty())
            m_folder->setText(chosen);
    });
}

void CExportWizard::ShowHints()
{
    m_hint->setText(m_isText->isChecked() ? Str(11526, "The information is saved as a text file with")
                                          : Str(11525, "The catalog is saved as a file and a folder"));
}

ExportChoice CExportWizard::GetChoice() const
{
    ExportChoice choice{.folder = SetTrailingSlash(m_folder->text().trimmed(), Slash::Remove), .name = m_name->text()};
    choice.what.isWhole = m_isWhole->isChecked();
    for (const auto& [check, part] : m_parts)
        choice.what.parts |= m_isText->isChecked() && check->isChecked() ? part : 0;
    return choice;
}

bool CExportWizard::CheckTarget()
{
    m_chosen = GetChoice();
    if (!m_chosen.folder.startsWith(u'/')) {
        MirellMessageBox(this, Str(11497, "This folder doesn't exist. Choose another folder."));
        return false;
    }
    if (!AwaitTarget(this, windowTitle(), m_chosen.folder))
        return false;
    if (const QString why = CheckExportTarget(m_chosen, m_database.GetPath()); !why.isEmpty()) {
        MirellMessageBox(this, why);
        return false;
    }
    const auto agrees = [this](const QString& question, const QString& action, MessageAnswer usual) {
        return MirellMessageBox(this, question, MessageButtons::OkCancel, MessageIcon::Question,
                   {.action = action, .defaultAnswer = usual})
            == MessageAnswer::Ok;
    };
    if (!FileExists(m_chosen.folder))
        return agrees(Str(6088, "The folder “%1” doesn't exist. Create it?").arg(ToDisplayName(m_chosen.folder)),
            Str(281016, "Create"), MessageAnswer::Ok);
    return !FileExists(m_chosen.GetPath())
        || agrees(m_chosen.IsText() ? Str(6106, "This file already exists. Replace it?")
                                    : Str(6105, "There is already a catalog with this name in"),
            Str(281017, "Replace"), MessageAnswer::Cancel);
}

// --- The run

void CExportWizard::AddWorkPage()
{
    auto* const page = AddPage(new CWorkPage(
        Str(6188, "Exporting the catalog"), {Str(6103, "Export the catalog"), Str(281018, "Open it for a test")}));
    page->SetWork([this](CWorkPage::Host& host) {
        RememberExchangeFolder(m_chosen.folder);
        if (!m_chosen.what.isWhole) {
            const CatalogedEntries known = FindAssets(m_selected);
            if (!known.areWhole) {
                m_report = {.failure = Str(169100, "The catalog can't be read at the moment.")};
                return;
            }
            m_chosen.what.assetIDs = known.ids;
        }
        m_report
            = RunExport(m_database, m_chosen, [&host](int step, double part) { return host.OnProgress(step, part); });
    });
}

void CExportWizard::AddFinishPage()
{
    AddPage(new CResultPage(Str(6188, "Exporting the catalog"), [this] {
        return m_report.isDone ? CResultPage::Result{.heading = Str(6108, "The catalog has been exported"),
                   .details = {ToDisplayName(m_chosen.GetPath())}}
                               : CResultPage::Result{.heading = Str(6157, "The catalog wasn't exported"),
                                   .details = {m_report.failure, Str(281019, "Nothing was left behind.")}};
    }));
}
