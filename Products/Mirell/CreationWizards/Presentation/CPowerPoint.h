// CPowerPoint: makes a presentation of pictures, as a ".pptx" file: a new one, one from a template, or a copy of one to
// which slides are added.
//
//     CPowerPoint presentation{.pictures = entries, .output = path};
//     const Result<QStringList> built = presentation.Build(progress);         on a worker
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/CreationWizards/Presentation/SlideGrid.h"
#include "Products/Mirell/SlideShow/Engine/SlideText.h"

#include <functional>

struct CPowerPoint {
    CDirRefTable pictures = {};
    QString output = {}; // a file that is there is replaced
    QString base = {}; // the template, or the presentation that gets the slides; it stays as it is. Empty: a plain one
    bool comesLast = false; // behind the slides of the base, else before them

    SlideLayout layout = {};
    int slideSeconds = 3;
    bool linksToFiles = false; // those that office programs can show; the others are stored

    // Only slides of one picture have titles and notes.
    SlideText title = {}, caption = {}, notes = {};

    enum Step { Pictures, File };
    using Progress = std::function<bool(int step, double part)>; // on several threads; false stops it (ECANCELED)

    // Answers the pictures that can't be read: their places stay free. A failure is a sentence for people, and
    // leaves the file that was there.
    [[nodiscard]] orv::Result<QStringList> Build(const Progress& progress) const;

    [[nodiscard]] SlideText GetTitle() const { return layout.GetCount() == 1 ? title : SlideText(); }
    [[nodiscard]] SlidePlaces GetPlaces(QSizeF slide) const;
};
