#include "Products/Mirell/FileOperations/CMoveCopyExtractFilesToDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/FileOperations/FileNames.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include <cerrno>
#include <cstring>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr int MostRemembered = 100;
constexpr QLatin1StringView s_historyName{"HistMCFDestFolder"};

// By the number in the settings.
constexpr struct {
    int text;
    std::optional<FileOpAnswer> answer;
} s_collideActions[] = {{TextId(120122, "Ask"), {}}, {TextId(122052, "Replace"), FileOpAnswer::Replace},
    {TextId(122053, "Skip"), FileOpAnswer::Skip}, {TextId(122051, "Keep both"), FileOpAnswer::KeepBoth}};

struct TransferTexts {
    int title, one, several, action;
};

const TransferTexts& TextsOf(FileTransfer transfer)
{
    static constexpr TransferTexts s_copy{TextId(122064, "Copy to folder"), TextId(120127, "Copy “%1” to"),
        TextId(120128, "Copy %1 items to"), TextId(120124, "Copy")};
    static constexpr TransferTexts s_move{TextId(122063, "Move to folder"), TextId(120125, "Move “%1” to"),
        TextId(120126, "Move %1 items to"), TextId(120123, "Move")};
    static constexpr TransferTexts s_extract{TextId(18124, "Extract files"), TextId(227020, "Extract “%1” into"),
        TextId(227021, "Extract %1 archives into"), TextId(227022, "Extract")};
    return transfer == FileTransfer::Move ? s_move : transfer == FileTransfer::Extract ? s_extract : s_copy;
}

int GetCollideAction(orv::COptions& options)
{
    const int action = options.Get<orv::CMoveCopyOptions>()->moveCopyCollideAction;
    return action >= 0 && action < std::ssize(s_collideActions) ? action : 0;
}

// The online storage seems to lie in a folder that people don't see: they read and type "Ann/Holiday".
QString ToText(const QString& path)
{
    const QString& online = orv::GetOnlineFolder();
    return orv::IsBelowFolder(path, online) ? path.mid(online.size() + 1) : path;
}

QString FromText(const QString& text)
{
    const QString path = orv::ExpandHome(text);
    const bool isOnline = !path.isEmpty() && !path.startsWith(u'/')
        && orv::IsFolder(orv::PathCombine(orv::GetOnlineFolder(), path.section(u'/', 0, 0)));
    return isOnline ? orv::PathCombine(orv::GetOnlineFolder(), path) : path;
}

orv::RegKey HistoryKey(IBrowser& browser)
{
    return {orv::RegRoot::User, browser.GetOptions()->GetKeyPath()};
}

} // namespace

std::optional<FileOpAnswer> GetCollideAnswer(orv::COptions& options)
{
    return s_collideActions[GetCollideAction(options)].answer;
}

