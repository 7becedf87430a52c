#include "Products/Mirell/Phones/CMobileSyncIntroDlg.h"

#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Programs.h"
#include "Common/Settings/MobileSyncFolder.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/PhonePairing/CPairingPanel.h"

#include <QCheckBox>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const QString s_companion = u"MirellTray"_s;

} // namespace

CMobileSyncIntroDlg::CMobileSyncIntroDlg(QWidget* owner)
    : CMirellDialog(owner, Str(291050, "Pictures from your phone"), 620)
    , m_toggle(PushButton({}))
    , m_close(PushButton(Str(291041, "Close")))
{
    Body()->addWidget(Note(Str(291051, "Start receiving, then scan the code with the")
                               .arg(orv::ToDisplayName(orv::GetMobileSyncFolder()))));
    auto* const panel = new CPairingPanel;
    connect(panel, &CPairingPanel::Changed, this, &CMobileSyncIntroDlg::Follow);
    Body()->addWidget(panel);

    auto* const atLogin = new QCheckBox(Str(291052, "Start at &login, so that phones find this computer"));
    atLogin->setChecked(orv::StartsAtLogin(s_companion));
    connect(atLogin, &QCheckBox::clicked, this, [this, atLogin](bool on) {
        if (!orv::SetStartAtLogin(s_companion, on))
            MirellMessageBox(this, Str(291053, "The setting can't be stored. Check that you"));
        atLogin->setChecked(orv::StartsAtLogin(s_companion));
    });
    Body()->addWidget(atLogin);

    connect(m_toggle, &QPushButton::clicked, this, &CMobileSyncIntroDlg::Toggle);
    connect(m_close, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({nullptr, m_close, m_toggle});
    Follow();
    FocusUsual();
}

void CMobileSyncIntroDlg::Toggle()
{
    const bool starts = !orv::IsReceivingWanted();
    if (orv::SetReceivingWanted(starts) != orv::RegResult::Done)
        MirellMessageBox(this, Str(291053, "The setting can't be stored. Check that you"));
    else if (starts && !orv::FindProgram(s_companion) && !orv::StartProgram(s_companion))
        MirellMessageBox(this, Str(291054, "The program that receives pictures can't be"));
    Follow();
    FocusUsual();
}

// Enter mustn't stop what runs.
void CMobileSyncIntroDlg::FocusUsual()
{
    (orv::IsReceivingWanted() ? m_close : m_toggle)->setFocus();
}

void CMobileSyncIntroDlg::Follow()
{
    m_toggle->setText(orv::IsReceivingWanted() ? Str(291055, "&Stop receiving") : Str(291056, "&Start receiving"));
}
