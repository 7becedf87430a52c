// CImageSettingsWizardPage: the sizes and formats of an album's pictures, what is said about them, colours and fonts,
// and the pace of the slide show.
#pragma once

#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CAlbumGeneratorPropertyPage.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QPushButton;
class CMirellIntegerEdit;

class CImageSettingsWizardPage final : public CAlbumGeneratorPropertyPage {
    Q_OBJECT

public:
    struct Actions {
        std::function<void(QWidget* owner)> preview; // with the settings as they are then
        std::function<bool()> mayCreate;             // the last question before the album is made
    };
    CImageSettingsWizardPage(CAlbumGeneratorController& controller, Actions actions);

    void ShowSettings() override;
    [[nodiscard]] bool SaveToSettings() override;
    bool OnWizardNext() override { return SaveToSettings() && m_actions.mayCreate(); }

private:
    [[nodiscard]] QWidget* MakeThumbnailGroup();
    [[nodiscard]] QWidget* MakePictureGroup();
    [[nodiscard]] QWidget* MakeLookGroup();
    [[nodiscard]] QPushButton* MakeTagsButton(std::vector<int>& tags, const QString& title);
    [[nodiscard]] uint32_t GetThumbnailFormat() const;
    void EnableImageControls();

    const Actions m_actions;

    CMirellIntegerEdit *m_rows, *m_columns, *m_thumbnailWidth, *m_thumbnailHeight, *m_imageWidth, *m_imageHeight,
        *m_delay;
    QCheckBox *m_isSquare = nullptr, *m_convertToJpeg = nullptr, *m_reduce = nullptr, *m_includeFullSize = nullptr;
    QComboBox* m_format;
    QPushButton *m_formatOptions, *m_jpegOptions;
    QLabel *m_rowsLabel, *m_columnsLabel, *m_delayNote;

    // What the dialogs change, until the page is left.
    QByteArray m_thumbnailParams, m_imageParams;
    std::vector<int> m_thumbnailTags, m_imageTags;
};
