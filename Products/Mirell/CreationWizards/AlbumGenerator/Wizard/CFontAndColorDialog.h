// CFontAndColorDialog: the colours and fonts that a style lets people change.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Documents/CSettings.h"

class CFontAndColorDialog : public CMirellDialog {
    Q_OBJECT

public:
    // `preview` shows the album with the settings as they are then.
    CFontAndColorDialog(
        QWidget* owner, const album::CStyle& style, album::CSettings& settings, std::function<void(QWidget*)> preview);

    void accept() override;

private:
    void Fill();
    [[nodiscard]] QWidget* MakeColorField(orv::ColorRef& color, const QString& name);
    void Preview();

    const album::CStyle& m_style;
    album::CSettings& m_settings;
    const std::function<void(QWidget*)> m_preview;
    std::vector<album::CColorSetting> m_colors; // as they are in the dialog
    std::vector<album::CFontSetting> m_fonts;
    CFormPage* m_form = nullptr;
};

// "#00FF80" or "00ff80".
[[nodiscard]] std::optional<orv::ColorRef> ParseHtmlColor(const QString& text);
