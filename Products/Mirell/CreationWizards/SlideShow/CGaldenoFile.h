// CGaldenoFile: one slide of a project: a picture, and what people have chosen for it.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Products/Mirell/SlideShow/Engine/ShowRecords.h"

// Of the picture: what was spoken about it, if anything.
enum class SlideAudio { None = -1, File = 0, OfPicture = 1 };

struct CGaldenoFile {
    DirEntryRefCountPtr entry;
    QString caption = {}; // with placeholders of metadata fields
    SlideAudio audio = SlideAudio::OfPicture;
    QString audioFile = {};
    int transition = SlideRecord::NoTransition; // an index of SlideTransitionNames, with which it goes
    QString transitionName = {};                // movies know it by this
    int transitionMs = 2000, slideMs = 2000;
};
