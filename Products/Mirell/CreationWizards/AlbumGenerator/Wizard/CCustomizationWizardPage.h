// CCustomizationWizardPage: the album's title, what stands above and below its pages, and its folder.
#pragma once

#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CAlbumGeneratorPropertyPage.h"

class CFormPage;
class CPlaceField;
class QCheckBox;
class QLineEdit;

class CCustomizationWizardPage final : public CAlbumGeneratorPropertyPage {
    Q_OBJECT

public:
    explicit CCustomizationWizardPage(CAlbumGeneratorController& controller);

    void ShowSettings() override;
    [[nodiscard]] bool SaveToSettings() override;
    bool OnWizardBack() override;

private:
    void Keep();
    struct Band { // header or footer
        bool album::CSettings::*isIncluded;
        album::CHeaderFooterSettings album::CSettings::*settings;
        QCheckBox *included = nullptr, *usesPicture = nullptr, *usesTexts = nullptr;
        CPlaceField* picture = nullptr;
        QWidget* editTexts = nullptr;
    };
    void AddBand(CFormPage& form, Band& band, const QString& name);
    static void Enable(const Band& band);

    QLineEdit* m_title;
    Band m_header{&album::CSettings::includeHeader, &album::CSettings::header},
        m_footer{&album::CSettings::includeFooter, &album::CSettings::footer};
    CPlaceField* m_folder;
};