CMoveCopyExtractFilesToDlg::CMoveCopyExtractFilesToDlg(
    IBrowser& browser, const CDirRefTable& entries, FileTransfer transfer)
    : CMirellDialog(browser.GetFrameWnd(), Str(TextsOf(transfer).title), 540)
    , m_browser(browser)
    , m_path(new QComboBox)
    , m_collide(new QComboBox)
    , m_tree(new CFolderTree(*browser.GetDataManager(), *browser.GetOptions(), this))
    , m_view(new CBaseTreeCtrl(this))
{
    const TransferTexts& texts = TextsOf(transfer);
    const QString what = entries.GetCount() == 1
        ? Str(texts.one).arg(entries[0]->GetDisplayName())
        : Str(texts.several).arg(orv::FormatNumberForLocale(entries.GetCount()));
    QLabel* const heading = Heading(what);
    heading->setTextFormat(Qt::PlainText);
    heading->setWordWrap(true);

    LetType(*m_path); // "/a/Best" must not become "/a/Best of 2024" by itself
    m_path->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_path->setAccessibleName(Str(120120, "Folder"));
    m_view->setModel(m_tree);
    m_view->MakeChooser(windowTitle());
    for (const auto& action : s_collideActions)
        m_collide->addItem(Str(action.text));
    m_collide->setCurrentIndex(GetCollideAction(*browser.GetOptions()));
    auto* form = new CFormPage;
    form->AddRow(Str(120121, "If a name is taken"), m_collide, 160);
    Body()->addWidget(heading);
    Body()->addWidget(m_path);
    Body()->addWidget(m_view, 1);
    Body()->addWidget(form);

    QPushButton* const newFolder = PushButton(Str(120131, "New folder…"));
    QPushButton* const cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* const action = PushButton(Str(texts.action), ButtonKind::Default);
    SetButtons({newFolder, nullptr, cancel, action});
    setTabOrder(m_path, m_view);
    connect(newFolder, &QPushButton::clicked, this, &CMoveCopyExtractFilesToDlg::AskForNewFolder);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(action, &QPushButton::clicked, this, &QDialog::accept);

    connect(m_path, &QComboBox::editTextChanged, this, [=, this] {
        action->setEnabled(!GetFolder().IsEmpty());
        newFolder->setEnabled(action->isEnabled());
        RevealFolder();
    });
    connect(m_view->selectionModel(), &QItemSelectionModel::currentChanged, this, [this](const QModelIndex& index) {
        if (const DirEntryRefCountPtr folder = m_tree->GetEntry(index);
            folder && folder != GetFolder() && m_view->hasFocus())
            ShowFolder(folder);
    });
    LoadFolderHistory();
    if (m_path->count() == 0 && entries[0]->GetParent())
        ShowFolder(entries[0]->GetParent());
    m_path->lineEdit()->selectAll();
    m_path->setFocus();
}

CMoveCopyExtractFilesToDlg::~CMoveCopyExtractFilesToDlg()
{
    m_port.Close();
}

void CMoveCopyExtractFilesToDlg::ProposeFolder(const QString& path)
{
    ShowFolder(m_browser.GetDataManager()->GetEntryForPath(path));
    m_path->lineEdit()->selectAll();
}

// People know nothing of the archives behind the private folder, so the field names it as the window does.
void CMoveCopyExtractFilesToDlg::ShowFolder(const DirEntryRefCountPtr& folder)
{
    m_private = CPrivateFolderRoot::IsPrivate(*folder) ? folder : DirEntryRefCountPtr();
    m_path->setEditText(m_private ? folder->GetDisplayPath() : ToText(folder->GetPath()));
}

DirEntryRefCountPtr CMoveCopyExtractFilesToDlg::GetFolder() const
{
    if (m_private && m_path->currentText() == m_private->GetDisplayPath())
        return m_private;
    const QString path = FromText(m_path->currentText());
    return path.startsWith(u'/') ? m_browser.GetDataManager()->GetEntryForPath(QDir::cleanPath(path))
                                 : DirEntryRefCountPtr();
}

std::optional<FileOpAnswer> CMoveCopyExtractFilesToDlg::GetCollideAnswer() const
{
    return s_collideActions[m_collide->currentIndex()].answer;
}

void CMoveCopyExtractFilesToDlg::RevealFolder()
{
    const DirEntryRefCountPtr folder = GetFolder();
    if (folder == m_tree->GetEntry(m_view->currentIndex()) && m_view->selectionModel()->hasSelection())
        return;
    m_view->clearSelection();
    m_tree->NavigateTo(folder, [this](const QModelIndex& index) {
        m_view->setCurrentIndex(index);
        m_view->scrollTo(index);
    });
}

