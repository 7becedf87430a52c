// CGaldenoOptions: all that the slide-show wizard is told beside the slides. A value: projects keep it, and the
// person's settings do from one time to the next.
//
// CGaldenoOptions.cpp has the table of its fields with their names in both places.
#pragma once

#include "Common/Base/Values.h"
#include "Common/Utils/FontRecord.h"

#include <QStringList>

enum class ShowKind { Program, ScreenSaver, Flash };

struct CGaldenoOptions {
    ShowKind kind = ShowKind::Program;
    int opensProject = 0; // instead of beginning a new one
    QStringList recentFiles = {};

    // Programs and screen savers. Flags are 0 or 1.
    int savesProject = 1;
    int delay = 3, autoAdvance = 1, audioMode = 0, exif = 0, stretchImages = 0, stretchVideo = 0, cacheSize = 5;
    int autoHide = 1, direction = 0, repeat = 1, outputSize = 5;
    int useHeader = 0, headerAlign = 1, useHeaderBox = 1;
    int useFooter = 0, footerAlign = 1, useFooterBox = 1;
    int captionAlign = 1, useCaptionBox = 1;
    orv::ColorRef background{}, footerBox{}, captionBox{}, headerBox{};
    orv::ColorRef footerColour{0xFFFFFF}, captionColour{0xFFFFFF}, headerColour{0xFFFFFF};
    QString captionText = {}, footerText = {}, headerText = {}, outputFolder = {}, projectFolder = {};
    QStringList audioFiles = {};
    orv::FontRecord footerFont = {}, headerFont = {}, captionFont = {};

    // Flash movies.
    int transitionSeconds = 2, delaySeconds = 2, framesPerSecond = 30;
    int stretch = 0, flashRepeat = 1, showButtons = 0, generateHtml = 1, manualAdvance = 0, savesFlashProject = 1;
    int flashWidth = 400, flashHeight = 400, flashDirection = 0;
    uint32_t flashBackground = 0; // 0x00RRGGBB

    [[nodiscard]] static CGaldenoOptions Load(); // of the last time
    void Save() const;
    void SetDefaults(); // for a new project

    void AddRecentProject(const QString& path); // ten of them, the newest first

    // Pixels that pictures are fitted into; empty: they keep their size.
    static constexpr int Sizes[][2] = {{640, 480}, {800, 600}, {1024, 768}, {1280, 1024}, {1600, 1200}, {0, 0}};

    bool operator==(const CGaldenoOptions&) const = default;
};
