#include "Products/Mirell/Backup/Wizard/CMapImportedDrivesDlg.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Volumes.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QPushButton>
#include <QVBoxLayout>

#include <set>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int Width = 620, LabelWidth = 230;

QString Name(const OldDisk& disk)
{
    const QString place = ToDisplayName(disk.lastPlace);
    return disk.label.isEmpty() ? place : u"%1 (%2)"_s.arg(disk.label, place);
}

void Choose(QComboBox* places, const QString& folder)
{
    if (places->findData(folder) < 0)
        places->insertItem(0, ToDisplayName(folder), folder);
    places->setCurrentIndex(places->findData(folder));
}

} // namespace

CMapImportedDrivesDlg::CMapImportedDrivesDlg(QWidget* owner, std::vector<OldDisk>& disks)
    : CMirellDialog(owner, Str(280060, "Where are these disks now?"), Width)
    , m_disks(disks)
{
    auto* const text = Note(Str(280061,
        "The catalog knows disks that aren't here. Choose for each the folder where its files "
        "belong on this computer. Pictures of a disk without a place stay in the catalog "
        "and come back when it is connected."));
    text->setWordWrap(true);
    Body()->addWidget(text);
    auto* const form = new CFormPage(LabelWidth);
    for (const OldDisk& disk : disks) {
        auto* const places = new QComboBox;
        m_places.push_back(places);
        for (const Volume& volume : GetVolumes())
            if (!volume.isReadOnly)
                places->addItem(volume.label.isEmpty()
                        ? ToDisplayName(volume.mountPoint)
                        : u"%1 (%2)"_s.arg(volume.label, ToDisplayName(volume.mountPoint)),
                    volume.mountPoint);
        places->addItem(Str(6297, "(none)"), QString());
        Choose(places, disk.newPlace);
        auto* const browse = PushButton(Str(280029, "Browse…"));
        connect(browse, &QPushButton::clicked, this, [this, places] { Browse(places); });
        auto* const both = new QWidget;
        auto* const row = new QHBoxLayout(both);
        row->setContentsMargins({});
        row->addWidget(places, 1);
        row->addWidget(browse);
        const QString name = Name(disk), // its end tells the disks of one maker apart
            shown = fontMetrics().elidedText(name, Qt::ElideMiddle, Look::ForText(LabelWidth) - Look::DialogMargin);
        form->AddRow(QString(shown).replace(u'&', u"&&"_s), both);
        places->setAccessibleName(name);
        places->setToolTip(name);
    }
    Body()->addWidget(form);
    SetAction(Str(280024, "Continue"));
}

void CMapImportedDrivesDlg::Browse(QComboBox* places)
{
    if (const QString chosen = BrowseForFolderDialog(this, places->currentData().toString(), Str(280030, "Folder"));
        !chosen.isEmpty())
        Choose(places, chosen);
}

void CMapImportedDrivesDlg::accept()
{
    std::set<QString> taken;
    for (const QComboBox* places : m_places)
        if (const QString place = places->currentData().toString(); !place.isEmpty() && !taken.insert(place).second) {
            MirellMessageBox(this, Str(11507, "Two drives have the same counterpart. Choose"));
            return;
        }
    for (size_t i = 0; i < m_disks.size(); ++i)
        m_disks[i].newPlace = m_places[i]->currentData().toString();
    CMirellDialog::accept();
}
