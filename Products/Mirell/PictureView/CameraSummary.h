// CameraSummary: how a picture was taken, short enough for a card. Any thread; reading may open the file.
#pragma once

#include <QString>

#include <array>
#include <vector>

class IDirEntry;

struct CameraSummary {
    // An icon of the theme's set, or a few letters as on the dial of a camera; neither: not known.
    struct Sign {
        QString icon = {}, letters = {};
        QString tip = {};
    };
    struct Value {
        QString number = {}, unit = {};
        QString tip = {};
    };

    QString model, lens, dimensions, fileSize;
    std::array<Sign, 5> signs;   // exposure program, white balance, metering, flash, RAW
    std::array<Value, 5> values; // ISO, aperture, shutter, compensation, focal length
    QString footer;              // the first of the wanted fields that has a value
};

[[nodiscard]] CameraSummary ReadCameraSummary(const IDirEntry& entry, const std::vector<int>& footerFields);
