// BuildPdf: makes the PDF files that the wizard was asked for. On a worker.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Pdf/PDFExport.h"

enum class PDFKind { Show, Single, Separate };

struct PDFOrder {
    PDFKind kind = PDFKind::Show;
    CDirRefTable pictures = {};
    QString output = {};     // the file; a folder for separate ones
    bool mayReplace = false; // separate ones: files that are there; else the new ones get numbers
    bool fullScreen = false;

    // Of shows. A transition leads from its picture to the next one, the last to the first.
    std::vector<orv::PDFTransition> transitions = {};
    int order = orv::PDFSlideExport::AsAdded;
    int transitionSeconds = 2, displaySeconds = 2;
    bool repeat = false, manual = false;
    orv::ColorRef background{};
};

enum PDFStep { Pictures, Document };
using PDFProgress = std::function<bool(int step, double part)>; // on several threads; false stops it (ECANCELED)

// The files that were written: all, or none and a sentence for people.
[[nodiscard]] orv::Result<QStringList> BuildPdf(const PDFOrder& order, const PDFProgress& progress);

// Whether separate documents would meet files that are there.
[[nodiscard]] bool AnyOutputExists(const CDirRefTable& pictures, const QString& folder);
