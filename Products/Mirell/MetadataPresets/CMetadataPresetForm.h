// CMetadataPresetForm: the fields of a metadata preset, to fill in.
#pragma once

#include "Products/Mirell/MetadataPresets/CMetadataPreset.h"

#include <QScrollArea>

class CDataManager;

class CMetadataPresetForm : public QScrollArea {
    Q_OBJECT

public:
    CMetadataPresetForm(const CDataManager& dataManager, CMetadataPreset& preset); // works on the preset itself
    void ShowPreset();                                                             // after it was changed from outside

    // Who can show the catalog's list of IPTC keywords gets the field's text, and answers another or nothing.
    using ChooseKeywords = std::function<std::optional<QString>(const QString& text)>;
    void OfferKeywords(ChooseKeywords choose) { m_chooseKeywords = std::move(choose); }

Q_SIGNALS:
    void Changed(); // by the person

private:
    QWidget* MakeField(size_t index, const CDataManager& dataManager);

    CMetadataPreset& m_preset;
    std::vector<std::function<void()>> m_showField;
    ChooseKeywords m_chooseKeywords;
    bool m_isShowing = false;
};
