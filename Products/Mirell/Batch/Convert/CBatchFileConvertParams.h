// CBatchFileConvertParams: how pictures are written again in another format. Presets keep it (CToolPreset).
#pragma once

#include "Common/Presets/CORVPreset.h"
#include "Products/Mirell/Batch/Pipeline/BatchJob.h"

struct CBatchFileConvertParams {
    CBatchFileConvertParams();

    uint32_t format;    // a JPEG file
    QByteArray options; // of its encoder; empty: its defaults
    BatchTarget target;
    bool keepsTime = true, removesOriginals = false, keepsMetadata = true, keepsCatalogData = true;

    enum class Pages { All, First } pages = Pages::All;
    enum class Files { Merged, OnePerPage, OnePerPicture } files = Files::OnePerPicture;
    static constexpr int MostMegapixels = 99;
    int megapixels = 1; // of a drawing, when it doesn't get its own size
    bool hasOwnSize = true, isSmoothed = false;

    bool operator==(const CBatchFileConvertParams&) const = default;

    [[nodiscard]] QJsonObject ToJson() const;
    orv::PresetResult FromJson(const QJsonObject& own); // a failure changes nothing

    [[nodiscard]] bool CanHoldPages() const; // the format, several in one file
    [[nodiscard]] BatchJob MakeJob(const CDirRefTable& pictures) const;
};
