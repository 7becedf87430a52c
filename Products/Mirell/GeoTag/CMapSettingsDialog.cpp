#include "Products/Mirell/GeoTag/CMapSettingsDialog.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/GeoTag/MapSettings.h"

#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

CMapSettingsDialog::CMapSettingsDialog(QWidget* owner)
    : CMirellDialog(owner, Str(168350, "Map services"), 560)
    , m_tiles(new QLineEdit)
    , m_credit(new QLineEdit)
    , m_places(new QLineEdit)
{
    auto* const form = new CFormPage;
    form->AddHeading(Str(168351, "Streets"));
    form->AddRow(Str(168352, "Address"), m_tiles);
    form->AddRow(Str(168353, "Credit"), m_credit);
    form->AddNote(Str(168354, "The map asks this server only for what is seen, and keeps that for a week."));
    form->AddHeading(Str(168312, "Place names"));
    form->AddRow(Str(168352, "Address"), m_places);
    form->AddNote(
        Str(168355, "Leave it empty, and the program finds the names by itself. A service gets the positions"));
    Body()->addWidget(form);
    QPushButton *const reset = PushButton(Str(168356, "Reset")), *const cancel = PushButton(Str(17421, "Cancel")),
                       *const save = PushButton(Str(168304, "Save"), ButtonKind::Default);
    connect(reset, &QPushButton::clicked, this, [this] { Show(MapServices::GetDefault()); });
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(save, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({reset, nullptr, cancel, save});
    Show(MapServices::Load());
}

void CMapSettingsDialog::Show(const MapServices& services)
{
    m_tiles->setText(services.tiles);
    m_credit->setText(services.credit);
    m_places->setText(services.places);
}

void CMapSettingsDialog::accept()
{
    const MapServices services{m_tiles->text().trimmed(), m_credit->text().trimmed(), m_places->text().trimmed()};
    const auto refuse = [this](QLineEdit& edit, const QString& why) {
        MirellMessageBox(this, why);
        edit.setFocus();
    };
    if (!IsTileAddress(services.tiles))
        return refuse(*m_tiles, Str(168357, "An address for streets begins with https:// and holds {z}, {x} and {y}."));
    if (services.credit.isEmpty())
        return refuse(*m_credit, Str(168358, "Name those who made the map. That is what they ask for it."));
    if (!services.places.isEmpty() && !IsSafeServiceAddress(services.places))
        return refuse(*m_places, Str(168311, "The address of the service for place names").arg(services.places));
    if (!services.Save())
        return void(
            MirellMessageBox(this, Str(220078, "“%1” couldn't be saved. Check that your home").arg(windowTitle())));
    CMirellDialog::accept();
}
