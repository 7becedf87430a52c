#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CAlbumGeneratorPropertySheet.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/ReleaseLater.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CCustomizationWizardPage.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CImageSettingsWizardPage.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CStyleWizardPage.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QPushButton>
#include <QStackedWidget>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int HelpTopic = 15500;

QString DescribeFailure(const album::AlbumResult& result)
{
    constexpr qsizetype MostNames = 10;
    QStringList names;
    for (const QString& picture : result.pictures.first(std::min(result.pictures.size(), MostNames)))
        names << ToDisplayName(picture);
    if (result.pictures.size() > MostNames)
        names << u"…"_s;
    return names.isEmpty() ? result.failure : result.failure + u"\n\n"_s + names.join(u'\n');
}

} // namespace

CAlbumGeneratorPropertySheet::CAlbumGeneratorPropertySheet(IBrowser& browser, CAlbumGeneratorController& controller,
    const CDirRefTable& pictures, const QStringList& names, const CDirRefTable& leftOut)
    : CCreationWizard(browser, Str(2126, "Create a web album"), HelpTopic)
    , m_controller(controller)
    , m_pictures(pictures)
    , m_names(names)
    , m_leftOut(leftOut)
{
    AddSideActions();
    AddPage(new CStyleWizardPage(controller));
    AddPage(new CCustomizationWizardPage(controller));
    auto* const last = AddPage(new CImageSettingsWizardPage(controller,
        {.preview = [this](QWidget* owner) { Preview(owner); }, .mayCreate = [this] { return MayCreate(); }}));
    last->SetAction(Str(266283, "Create album"));
    AddBuildStep(Str(266284, "Album"),
        {Str(10675, "Creating the pictures…"), Str(10625, "Creating the pages…"), Str(266292, "Waiting for the disk…")},
        [this](CWorkPage::Host& host) { return Build(host); });
    connect(findChild<QStackedWidget*>(), &QStackedWidget::currentChanged, this,
        &CAlbumGeneratorPropertySheet::UpdateSideActions);
}

CAlbumGeneratorPropertySheet::~CAlbumGeneratorPropertySheet()
{
    ReleaseLater(std::make_shared<decltype(m_previews)>(std::move(m_previews))); // deletes files
}

void CAlbumGeneratorPropertySheet::AddSideActions()
{
    m_preview = PushButton(Str(2125, "&Preview"));
    m_create = PushButton(Str(10605, "&Create album"));
    m_save = PushButton(Str(10740, "&Save settings…"));
    for (QPushButton* const button : {m_preview, m_create, m_save})
        AddSideButton(button);
    connect(m_preview, &QPushButton::clicked, this, [this] { Preview(this); });
    connect(m_create, &QPushButton::clicked, this, &CAlbumGeneratorPropertySheet::CreateAlbum);
    connect(m_save, &QPushButton::clicked, this, &CAlbumGeneratorPropertySheet::SaveSettings);
}

void CAlbumGeneratorPropertySheet::UpdateSideActions()
{
    const bool isAsking = dynamic_cast<CAlbumGeneratorPropertyPage*>(GetActivePage());
    const bool isLast = dynamic_cast<CImageSettingsWizardPage*>(GetActivePage()); // its own button does it
    m_preview->setVisible(isAsking);
    m_create->setVisible(isAsking && !isLast);
    m_save->setEnabled(!dynamic_cast<CWorkPage*>(GetActivePage()));
}

bool CAlbumGeneratorPropertySheet::SaveActivePage()
{
    auto* const page = dynamic_cast<CAlbumGeneratorPropertyPage*>(GetActivePage());
    return !page || page->SaveToSettings();
}

