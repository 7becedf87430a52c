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

Q_SIGNALS:
    void Changed(); // by the person

private:
    QWidget* MakeField(size_t index, const CDataManager& dataManager);

    CMetadataPreset& m_preset;
    std::vector<std::function<void()>> m_showField;
    bool m_isShowing = false;
};
