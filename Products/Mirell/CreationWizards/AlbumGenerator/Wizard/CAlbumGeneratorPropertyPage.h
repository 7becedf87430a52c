// CAlbumGeneratorPropertyPage: a page of the album wizard. It shows the settings when it comes, and holds them when it
// is left, and whenever they are needed meanwhile: for a preview, to save them.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CAlbumGeneratorController.h"

class CAlbumGeneratorPropertyPage : public CMirellPropertyPage {
public:
    CAlbumGeneratorPropertyPage(const QString& step, CAlbumGeneratorController& controller)
        : CMirellPropertyPage(step)
        , m_controller(controller)
    {
    }

    virtual void ShowSettings() = 0;
    [[nodiscard]] virtual bool SaveToSettings() = 0; // false: something is wrong, and the person knows what

    void OnSetActive() override { ShowSettings(); }
    bool OnWizardNext() override { return SaveToSettings(); }
    bool OnWizardBack() override { return SaveToSettings(); }

protected:
    [[nodiscard]] album::CSettings& Settings() const { return m_controller.Settings(); }

    CAlbumGeneratorController& m_controller;
};