void CAlbumGeneratorPropertySheet::SaveSettings()
{
    if (!SaveActivePage())
        return;
    const auto name = AskForName(this,
        {.title = Str(266285, "Save settings"),
            .label = Str(266286, "Name"),
            .action = Str(266287, "Save"),
            .name = m_controller.GetSettingsName(),
            .refused = u"/"_s,
            .suggestions = m_controller.GetStyle().settingsNames});
    if (!name)
        return;
    using Check = CAlbumGeneratorController::NameCheck;
    const Check check = m_controller.CheckSettingsName(*name);
    if (check == Check::TooLong) {
        MirellMessageBox(this, Str(12019, "The name is too long. Enter a shorter name."));
        return;
    }
    if (check == Check::Taken
        && MirellMessageBox(this, Str(10664, "There are already settings with this name. Replace them?"),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(281017, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    if (const Result<> saved = m_controller.SaveSettings(*name); !saved)
        MirellMessageBox(this, QString::fromStdString(saved.error().message), MessageButtons::Ok, MessageIcon::Error);
    if (auto* const page = dynamic_cast<CStyleWizardPage*>(GetActivePage()))
        page->ShowSettings();
}

// --- The preview: the first pictures, as they would be in the album

int CAlbumGeneratorPropertySheet::GetPreviewCount() const
{
    constexpr int64_t Usual = 10;
    const album::CStyle& style = m_controller.GetStyle();
    const album::CSettings& settings = m_controller.Settings();
    const int64_t rows = style.variableRows ? settings.rows : 1, columns = style.variableColumns ? settings.columns : 1;
    const int64_t count = style.variableRows || style.variableColumns ? rows * columns + 1 : Usual;
    return int(std::clamp<int64_t>(count, 1, m_pictures.GetCount()));
}

void CAlbumGeneratorPropertySheet::Preview(QWidget* owner)
{
    if (!SaveActivePage())
        return;
    const int count = GetPreviewCount();
    album::AlbumOrder order{m_controller.GetStyle(), m_controller.Settings(),
        CDirRefTable({m_pictures.begin(), m_pictures.begin() + count}), m_names.first(count)};
    std::unique_ptr<CTemporaryFolder> folder;
    album::AlbumResult result;
    const auto make = [&](MP_Callbacks& progress) {
        folder = std::make_unique<CTemporaryFolder>();
        if (folder->GetPath().isEmpty()) {
            result.failure = Str(10810, "The preview couldn't be created because no temporary folder is available.");
            return true;
        }
        order.settings.outputFolder = folder->GetPath();
        result = album::CAlbumGenerator(std::move(order)).Generate([&progress](album::AlbumStep step, double part) {
            constexpr int Fineness = 100;
            progress.SetPos(int((int(step) + part) * Fineness), 3 * Fineness);
            return !progress.IsCancelled();
        });
        return true;
    };
    (void)CMirellMarqueeProgressDialog::Run(owner, {.title = Str(10678, "Create a preview"), .work = make});
    if (!result.failure.isEmpty())
        MirellMessageBox(owner, DescribeFailure(result));
    if (result.startPage.isEmpty())
        return;
    m_previews.push_back(std::move(folder));
    m_controller.SaveLastUsedSettings();
    OpenOrTell(owner, result.startPage);
}

// --- The album

bool CAlbumGeneratorPropertySheet::MayCreate()
{
    const QString folder = m_controller.Settings().outputFolder;
    auto generator = std::make_unique<album::CAlbumGenerator>(
        album::AlbumOrder{m_controller.GetStyle(), m_controller.Settings(), m_pictures, m_names});
    Result<> isPossible;
    QStringList replaced;
    bool hasFolder = false;
    const auto look = [&](MP_Callbacks&) {
        isPossible = generator->CheckTarget();
        replaced = generator->GetReplaced();
        hasFolder = FileExists(folder);
        return true;
    };
    (void)CMirellMarqueeProgressDialog::Run(this, {.title = windowTitle(), .work = look, .canCancel = false});

    const auto agrees = [this](const QString& question, const QString& action, MessageAnswer usual) {
        return MirellMessageBox(this, question, MessageButtons::OkCancel, MessageIcon::Question,
                   {.action = action, .defaultAnswer = usual})
            == MessageAnswer::Ok;
    };
    if (!isPossible) {
        MirellMessageBox(this, QString::fromStdString(isPossible.error().message));
        return false;
    }
    if (!hasFolder && folder != CAlbumGeneratorController::GetUsualOutputFolder()
        && !agrees(Str(11036, "The folder “%1” doesn't exist. Create it?").arg(ToDisplayName(folder)),
            Str(133017, "Create"), MessageAnswer::Ok))
        return false;
    // By their names: they may be something else.
    if (!replaced.isEmpty()
        && !agrees(
            Str(10729, "The output folder already contains files of an album.") + u"\n\n"_s + replaced.join(u", "_s),
            Str(281017, "Replace"), MessageAnswer::Cancel))
        return false;
    m_generator = std::move(generator);
    return true;
}

void CAlbumGeneratorPropertySheet::CreateAlbum()
{
    if (SaveActivePage() && MayCreate())
        SetActivePage(findChild<CWorkPage*>());
}

CResultPage::Result CAlbumGeneratorPropertySheet::Build(CWorkPage::Host& host)
{
    const auto generator = std::move(m_generator); // goes here, with what isn't finished
    const album::AlbumResult made
        = generator->Generate([&host](album::AlbumStep step, double part) { return host.OnProgress(int(step), part); });
    if (made.startPage.isEmpty()) {
        CResultPage::Result result{.heading = Str(266288, "No album was created")};
        result.details << (made.failure.isEmpty() ? Str(266291, "You cancelled it.") : made.failure);
        for (const QString& picture : made.pictures)
            result.files << ToDisplayName(picture);
        return result;
    }
    host.Port().Ask([this] { m_controller.SaveLastUsedSettings(); });
    CResultPage::Result result{.heading = Str(10599, "The album has been created.")};
    if (!m_leftOut.IsEmpty())
        result.details << Str(1468, "Some of the files were left out, because their format isn't supported.");
    for (const DirEntryRefCountPtr& file : m_leftOut)
        result.files << file->GetDisplayPath();
    if (!made.formerAlbum.isEmpty())
        result.details << Str(266289, "There is no trash here. The former album is now in “%1”.")
                              .arg(ToDisplayName(made.formerAlbum));
    result.links = {
        {Str(10652, "Open the album"), made.startPage}, {Str(10658, "Open the folder"), GetParentPath(made.startPage)}};
    return result;
}

void CreateWebAlbum(IBrowser& browser, const CDirRefTable& chosen)
{
    const CDirRefTable pictures = chosen.Filter(IsStillPicture);
    const CDirRefTable leftOut
        = chosen.Filter([](const IDirEntry& entry) { return entry.IsFile() && !IsStillPicture(entry); });
    QWidget* const frame = browser.GetFrameWnd();
    CAlbumGeneratorController controller;
    if (const Result<> loaded = controller.LoadStyles(); !loaded) {
        MirellMessageBox(frame, QString::fromStdString(loaded.error().message));
        return;
    }
    QStringList names = BuildImageNames(pictures);
    if (HaveEqualNames(names)) {
        if (MirellMessageBox(frame,
                Str(12020, "Some pictures have the same name. Give them different names in the album?"),
                MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(266290, "Rename in the album")})
            != MessageAnswer::Ok)
            return;
        MakeImageNamesUnique(names);
    }
    CAlbumGeneratorPropertySheet(browser, controller, pictures, names, leftOut).exec();
}
