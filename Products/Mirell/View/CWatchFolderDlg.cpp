#include "Products/Mirell/View/CWatchFolderDlg.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr auto History = "HistSyncFolders"_L1;
constexpr int LongestHistory = 10;

RegKey Settings()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath)};
}

} // namespace

CWatchFolderDlg::CWatchFolderDlg(
    QWidget* owner, const LockedRefPtr<CViewerOptions>& options, const QString& proposedFolder)
    : CMirellDialog(owner, Str(229320, "Watch a folder"), 520)
    , m_options(options)
    , m_list(new QComboBox)
{
    static_cast<void>(Settings().GetMultiString(History, m_history)); // none at first
    LetType(*m_list);
    for (const QString& folder : m_history)
        m_list->addItem(ToDisplayName(folder));
    if (!proposedFolder.isEmpty())
        m_list->setEditText(ToDisplayName(proposedFolder));
    QToolButton* const choose = IconButton(u"folder2-open"_s, Str(648, "Choose the folder to watch"));
    connect(choose, &QToolButton::clicked, this, [this] {
        const QString folder
            = BrowseForFolderDialog(this, FromTypedPath(m_list->currentText()), Str(648, "Choose the folder to watch"));
        if (!folder.isEmpty())
            m_list->setEditText(ToDisplayName(folder));
    });
    auto* const field = new QWidget;
    auto* const line = new QHBoxLayout(field);
    line->setContentsMargins(0, 0, 0, 0);
    line->addWidget(m_list, 1);
    line->addWidget(choose);
    field->setFocusProxy(m_list);

    auto* const page = new CFormPage(80);
    page->AddRow(Str(229321, "Folder"), field);
    page->AddNote(Str(229322, "Each picture that a camera or another program puts there is shown."));
    m_showsAtOnce = page->AddCheck(Str(229323, "Show a new picture at once"), options->syncShowNewImmed);
    m_ignoresOpen = page->AddCheck(Str(229324, "Wait until it is written to its end"), options->syncIgnoreOpen);
    m_sorts = page->AddCheck(Str(229325, "Sort new pictures in by their names"), options->syncSort);
    Body()->addWidget(page);
    SetAction(Str(229326, "Watch"));
    m_list->setFocus();
}

void CWatchFolderDlg::accept()
{
    const QString folder = FromTypedPath(ExpandHome(m_list->currentText().trimmed()));
    if (!AwaitDisk(this, windowTitle(), folder))
        return;
    if (!IsFolder(folder)) {
        MirellMessageBox(this, Str(646, "The folder doesn't exist. Choose another folder."));
        m_list->setFocus();
        m_list->lineEdit()->selectAll();
        return;
    }
    m_folder = GetRealPath(folder).value_or(folder);
    m_history.removeAll(m_folder);
    m_history.prepend(m_folder);
    Settings().SetMultiString(History, m_history.mid(0, LongestHistory));
    m_options->syncShowNewImmed = m_showsAtOnce->isChecked();
    m_options->syncIgnoreOpen = m_ignoresOpen->isChecked();
    m_options->syncSort = m_sorts->isChecked();
    m_options->Save();
    CMirellDialog::accept();
}
