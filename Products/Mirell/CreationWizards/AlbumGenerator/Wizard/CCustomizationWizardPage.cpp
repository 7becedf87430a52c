#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CCustomizationWizardPage.h"

#include "Common/Platform/Files.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CPlaceField.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CHeaderFooterDialog.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

using namespace orv;

namespace {

constexpr int LabelWidth = 130;

} // namespace

CCustomizationWizardPage::CCustomizationWizardPage(CAlbumGeneratorController& controller)
    : CAlbumGeneratorPropertyPage(Str(266245, "Texts"), controller)
    , m_title(new QLineEdit)
    , m_folder(new CPlaceField(CPlaceField::Kind::Folder))
{
    auto* const form = new CFormPage(LabelWidth);
    form->AddRow(Str(266246, "Title"), m_title);
    form->AddRow(Str(266247, "Album's folder"), m_folder);
    AddBand(*form, m_header, Str(10607, "Header"));
    AddBand(*form, m_footer, Str(10608, "Footer"));
    Body()->addWidget(form);
    Body()->addStretch();
}

void CCustomizationWizardPage::AddBand(CFormPage& form, Band& band, const QString& name)
{
    form.AddHeading(name);
    band.included = form.AddCheck(Str(266248, "Show it on the pages"));
    band.usesPicture = new QCheckBox(Str(266249, "Logo"));
    band.usesTexts = new QCheckBox(Str(266250, "Texts"));
    band.picture = new CPlaceField(
        CPlaceField::Kind::OldFile, {}, PlugInManager::GetInstance().BuildOpenFilter().join(QStringLiteral(";;")));
    auto* const edit = PushButton(Str(266251, "Edit…"));
    band.editTexts = edit;
    auto* const picture = new QWidget;
    auto* const texts = new QWidget;
    for (const auto& [row, check, field] :
        {std::tuple<QWidget*, QWidget*, QWidget*>(picture, band.usesPicture, band.picture),
            {texts, band.usesTexts, edit}}) {
        auto* const both = new QHBoxLayout(row);
        both->setContentsMargins({});
        FixTextWidth(check, 90);
        both->addWidget(check);
        both->addWidget(field, field == edit ? 0 : 1);
        if (field == edit)
            both->addStretch();
        form.AddRow({}, row);
    }
    for (QCheckBox* const check : {band.included, band.usesPicture, band.usesTexts})
        connect(check, &QCheckBox::toggled, this, [&band] { Enable(band); });
    connect(edit, &QPushButton::clicked, this, [this, &band, name] {
        CHeaderFooterDialog dialog(this, name, (Settings().*band.settings).info);
        if (dialog.exec() == QDialog::Accepted)
            (Settings().*band.settings).info = dialog.GetInfo();
    });
}

void CCustomizationWizardPage::Enable(const Band& band)
{
    const bool isOn = band.included->isChecked();
    band.usesPicture->setEnabled(isOn);
    band.usesTexts->setEnabled(isOn);
    band.picture->setEnabled(isOn && band.usesPicture->isChecked());
    band.editTexts->setEnabled(isOn && band.usesTexts->isChecked());
}

void CCustomizationWizardPage::ShowSettings()
{
    const album::CSettings& settings = Settings();
    m_title->setText(settings.titleBarText);
    m_folder->SetPath(settings.outputFolder);
    for (const Band* const band : {&m_header, &m_footer}) {
        const album::CHeaderFooterSettings& shown = settings.*band->settings;
        band->included->setChecked(settings.*band->isIncluded);
        band->usesPicture->setChecked(shown.useImage);
        band->usesTexts->setChecked(shown.useInfo);
        band->picture->SetPath(shown.imagePath);
        Enable(*band);
    }
}

bool CCustomizationWizardPage::SaveToSettings()
{
    const QString folder = m_folder->GetPath();
    if (folder.isEmpty()) {
        MirellMessageBox(this, Str(11168, "Choose an output folder."));
        m_folder->setFocus();
        return false;
    }
    const bool isMadeLater = folder == CAlbumGeneratorController::GetUsualOutputFolder() && !FileExists(folder);
    if (!isMadeLater && !m_folder->Check())
        return false;
    for (const Band* const band : {&m_header, &m_footer})
        if (band->included->isChecked() && band->usesPicture->isChecked() && !band->picture->Check())
            return false;
    Keep();
    return true;
}

bool CCustomizationWizardPage::OnWizardBack()
{
    Keep(); // asks nothing: that is for those who go on
    return true;
}

void CCustomizationWizardPage::Keep()
{
    album::CSettings& settings = Settings();
    settings.titleBarText = m_title->text();
    if (m_folder->GetPath().startsWith(u'/')) // an album can be made from the first page, too
        settings.outputFolder = m_folder->GetPath();
    for (const Band* const band : {&m_header, &m_footer}) {
        album::CHeaderFooterSettings& kept = settings.*band->settings;
        settings.*band->isIncluded = band->included->isChecked();
        kept.useImage = band->usesPicture->isChecked();
        kept.useInfo = band->usesTexts->isChecked();
        kept.imagePath = band->picture->GetPath();
        kept.info.UpdateIncluded();
    }
}
