// CBatchResizeParams: how pictures get another size. Presets keep it (CToolPreset).
//
// Sizes are stored in pixels, in whatever unit a person sees them.
#pragma once

#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/Presets/CORVPreset.h"
#include "Products/Mirell/Batch/Pipeline/BatchJob.h"

struct CBatchResizeParams {
    enum class ResizeType { Pixels, Percentage, PrintSize, LongEdge, ShortEdge };
    enum class ResizeDirection { Enlarge, Reduce, Both };
    enum class FitWithin { WidthOnly, HeightOnly, Inside, Around }; // the last two: the box of both sides
    enum class Units { Inches, Centimetres, Millimetres, Pixels };

    struct Box {
        double height, width;
        bool keepsAspect = true;
        ResizeDirection direction = ResizeDirection::Both;
        FitWithin fit = FitWithin::Inside;
        Units units = Units::Pixels; // these two of a print size only
        int resolution = 72;         // pixels per inch

        bool operator==(const Box&) const = default;
    };
    struct Edge {
        double size = 600;
        Units units = Units::Pixels;
        ResizeDirection direction = ResizeDirection::Both;
        int resolution = 72;

        bool operator==(const Edge&) const = default;
    };

    CBatchResizeParams();

    ResizeType type = ResizeType::Pixels;
    Box percentage{50, 50}, pixels{600, 800},
        print{432, 288, true, ResizeDirection::Both, FitWithin::Inside, Units::Inches};
    Edge longEdge, shortEdge;

    BatchTarget target; // beside the pictures, under new names
    bool keepsTime = true, keepsMetadata = true, keepsCatalogData = true;
    QByteArray jpegOptions; // empty: the defaults
    int method = orv::IPR_LANCZOS;

    bool operator==(const CBatchResizeParams&) const = default;

    [[nodiscard]] QJsonObject ToJson() const;
    orv::PresetResult FromJson(const QJsonObject& own); // a failure changes nothing

    // The new size, or why this picture is left out.
    [[nodiscard]] orv::Result<QSize> ComputeTargetSize(QSize source) const;
    [[nodiscard]] BatchJob MakeJob(const CDirRefTable& pictures) const;
};

[[nodiscard]] double PixelsToUnits(CBatchResizeParams::Units units, int resolution, double pixels);
[[nodiscard]] double UnitsToPixels(CBatchResizeParams::Units units, int resolution, double value);
