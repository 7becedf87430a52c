// Small option groups of single modes and dialogs.
#pragma once

#include "Common/Settings/ITilesPickerOptions.h"

namespace orv {

class CCalendarViewOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<int> calendarViewMode{this, "CalendarViewMode", 4, OnReset::Keep};
    Option<bool> calendarUse24HourClock{this, "CalendarUse24HourClock", false};
    Option<int> calendarStartOfWeek{this, "CalendarStartOfWeek", -1}; // 0: Sunday; -1: as the language has it
    Option<bool> calendarUseFileListFilters{this, "CalendarUseFileListFilters", false};
    Option<int> calendarGroupName{this, "CalendarGroupName", 8};
    Option<int> calendarTagName{this, "CalendarTagName", 89};       // the date that places a picture
    Option<bool> calendarCombines{this, "CalendarCombines", false}; // dates narrow what is shown
    Option<QString> calendarYearTime{this, "CalendarYearTime", {}, OnReset::Keep};
    Option<QString> calendarMonthTime{this, "CalendarMonthTime", {}, OnReset::Keep};
    Option<QString> calendarMonthExpandedTime{this, "CalendarMonthExpandedTime", {}, OnReset::Keep};
    Option<QString> calendarDayTime{this, "CalendarDayTime", {}, OnReset::Keep};
};

class CMediaOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> openMediaWithDefaultPlayer{this, "OpenMediaWithDefaultPlayer", false, OnReset::Keep};
};

class CMediaModeOptions
    : public COptionsTemplate
    , public ITilesPickerOptions {
public:
    explicit CMediaModeOptions(const QString& keyPath)
        : COptionsTemplate(keyPath)
        , ITilesPickerOptions(this, "MediaMode")
    {
    }

    Option<bool> showWelcomeScreen{this, "MediaModeShowWelcomeScreen", true};
    Option<bool> showOrphan{this, "MediaModeShowOrphan", false};
    Option<bool> connectToManageMode{this, "MediaModeConnectToManageMode", false, OnReset::Keep}; // takes the selection
    Option<bool> showInfoTips{this, "MediaModeShowInfoTips", false};
    Option<bool> showPopupsWithShift{this, "MediaModeShowPopupsWithShift", false};
    Option<bool> autoHideInfoTips{this, "MediaModeAutoHideInfoTips", false};
    Option<bool> showTextInfoTips{this, "MediaModeShowTextInfoTips", true};
    Option<bool> showTipThumbs{this, "MediaModeShowTipThumbs", true};
    Option<int> thumbHeight{this, "MediaModeThumbHeight", 120};
    Option<int> groupByID{this, "MediaModeGroupByID", 0, OnReset::Keep};
    Option<bool> groupReverse{this, "MediaModeGroupReverse", false, OnReset::Keep};
    Option<int> groupingFieldTag{this, "MediaModeGroupingFieldTag", -1, OnReset::Keep};
    Option<int> sortFieldTag{this, "MediaModeSortFieldTag", 4, OnReset::Keep};
    Option<bool> sortReverse{this, "MediaModeSortReverse", false, OnReset::Keep};

    // What the list is filtered by, in this run only.
    enum class RatingFilter { AtLeast, AtMost, Exactly };
    RatingFilter ratingFilter = RatingFilter::AtLeast;
    int ratingFilterValue = 0; // 0: none
    int labelFilterValue = 0;
    bool taggedFilter = false;

    void Load() override
    {
        COptionsTemplate::Load();
        LoadItems(OpenKey());
    }
    void Save() override
    {
        const CRegistryTransaction transaction;
        COptionsTemplate::Save();
        SaveItems(OpenKey());
    }
};

class CDefaultPhotoViewerOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    // Off: who chose another viewer isn't asked again and again.
    Option<bool> alwaysCheckDefaultPhotoViewerAtStartup{this, "AlwaysCheckDefaultPhotoViewerAtStartup", false};
};

class CAutoAdvanceOptions : public COptionsTemplate { // to the next picture, after something was assigned
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> enabledManage{this, "EnabledManage", false};
    Option<bool> enabledView{this, "EnabledView", false};
    Option<bool> tagEnabled{this, "TagEnabled", true};
    Option<bool> labelEnabled{this, "LabelEnabled", true};
    Option<bool> ratingEnabled{this, "RatingEnabled", true};
    Option<bool> categoryEnabled{this, "CategoryEnabled", false};
    Option<bool> keywordEnabled{this, "KeywordEnabled", false};
};

class CBatchOperationsOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> dontShowConvertErrorLog{this, "DontShowConvertErrorLog", false};
    Option<bool> dontShowRenameErrorLog{this, "DontShowRenameErrorLog", false};
    Option<bool> dontShowResizeErrorLog{this, "DontShowResizeErrorLog", false};
};

class CPeopleModeOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> dontShowConfirmAllPrompt{this, "DontShowConfirmAllPrompt", false};
    Option<bool> dontShowDenyAllPrompt{this, "DontShowDenyAllPrompt", false};
    Option<bool> dontShowDeletePrompt{this, "DontShowDeletePrompt", false};
    Option<int> peopleModeThumbnailType{this, "PeopleModeThumbnailType", 0};
    Option<int> peopleModeFolderPaneViewType{this, "PeopleModeFolderPaneViewType", 0};
    Option<int> peopleModeUnnamedViewType{this, "PeopleModeUnnamedViewType", 0};
};

class CFaceDetectionOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> enableFaceDetection{this, "EnableFaceDetection", true};
    Option<bool> runFaceDetectionIfFileModified{this, "RunFaceDetectionIfFileModified", false};
    Option<bool> enableFaceDetectionInIndexer{this, "EnableFaceDetectionInIndexer", true};
    Option<bool> faceRecognitionEnabled{this, "FaceRecognitionEnabled", true};
    Option<int> faceRecognitionSliderPos{this, "FaceRecognitionSliderPos", 1}; // 0 to 2
};

class CFaceDetectionSearchOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<int> faceSearchByNameType{this, "FaceSearchByNameType", 0};
};

class CGuidelineOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<ColorRef> guidelineColours{this, "GuidelineColours", ColorRef{0xE1E132}};
    Option<bool> rulersLoadDPIFromMetaData{this, "RulersLoadDPIFromMetaData", true};
    Option<int> rulersPPI{this, "RulersPPI", 300};
    Option<int> units{this, "Units", 2};

    [[nodiscard]] bool SavesAtEnd() const override { return false; }
};

class CMirellSyncOptions : public COptionsTemplate { // the folder of phone pictures in the folder tree
public:
    using COptionsTemplate::COptionsTemplate;

    Option<ItemId> rootFolder{this, "MirellSyncRootFolderPIDL"};
    Option<QString> serverName{this, "MirellSyncServerName"};
    Option<bool> showOnFolderTree{this, "ShowMirellSyncRootOnFolderTree", true};

    void SetDefaults() override { }
};

} // namespace orv
