// CAlbumGeneratorPropertySheet: the wizard that makes a web album of the chosen pictures.
#pragma once

#include "Common/Platform/CTemporaryFolder.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CAlbumGeneratorController.h"
#include "Products/Mirell/CreationWizards/Frame/CCreationWizard.h"

class CAlbumGeneratorPropertyPage;

class CAlbumGeneratorPropertySheet : public CCreationWizard {
    Q_OBJECT

public:
    CAlbumGeneratorPropertySheet(IBrowser& browser, CAlbumGeneratorController& controller, const CDirRefTable& pictures,
        const QStringList& names, const CDirRefTable& leftOut);
    ~CAlbumGeneratorPropertySheet() override;

private:
    void AddSideActions();
    void UpdateSideActions();
    [[nodiscard]] bool SaveActivePage(); // false: something on it is wrong
    void SaveSettings();
    void CreateAlbum(); // from whatever page

    void Preview(QWidget* owner);
    [[nodiscard]] int GetPreviewCount() const;

    [[nodiscard]] bool MayCreate(); // asks about what is in its place
    [[nodiscard]] CResultPage::Result Build(CWorkPage::Host& host);

    CAlbumGeneratorController& m_controller;
    const CDirRefTable m_pictures;
    const QStringList m_names;
    const CDirRefTable m_leftOut; // of the chosen files: films, sounds
    QPushButton *m_preview = nullptr, *m_create = nullptr, *m_save = nullptr;
    std::unique_ptr<album::CAlbumGenerator> m_generator;            // of the album that is made
    std::vector<std::unique_ptr<orv::CTemporaryFolder>> m_previews; // go with the wizard
};

// Takes the pictures of what was chosen, asks for names where several have the same, and runs the wizard.
void CreateWebAlbum(IBrowser& browser, const CDirRefTable& chosen);
