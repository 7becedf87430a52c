// Carries out what a person has decided about duplicates: files go to the trash, others get new names.
//
// A file is only deleted while another one like it stays, with all that people have done with it; otherwise the person
// is asked. Sidecars, originals, records and windows follow their files.
#pragma once

#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Products/Mirell/Duplicates/Engine/CDFinder.h"

struct DuplicateReport {
    int deleted = 0, renamed = 0;
    QStringList left;       // what wasn't done, and why
    QStringList otherNames; // that files have got, since theirs were taken
    bool wasCancelled = false;
};

enum class DuplicateLoss {
    Picture, // no other copy stays
    Work,    // one does, without the rating, the sidecar or the like
};

struct DuplicateHost {                                 // asked on the worker
    std::function<bool(int done, int count)> progress; // false: the person has cancelled
    std::function<FileOpAnswer(const FileOpContext&, FileOpKind)> decide;
    std::function<FileOpAnswer(const QString& path, DuplicateLoss)> askAboutLoss; // Continue deletes it; Skip, Cancel
};

// What was done has no mark and no new name any more, so that a run which was cancelled can go on.
[[nodiscard]] DuplicateReport RunDuplicateActions(CDFinder& finder, CDataManager& data, const DuplicateHost& host);
