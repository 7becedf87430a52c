// CAlbumGeneratorController: what the album wizard works on: the styles, the settings of the chosen one, and those that
// were saved under names. It shows nothing. For the window's thread.
#pragma once

#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/CAlbumGenerator.h"

class CAlbumGeneratorController {
public:
    // Reads the styles beside the program and begins with the last one. The failure is a sentence for people.
    orv::Result<> LoadStyles();

    [[nodiscard]] const std::vector<album::CStyle>& GetStyles() const { return m_styles; }
    [[nodiscard]] int GetStyleIndex() const { return m_style; }
    [[nodiscard]] const album::CStyle& GetStyle() const { return m_styles[size_t(m_style)]; }
    [[nodiscard]] album::CSettings& Settings() { return m_settings; }

    // The settings of the style that is left are kept, and those that the new one had last come back.
    void SelectStyle(int index);
    enum class Begin { WithLastUsed, WithDefaults };
    void ResetSettings(Begin begin);
    void SaveLastUsedSettings() const;
    [[nodiscard]] static QString GetUsualOutputFolder(); // our own suggestion: it is made without a question

    // Named settings belong to a style. Failures are sentences for people.
    [[nodiscard]] const QString& GetSettingsName() const { return m_settingsName; } // chosen or saved last
    enum class NameCheck { Free, TooLong, Taken };
    [[nodiscard]] NameCheck CheckSettingsName(const QString& name) const;
    orv::Result<> SaveSettings(const QString& name);
    orv::Result<> LoadSettings(const QString& name);
    bool DeleteSettings(const QString& name); // to the trash

private:
    [[nodiscard]] QString GetSettingsFolder(const QString& below = {}) const; // of the style; it is made
    [[nodiscard]] QString GetSettingsPath(const QString& name) const;
    void FindSampleLogo();

    std::vector<album::CStyle> m_styles;
    int m_style = 0;
    album::CSettings m_settings;
    QString m_settingsName;
};

// Names for the new files: those of the pictures without their extensions. Case doesn't count: the album may go where
// it doesn't.
[[nodiscard]] QStringList BuildImageNames(const CDirRefTable& pictures);
[[nodiscard]] bool HaveEqualNames(const QStringList& names);
void MakeImageNamesUnique(QStringList& names); // "a", "A" and "a" become "a1", "A2" and "a"
