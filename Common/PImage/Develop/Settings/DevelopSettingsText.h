// DevelopSettingsText: reads and changes single values of a settings text without parsing it; all else stays to the
// letter. For texts of megabytes, and for those of the old form.
#pragma once

#include <QSize>
#include <QString>

namespace orv {

class DevelopSettingsText {
public:
    explicit DevelopSettingsText(QString text = {})
        : m_text(std::move(text))
    {
    }
    [[nodiscard]] const QString& GetText() const { return m_text; }

    // A value that is missing reads as 0, and is added when set: false when the text has no place for it.
    [[nodiscard]] int GetInt(QStringView key) const;
    bool SetInt(QStringView key, int value);
    bool SetFloat(QStringView key, float value);

    [[nodiscard]] QSize GetCroppedSize() const; // of the developed picture; empty when the text doesn't tell
    void SetCroppedSize(QSize size);

    // With the keys of the old form.
    bool GetWhiteBalance(int& temperature, int& tint) const;
    [[nodiscard]] bool UsesAsShotMultipliers() const { return GetInt(u"UseMultipliersForAsShotWhiteBalance"); }
    void SetWhiteBalance(int temperature, int tint);
    void ResetGeometry();

    // The settings with the camera curve that is installed below this folder; empty without one.
    [[nodiscard]] static QString LoadDefaultCurve(const QString& folder);

private:
    bool Set(QStringView type, QStringView key, const QString& value);

    QString m_text;
};

} // namespace orv
