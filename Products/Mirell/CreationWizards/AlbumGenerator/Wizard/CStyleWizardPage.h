// CStyleWizardPage: the styles, with a picture of each, and the settings that were saved for the chosen one.
#pragma once

#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CAlbumGeneratorPropertyPage.h"

class QComboBox;
class QLabel;
class QListWidget;
class QPushButton;

class CStyleWizardPage final : public CAlbumGeneratorPropertyPage {
    Q_OBJECT

public:
    explicit CStyleWizardPage(CAlbumGeneratorController& controller);

    void ShowSettings() override;
    [[nodiscard]] bool SaveToSettings() override;

private:
    class CStylePicture;

    void OnStyleSelected(int index);
    void Load();
    void Delete();
    void UpdateStyleControls();

    QListWidget* m_styles;
    CStylePicture* m_picture;
    QLabel* m_label;
    QComboBox* m_names;
    QPushButton *m_load, *m_delete;
};