void CMoveCopyExtractFilesToDlg::accept()
{
    const DirEntryRefCountPtr folder = GetFolder();
    if (!folder)
        return;
    const auto done = [this] {
        SaveFolderHistory();
        CMirellDialog::accept();
    };
    m_threads.Start(u"Look for a folder"_s, [=, this, port = m_port](auto& quit) {
        const QString& path = folder->GetPath();
        if (!orv::WaitForDisk(path, quit.GetStopToken()))
            return;
        const bool isThere = orv::IsFolder(path) || (folder->IsArchive() && orv::FileExists(path))
            || orv::IsDiskAway(path); // the run says so
        port.Post([=, this] {
            if (!isVisible() || folder != GetFolder())
                return;
            if (isThere)
                done();
            else if (MirellMessageBox(this,
                         Str(120129, "The folder “%1” doesn't exist. Create it?").arg(folder->GetDisplayPath()),
                         MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(133017, "Create")})
                == MessageAnswer::Ok)
                MakeFolder(folder, done);
        });
    });
}

// New folders

void CMoveCopyExtractFilesToDlg::AskForNewFolder()
{
    NameQuestion question{
        Str(18105, "New folder"), Str(120132, "Name"), Str(120130, "Create folder"), Str(18105, "New folder")};
    std::optional<QString> name;
    while ((name = AskForName(this, question)) && !ValidateFileName(this, *name))
        question.name = *name;
    if (!name)
        return;
    const DirEntryRefCountPtr parent = GetFolder();
    const QString path = orv::PathCombine(parent->GetPath(), *name);
    const DirEntryRefCountPtr folder = m_browser.GetDataManager()->GetEntryForPath(path);
    MakeFolder(folder, [this, parent, folder] {
        CFolderTree::RefreshEverywhere(CDirRefTable({parent}));
        ShowFolder(folder);
        m_path->setFocus();
    });
}

void CMoveCopyExtractFilesToDlg::MakeFolder(const DirEntryRefCountPtr& folder, std::function<void()> then)
{
    m_threads.Start(u"New folder"_s, [this, port = m_port, folder, then = std::move(then)](auto&) {
        const auto describe = [](int code) { return QString::fromLocal8Bit(std::strerror(code)); };
        QString why;
        if (!orv::FindContainer(folder->GetPath())) {
            if (const orv::Result<> made = orv::CreateFolders(folder->GetPath()); !made)
                why = describe(made.error().code);
        } else if (!folder->GetParent()->CreateFolder(folder->GetName(), &why) && why.isEmpty()) {
            why = describe(EROFS); // a camera
        }
        folder->Exists(true);
        port.Post([=, this] {
            if (why.isEmpty())
                return then();
            MirellMessageBox(
                this, Str(120115, "No folder can be made in “%1”.").arg(folder->GetParent()->GetDisplayName(), why));
        });
    });
}

// Earlier folders

void CMoveCopyExtractFilesToDlg::LoadFolderHistory()
{
    QStringList history;
    static_cast<void>(HistoryKey(m_browser).GetMultiString(s_historyName, history)); // none at first
    for (const QString& path : history)
        m_path->addItem(ToText(path));
    m_threads.Start(u"Look for earlier folders"_s, [this, port = m_port, history](auto& quit) {
        for (const QString& path : history)
            if (orv::WaitForDisk(path, quit.GetStopToken()) && !orv::IsFolder(path))
                port.Post([this, path] {
                    // What the field says stays: Enter must not send the files to a folder that nobody saw there.
                    if (const int index = m_path->findText(ToText(path)); index != m_path->currentIndex())
                        m_path->removeItem(index);
                });
    });
}

void CMoveCopyExtractFilesToDlg::SaveFolderHistory() const
{
    if (CPrivateFolderRoot::IsPrivate(*GetFolder())) // whose names nobody finds here
        return;
    QStringList history;
    const orv::RegKey key = HistoryKey(m_browser);
    static_cast<void>(key.GetMultiString(s_historyName, history)); // with those of drives that are away
    history.prepend(GetFolder()->GetPath());
    history.removeDuplicates();
    key.SetMultiString(s_historyName, history.mid(0, MostRemembered));
}
