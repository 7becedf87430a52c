// BatchJob: what a tool wants done to pictures. RunBatch does it, on all cores.
//
//     BatchJob job{.pictures = entries, .existing = OWM_ASK};
//     job.plan = [=](const BatchSource& source) -> orv::Result<std::vector<BatchOutput>> {
//         BatchOutput output{.path = …, .format = source.GetFormat()};
//         output.steps = {{Str(…, "Sepia"), [=](BatchPicture& picture, const orv::Progress& progress) {
//                              picture.pixels = MakeSepia(picture.pixels, progress);
//                              return orv::Result<>();
//                          }}};
//         return std::vector{output};
//     };
//     const BatchReport report = RunBatch(dataManager, job, host);
//
// First all pictures are planned in their order, on one thread: names are settled, and existing files asked about. Then
// each picture is decoded once, and every output gets its own copy to change. So nothing depends on the number of
// cores. What a tool hands over holds its own copies of settings: several threads call it at a time.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/Threads/Parallel.h"
#include "Products/Mirell/Batch/Pipeline/BatchFolder.h"

#include <QSize>
#include <QTransform>

// A picture as the plan sees it.
struct BatchSource {
    DirEntryRefCountPtr entry; // a link's target
    QString path;
    int index = 0;      // in the job
    QString firstPath;  // of the job's first picture
    bool stays = false; // it is read-only, and the person keeps it when the others are removed

    // Opens the file at the first question about it.
    [[nodiscard]] orv::Image& GetImage() const;
    [[nodiscard]] uint32_t GetFormat() const; // by its bytes, which may differ from its name
    void Close() const { image.reset(); }

    mutable std::shared_ptr<orv::Image> image = {}; // ask GetImage
};

// A page on its way through the steps: upright, in its own depth and with its alpha.
struct BatchPicture {
    orv::CDIBPtr pixels;
    QSize fullSize;     // in its file: the pixels may have been decoded smaller, see BatchOutput::firstResizesTo
    QByteArray profile; // what the colours mean; empty: the usual ones
    std::shared_ptr<const CMetadataList> metadata;
    ExifMetadata exif; // what the new file says instead
    DirEntryRefCountPtr entry;
    int page = 0;
    bool isRaw = false;
    QTransform moved = {}; // where its places have gone, in parts of the picture; see MoveMarks
};

// Error::code of a plan or a step: nothing went wrong, but this file isn't to be written. The log says "Skipped".
inline constexpr int BatchSkips = -1000;

struct BatchStep {
    QString name; // for the log and the progress
    // The failure is a sentence for people. Empty pixels are one too.
    std::function<orv::Result<>(BatchPicture& picture, const orv::Progress& progress)> run;
};

// For a tool that makes a file without decoding it: turning without loss, changing metadata.
struct BatchFileWork {
    QString source, target; // the same when the picture itself is changed
    orv::ImageSaver::Existing existing;
    std::function<orv::Result<>()> beforeReplacing; // when the new file is safe on disk; its failure ends the work
    orv::IOriginalsController* originals;           // null unless the picture itself is changed
    orv::Progress progress;
};

// A file that is to be written.
struct BatchOutput {
    QString path;                // as the tool wants it; the run gives it a number when another file has or gets it
    bool changesPicture = false; // the path is the picture's own, and nobody is asked about that
    uint32_t format = 0;         // 0: the picture's own
    QByteArray options = {};     // a block of the encoder; empty: its defaults
    std::vector<int> pages = {}; // of the picture; empty: all that the format can hold
    bool leavesPagesOut = false; // the person wants only some: the log doesn't mention the others
    bool joinsLast = false;      // its pages go behind those of the output before it, of whatever picture

    std::vector<BatchStep> steps = {};
    int copiesInSteps = 1; // how many more pictures of its size they hold at a time, at most
    // Set when the first step gives the picture another size and does nothing else: that size, from the true one. A
    // smaller one may be decoded so, which takes a third less time; a larger one counts as the memory that is needed.
    std::function<QSize(QSize fullSize)> firstResizesTo = {};
    std::optional<QString> developSettings = {}; // of a RAW file, in place of its own
    int area = 0;                                // of a drawing: it is drawn with about so many pixels
    std::function<orv::Result<>(const BatchFileWork& work)> write = {}; // in place of all that

    int pixelFormat = -1; // of PixelFormat.h; -1: as the picture has it
    bool keepsMetadata = true;
    bool asksAboutSound = true;   // false: the tool sees to spoken notes itself
    bool embedsProfile = true;    // else the colours are turned into the usual ones
    bool keepsReadOnly = false;   // a copy of a read-only picture is read-only too
    bool keepsTime = false;       // when it was last changed; of several pictures the latest
    bool keepsCatalogData = true; // rating, keywords, categories
    bool keepsOriginal = true;    // when the picture itself is changed
    bool canBeTakenBack = false;  // so no later version of it goes to the trash
    int resolution = 0;           // pixels per inch; 0: as the picture says
    // When the file is safe and the catalog knows it. A failure is only logged.
    std::function<orv::Result<>(const DirEntryRefCountPtr& written)> afterwards = {};
};

using MoveMetadata
    = std::function<std::shared_ptr<const CMetadataList>(const std::shared_ptr<const CMetadataList>& list)>;

struct BatchJob {
    CDirRefTable pictures = {};
    QString title = {}; // for the next start, when the program is killed amid pictures that are changed themselves
    OverWriteMode existing = OWM_ASK;
    bool numbersFromOne = false; // photo_1.jpg is the first number that is tried, not photo_2.jpg
    bool removesSources = false; // to the trash, once all their pages are safe in new files
    bool asksAboutLosses = true; // audio note, profile, EXIF and IPTC data that a format can't hold
    orv::CDIBPtr pixels = {};    // of what is on the screen, in place of the only picture's file
    QByteArray profile = {};     // of those
    std::shared_ptr<const CMetadataList> metadata = {}; // likewise, for the case that the file has gone
    MoveMetadata moveMarks = {};                        // what either marks goes where it lies in those pixels
    int threads = 0;                                    // 0: as many as there are cores and memory
    // For the pixels of all that are worked on at a time.
    uint64_t mostMemory = uint64_t(2) << 30;

    // A failure is logged, and the others go on. No output: there is nothing to do for this one.
    std::function<orv::Result<std::vector<BatchOutput>>(const BatchSource& source)> plan = {};
};
