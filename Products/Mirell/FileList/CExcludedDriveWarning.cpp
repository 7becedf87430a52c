#include "Products/Mirell/FileList/CExcludedDriveWarning.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;
using orv::TextId;
using orv::VolumeType;

namespace {

struct Choice {
    bool includes = false, isPhotoDisc = false;
    bool wantsToBeTold = true;
};

std::optional<Choice> Ask(QWidget* owner, const QString& fact, bool mayBePhotoDisc)
{
    CMirellDialog dialog(owner, QString(), 460);
    QLabel* const text = Heading(fact);
    text->setWordWrap(true);
    text->setTextFormat(Qt::PlainText);
    auto* const never = new QCheckBox(Str(122153, "Don't tell me again"));
    for (QWidget* part :
        std::initializer_list<QWidget*>{text, Note(Str(122152, "You can look at the pictures and copy them")), never})
        dialog.Body()->addWidget(part);

    QPushButton* const include = PushButton(Str(122155, "Include them"));
    QPushButton* const keepOut = PushButton(Str(122154, "Keep them out"), ButtonKind::Default);
    QPushButton* const photoDisc = mayBePhotoDisc ? PushButton(Str(227735, "Add this disc…")) : nullptr;
    std::optional<Choice> choice;
    for (QPushButton* button : {include, keepOut, photoDisc})
        if (button)
            QObject::connect(button, &QPushButton::clicked, &dialog, [&, button] {
                choice = {button == include, button == photoDisc, !never->isChecked()};
                dialog.accept();
            });
    if (photoDisc)
        dialog.SetButtons({photoDisc, nullptr, include, keepOut});
    else
        dialog.SetButtons({nullptr, include, keepOut});
    dialog.exec();
    return choice;
}

} // namespace

bool ExcludeKnownDrives(const CDatabaseAccess& catalog, VolumeType type, bool exclude)
{
    CDBFolderRootList roots;
    bool done = catalog.Do(CDatabaseRequestManager::GetFolderRootList, roots);
    for (const CDBFolderRootRec& root : roots) {
        if (root.ROOT_TYPE.compare(orv::ToRootTypeText(type), Qt::CaseInsensitive) != 0)
            continue;
        CDBFolderRec top;
        bool added = false;
        if (catalog.Do(CDatabaseRequestManager::GetFolderInfoForPath, root.FOLD_RT_ID, QString(),
                MissingFolders::StayAway, added, top)
            && (top.IS_EXCLUDE == TriState::Yes) != exclude)
            done &= catalog.Do(CDatabaseRequestManager::SetFolderExclusionState, top.FOLDER_ID, exclude);
    }
    return done;
}

CExcludedDriveWarning::CExcludedDriveWarning(IBrowser& browser)
    : m_browser(browser)
{
}

CExcludedDriveWarning::~CExcludedDriveWarning()
{
    m_port.Close();
}

void CExcludedDriveWarning::CheckExcludedDrives(const CDirRefTable& folders)
{
    m_threads.Start(QStringLiteral("Look at the drive"), [this, port = m_port, folders](auto&) {
        for (const DirEntryRefCountPtr& folder : folders) {
            const auto volume = orv::FindVolume(folder->GetPath());
            if (volume && (volume->type == VolumeType::Removable || volume->type == VolumeType::Optical)) {
                port.Post([this, volume = *volume, name = folder->GetDisplayName()] { Warn(volume, name); });
                return;
            }
        }
    });
}

void CExcludedDriveWarning::Warn(const orv::Volume& volume, const QString& folderName)
{
    using orv::CBrowserOptions, orv::CFileListOptions;
    const bool isDisc = volume.type == VolumeType::Optical;
    const auto excludes
        = isDisc ? &CFileListOptions::alwaysExcludeCDDrives : &CFileListOptions::alwaysExcludeRemovableDrives;
    const auto tells = isDisc ? &CBrowserOptions::informAboutPhotoDiscs : &CBrowserOptions::informAboutRemoveableDrives;
    const auto list = m_browser.GetOptions()->Get<CFileListOptions>();
    const auto window = m_browser.GetOptions()->Get<CBrowserOptions>();
    if (!window->informAboutPhotoDiscs) // silences both
        return;
    if (m_told.contains(volume.discId) || !((*list.Lock()).*excludes) || !((*window.Lock()).*tells))
        return;
    m_told.insert(volume.discId);

    const CommandInfo* const addDisc = isDisc ? FindCommand(QStringLiteral("NewPhotoDisc")) : nullptr;
    const auto choice = Ask(m_browser.GetFrameWnd(),
        Str(isDisc ? TextId(122151, "“%1” lies on a disc, and discs are kept out")
                   : TextId(122150, "“%1” lies on a card or removable drive"))
            .arg(folderName),
        addDisc);
    if (!choice)
        return;
    (*window.Lock()).*tells = choice->wantsToBeTold;
    if (choice->isPhotoDisc)
        m_browser.GetFrameWnd()->OnCmdMsg(addDisc->id, nullptr);
    if (!choice->includes)
        return;
    (*list.Lock()).*excludes = false;
    IncludeDrives(volume.type);
}

void CExcludedDriveWarning::IncludeDrives(VolumeType type)
{
    m_threads.Start(
        QStringLiteral("Include drives"), [this, port = m_port, type, data = m_browser.GetDataManager()](auto&) {
            const CDatabaseAccess* const catalog = data->GetDatabase();
            port.Post([this, done = !catalog || ExcludeKnownDrives(*catalog, type, false)] {
                m_browser.GetViewFilter()->Refresh();
                if (!done)
                    MirellMessageBox(m_browser.GetFrameWnd(), Str(122156, "Not all drives could be included."));
            });
        });
}
