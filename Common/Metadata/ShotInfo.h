// ShotInfo: with what, and how, a picture was taken. What the picture doesn't tell is empty or 0.
#pragma once

#include <QString>

struct ShotInfo {
    QString fileKind = {};                     // "RAW", "DNG", "JPEG", "TIFF", "Other" or "Unknown"
    QString maker = {}, model = {}, lens = {}; // the maker by its short name: "Nikon"
    double focalLength = 0, fNumber = 0;       // millimetres; 2.8
    double exposureSeconds = 0;
    int iso = 0;
    QString light = {}; // what the camera's white balance was set to: "Cloudy"
};
