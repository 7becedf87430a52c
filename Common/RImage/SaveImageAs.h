// SaveImageAs: saves a picture under a name and in a format that the person or the caller chooses.
//
//     SaveAsParams params;
//     params.owner = this;
//     params.sourcePath = entry->GetPath();
//     params.page = view->GetPage();
//     if (SaveImageAs(params))
//         Show(params.targetPath);
//
// It asks, warns of what the format would lose, shows progress and says when it fails, all through ISaveDialogs. The
// work runs on another thread meanwhile: windows go on painting, and their timers and ports go on too.
#pragma once

#include "Common/Metadata/CMetadataList.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/DecodeParams.h"
#include "Common/PlugIns/CodecLease.h"
#include "Common/Settings/COptions.h"

#include <QRect>
#include <QTransform>

class QWidget;

namespace orv {

class Image;
class IOriginalsController;
struct DocumentState;

enum class SaveAsMode {
    Ask,
    AskWhenNeeded, // "Save": only when the format can't be written
    Silent         // no window at all, and on any thread. Without ISaveDialogs every mode is this one
};

struct SaveAsParams {
    // What is saved. The source is decoded anew, whole and with all its depth.
    QString sourcePath;
    std::shared_ptr<Image> sourceImage;            // for pictures that lie in no file; it stays as it is
    int page = 0;                                  // the one that is meant; formats with pages get the others too
    CDIBPtr pixels;                                // when given, they take the place of that page
    std::optional<QTransform> moved;               // where its points lie in those, or in the document; else resized
    std::shared_ptr<const CMetadataList> regained; // faces that are in those again, and that the source lacks
    int turnDegrees = 0;                           // then the page is turned clockwise by full quarters
    QRect crop;                                    // then this part of it is taken; empty: all
    std::shared_ptr<const CMetadataList> metadata; // its kinds replace those of the source
    ExifMetadata exifOverrides;
    bool keepHighBitDepth = true;
    DecodeMode decodeMode = DecodeMode::Display;

    // In the place of that page too. Only then ORVC is offered, which keeps the layers; other formats get it flattened.
    std::shared_ptr<const DocumentState> document;
    bool keepDeepLayers = true; // 16 bits in an ORVC file; the dialog asks when there are any

    // What is proposed; afterwards what was chosen.
    QString targetPath;        // empty: the source's; a mere name lies in `initialFolder`, else beside the source
    uint32_t targetFormat = 0; // 0: that of the target's extension, else the source's
    QByteArray options;        // of the format's encoder; empty: the remembered ones
    bool embedProfile = true;  // without it the colours are turned into the usual ones
    bool keepMetadata = true;
    bool keepCatalogData = true; // else the file doesn't tell it; in the catalog the caller carries it over
    bool turnsWhite = false;     // the person knows that what is erased becomes white in such a format

    SaveAsMode mode = SaveAsMode::Ask;
    QWidget* owner = nullptr;
    QString title; // of the dialog; empty: the usual one
    QString initialFolder;
    QString optionsKey = QString::fromUtf16(ApplicationKeyPath); // where choices are remembered; empty: nowhere
    QString optionsPrefix = QStringLiteral("SaveOptions");
    bool showKeepMetadata = true, showKeepCatalogData = true;
    bool warnOfLosses = true, showErrors = true;
    bool offersDng = false;     // set by SaveImageAs: for a camera's own file, whole
    bool protectSource = false; // the source itself is refused as the target

    IOriginalsController* originals = nullptr; // keeps what the target was: the source's original, another's record
    bool keepOriginal = true;                  // when the target is the source itself
    PlugInProgress progress;                   // called on the thread that works
    // Around the writing, on the thread that works. Before it calls `write`, it may give both paths anew: others may
    // have renamed the picture while something was asked.
    std::function<int(const std::function<int()>& write)> aroundWriting;
    // Told there when the source is one picture: where its points lie in what is written. Faces go along.
    std::function<void(QSize before, QSize now, const QTransform& points)> onMoved;

    int error = 0; // afterwards: why nothing was saved, a PlugInError; PlugInCancelled when the person said no
};

// True when the file was written. An existing target is replaced whole or not at all; another picture
// that had the name goes to the trash.
[[nodiscard]] bool SaveImageAs(SaveAsParams& params);

} // namespace orv
