// The plan of a run: which file is made of which pictures, under names that nobody else has.
#pragma once

#include "Common/Utils/CRunDrives.h"
#include "Products/Mirell/Batch/Pipeline/BatchJob.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/Batch/Pipeline/CBatchQuestions.h"

struct PlannedFile {
    enum class Place {
        New,
        Replaces,      // another file, which the person has given up
        ChangesPicture // the only one that it is made of
    };
    struct Part {
        int source; // in its unit
        BatchOutput output;
    };
    QString path;
    Place place = Place::New;
    std::vector<Part> parts;
};

// What one thread does, one after the other. Mostly one picture; all those of a common file.
struct BatchUnit {
    std::vector<BatchSource> sources;
    std::vector<PlannedFile> files;
};

struct IndexedLine {
    int picture;
    BatchLogLine line;
};

struct BatchPlan {
    std::vector<BatchUnit> units;
    std::vector<IndexedLine> log; // of those that have no place in it
    CRunDrives drives;            // of the pictures and of the new files
    uint64_t changedBytes = 0;    // of the pictures that are changed themselves
};
[[nodiscard]] BatchPlan MakeBatchPlan(const BatchJob& job, IBatchHost& host);
