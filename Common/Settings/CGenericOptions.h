// CGenericOptions: what belongs to no mode, and the rows that the properties pane shows first.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

// A row of the pane: a section title, or one property by its number within its group.
struct CCustomPropertyData {
    bool isTitle = false;
    bool isCollapsed = false;
    QString title;
    int tag = -1;
    int group = -1;

    bool operator==(const CCustomPropertyData&) const = default;
};

class CGenericOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> stretchWallpaper{this, "StretchWallpaper", true};
    Option<bool> showShellContextAsDefault{this, "ShowShellContextAsDefault", false};
    Option<bool> autoRotateBrowserWarning{this, "AutoRotateBrowserWarning", true};
    Option<bool> autoRotateViewerWarning{this, "AutoRotateViewerWarning", true};
    Option<QString> theme{this, "Theme", {}, OnReset::Keep};
    Option<bool> propertyPaneHeaderRow1{this, "PropertyPaneHeaderRow1", true};
    Option<bool> propertyPaneHeaderRow2{this, "PropertyPaneHeaderRow2", true};

    QString propertyPaneTitle;
    std::vector<CCustomPropertyData> propertyRows;

    void Load() override;
    void Save() override;

private:
    OwnValues m_rows{this, propertyPaneTitle, propertyRows};
};

} // namespace orv
