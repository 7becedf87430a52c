// CCompareOptions: the tool that shows pictures side by side.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CCompareOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> compareUEWarning{this, "CompareUEWarning", false}; // where the picture is too dark
    Option<bool> compareOEWarning{this, "CompareOEWarning", false}; // and too bright
    Option<int> compareUEThreshold{this, "CompareUEThreshold", 0};  // 0 to 255
    Option<int> compareOEThreshold{this, "CompareOEThreshold", 255};
    Option<bool> compareHistogram{this, "CompareHistogram", false};
    Option<bool> compareHistRed{this, "CompareHistRed", false};
    Option<bool> compareHistGreen{this, "CompareHistGreen", false};
    Option<bool> compareHistBlue{this, "CompareHistBlue", false};
    Option<bool> compareHistGrey{this, "CompareHistGrey", true};
    Option<bool> compareText{this, "CompareText", false};
    Option<bool> prevNextButtons{this, "PrevNextButtons", true};
    Option<int> compareZoomMode{this, "CompareZoomMode", 3};
    Option<bool> compareZoomLock{this, "CompareZoomLock", true}; // all pictures zoom together
    Option<bool> comparePanLock{this, "ComparePanLock", true};
    Option<bool> compareMaximized{this, "CompareMaximized", true};
    Option<int> magnifyingGlassPower{this, "MagnifyingGlassPower", 4}; // shared with the viewer
    Option<bool> magnifyingGlassSmoothing{this, "MagnifyingGlassSmoothing", true};
    Option<bool> propertiesPanel{this, "PropertiesPanel", false};
    Option<int> windowLeft{this, "IC_WindowLeft", 0};
    Option<int> windowTop{this, "IC_WindowTop", 0};
    Option<int> windowRight{this, "IC_WindowRight", 0};
    Option<int> windowBottom{this, "IC_WindowBottom", 0};

    // What is told of the pictures, of their thumbnails and in the panel; the fields are a list of <group:field>
    Option<QString> imageMetaDataFields{this, "ImageMetaDataFields", DefaultFields()};
    Option<bool> imageShowFileName{this, "ImageShowFileName", true};
    Option<bool> imageShowFileSize{this, "ImageShowFileSize", true};
    Option<bool> imageShowDims{this, "ImageShowDims", true};
    Option<bool> imageShowType{this, "ImageShowType", true};
    Option<bool> imageShowDate{this, "ImageShowDate", true};
    Option<bool> imageFieldNames{this, "ImageFieldNames", true};
    Option<bool> imageShowMetaData{this, "ImageShowMetaData", true};
    Option<QString> thumbMetaDataFields{this, "ThumbMetaDataFields", DefaultFields()};
    Option<bool> thumbShowFileName{this, "ThumbShowFileName", true};
    Option<bool> thumbShowFileSize{this, "ThumbShowFileSize", false};
    Option<bool> thumbShowDims{this, "ThumbShowDims", false};
    Option<bool> thumbShowType{this, "ThumbShowType", false};
    Option<bool> thumbShowDate{this, "ThumbShowDate", false};
    Option<bool> thumbFieldNames{this, "ThumbFieldNames", false};
    Option<bool> thumbShowMetaData{this, "ThumbShowMetaData", true};
    Option<QString> propPanelMetaDataFields{this, "PropPanelMetaDataFields", DefaultFields()};
    Option<bool> propPanelShowFileName{this, "PropPanelShowFileName", true};
    Option<bool> propPanelShowFileSize{this, "PropPanelShowFileSize", true};
    Option<bool> propPanelShowDims{this, "PropPanelShowDims", true};
    Option<bool> propPanelShowType{this, "PropPanelShowType", true};
    Option<bool> propPanelShowDate{this, "PropPanelShowDate", true};
    Option<bool> propPanelFieldNames{this, "PropPanelFieldNames", true};
    Option<bool> propPanelShowMetaData{this, "PropPanelShowMetaData", true};

    void SetDefaults() override { } // this tool keeps its settings

private:
    static QString DefaultFields();
};

} // namespace orv
