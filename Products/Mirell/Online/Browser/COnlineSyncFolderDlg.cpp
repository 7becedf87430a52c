#include "Products/Mirell/Online/Browser/COnlineSyncFolderDlg.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Frame/UploadTypes.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

bool MaySynchronise(QWidget* owner, const QString& localFolder)
{
    const QString name = orv::GetFileNamePart(localFolder);
    if (name != Str(18116, "[Originals]") && name != Str(18304, "[Developed]"))
        return true;
    MirellMessageBox(owner, Str(341, "This folder is used by MirellDesk and can't be synchronised. Choose another"));
    return false;
}

bool IsFolderThere(QWidget* owner, const QString& localFolder)
{
    bool isThere = false;
    const auto result = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(240, "Online storage"),
            .text = Str(295623, "Looking for the folder…"),
            .work = [&](MP_Callbacks&) {
                isThere = orv::IsFolder(localFolder);
                return true;
            }});
    return result == ORV_ProgressMarqueeResult::Succeeded && isThere;
}

COnlineSyncFolderDlg::COnlineSyncFolderDlg(
    QWidget* owner, COnlineModel& model, const COnlineSyncFolderRec& pair, bool isNew)
    : CMirellDialog(owner, isNew ? Str(295613, "Synchronise a folder") : Str(324, "Change synchronised folder"), 560)
    , m_pairs(model.GetSyncList())
    , m_pair(pair)
    , m_local(new QLineEdit(pair.localPath))
    , m_online(new QLineEdit(pair.onlinePath))
    , m_uploadType(MakeUploadTypeBox())
{
    setObjectName(u"OnlineSyncFolder"_s);
    m_local->setObjectName(u"SyncLocalFolder"_s);
    m_online->setObjectName(u"SyncOnlineFolder"_s);
    const int type = pair.uploadType ? pair.uploadType : int(model.GetUsualUploadType());
    m_uploadType->setCurrentIndex(m_uploadType->findData(type));

    auto* const local = new QWidget;
    auto* const row = new QHBoxLayout(local);
    row->setContentsMargins(0, 0, 0, 0);
    QToolButton* const browse = IconButton(u"folder2-open"_s, Str(21906, "Choose the local folder"));
    browse->setFocusPolicy(Qt::TabFocus);
    row->addWidget(m_local, 1);
    row->addWidget(browse);
    connect(browse, &QToolButton::clicked, this, &COnlineSyncFolderDlg::Browse);

    auto* const form = new CFormPage;
    form->AddRow(Str(22312, "Local folder"), local);
    form->AddRow(Str(22313, "Online folder"), m_online);
    form->AddRow(Str(21873, "Upload size"), m_uploadType, 240);
    if (isNew)
        m_now = form->AddCheck(Str(295614, "Synchronise now"));
    Body()->addWidget(form);
    SetAction(isNew ? Str(295615, "Add") : Str(295616, "Change"));
    if (m_online->text().isEmpty())
        Propose(pair.localPath);
    (m_local->text().isEmpty() ? m_local : m_online)->setFocus();
}

bool COnlineSyncFolderDlg::SynchronisesNow() const
{
    return m_now && m_now->isChecked();
}

// The folder's name, unless another pair has an online folder of that name.
void COnlineSyncFolderDlg::Propose(const QString& localFolder)
{
    const auto isFree = [this](const QString& name) {
        return std::ranges::none_of(m_pairs.GetIds(),
            [&](int id) { return m_pairs.Get(id).onlinePath.compare(name, Qt::CaseInsensitive) == 0; });
    };
    m_online->setText(orv::MakeUniqueName(orv::GetFileNamePart(localFolder), u' ', isFree));
}

void COnlineSyncFolderDlg::Browse()
{
    const QString folder = orv::BrowseForFolderDialog(this, m_local->text(), Str(21906, "Choose the local folder"));
    if (folder.isEmpty() || !MaySynchronise(this, folder))
        return;
    m_local->setText(folder);
    if (m_online->text().isEmpty())
        Propose(folder);
}

void COnlineSyncFolderDlg::accept()
{
    const auto refuse = [this](QLineEdit* field, const QString& why) {
        if (!why.isEmpty())
            MirellMessageBox(this, why);
        field->setFocus();
        field->selectAll();
    };
    QString local = m_local->text().trimmed(), online = m_online->text().trimmed();
    while (local.size() > 1 && local.endsWith(u'/'))
        local.chop(1);
    while (online.endsWith(u'/'))
        online.chop(1);
    while (online.startsWith(u'/'))
        online.remove(0, 1);
    if (local.isEmpty() || !IsFolderThere(this, local))
        return refuse(m_local, Str(338, "The local folder doesn't exist any more. Choose another folder."));
    if (online.isEmpty())
        return refuse(m_online, Str(22249, "Enter a name for the online folder."));
    for (const QString& name : online.split(u'/'))
        if (const QString problem = COnlineModel::CheckName(name, true); !problem.isEmpty())
            return refuse(m_online, problem);
    if (!MaySynchronise(this, local))
        return;
    // Two folders in one would replace each other's pictures: cameras count from 1 again and again.
    for (const int id : m_pairs.GetIds())
        if (const COnlineSyncFolderRec& other = m_pairs.Get(id); other.localPath != m_pair.localPath
            && other.localPath != local && other.onlinePath.compare(online, Qt::CaseInsensitive) == 0)
            return refuse(m_online,
                Str(295625, "This online folder is already synchronised with “%1”. Choose another online folder.")
                    .arg(orv::ToDisplayName(other.localPath)));
    if (m_pair.localPath != local || m_pair.onlinePath != online) { // as if it were new
        m_pair.lastUploadType = 0;
        m_pair.lastSynchronised.clear();
        m_pair.kept.clear();
    }
    m_pair.localPath = local;
    m_pair.onlinePath = online;
    m_pair.uploadType = m_uploadType->currentData().toInt();
    CMirellDialog::accept();
}
