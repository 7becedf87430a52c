// CExportSettings: one copy that an export makes of every picture. ExportPresets keeps such settings under names.
#pragma once

#include "Common/PImage/SizeConversions.h"

#include <QByteArray>
#include <QString>

struct CExportSettings {
    enum EnlargeReduce { OnlyEnlarge, OnlyReduce, Both };
    enum Mode { Box, TurnedBox, LongSide, ShortSide, Percent }; // the first four are ScaledRectType

    CExportSettings();

    bool renames = false;
    QString nameTemplate;   // see NameTemplate.h
    bool hasNumbers = true; // # becomes digits, else letters
    int startNumber = 0;

    QString folder; // unless it is that of the picture
    bool isBesidePicture = true, hasSubfolder = false;
    QString subfolder;

    uint32_t format; // a JPEG file
    int pixelFormat = -1;
    QByteArray options; // of the encoder; empty: those that were used last for saving
    bool convertsColours = false;
    QString profile; // file name
    int renderingIntent = 0;

    bool resizes = false;
    int units = 0;          // LengthUnit
    int resolutionUnit = 2; // PrintResolution::Unit
    int enlargeReduce = Both, mode = TurnedBox;
    bool keepsProportions = true;
    int resolution = 240; // written into the file also when it isn't resized
    double width = 800, height = 600;
    int widthPercent = 100, heightPercent = 100;
    int method = 5; // ResampleAlgorithm
    double sharpness = 0;

    bool keepsMetadata = true, keepsCatalogData = true, keepsTime = false;

    bool hasAction = false, isDeveloped = false;
    QString action;
    QString developPreset, developText;

    bool operator==(const CExportSettings&) const = default;

    [[nodiscard]] QString ToText() const;
    void ReadText(const QString& text); // what it doesn't name, or names wrongly, stays

    [[nodiscard]] QSize ComputeSize(QSize picture) const;
    [[nodiscard]] int GetPixelsPerInch() const;
    // Why nothing can be exported with it; empty when all is well.
    [[nodiscard]] QString FindFault() const;
};
