// The layers of an ORVC file. To everybody else such a file is a picture of one page, the flattened one: see Image.
//
//     if (const auto file = LoadLayeredFile(path, manager.GetArchiveFolder(), progress))
//         manager.SetState(file->document);
//
// SaveImageAs writes one from SaveAsParams::document. None of this needs a window, and all of it waits for the disk.
#pragma once

#include "Common/Base/Result.h"
#include "Common/LayerEngine/DocumentState.h"
#include "Common/Metadata/CMetadataList.h"
#include "Common/PlugIns/CDecoderHandle.h"

namespace orv {

class ImageSource;

struct LayeredFile {
    DocumentState document;
    CDIBPtr flattened; // as it was saved; FlattenDocument draws it anew
};

// All or nothing. The code of a failure is a PlugInError: Damaged also for a cut file, Unsupported for a newer version
// and for a kind of layer that we don't know. Progress is told on the caller's thread.
Result<LayeredFile> LoadLayeredFile(
    ImageSource& source, const QString& archiveFolder = {}, const PlugInProgress& progress = {});
Result<LayeredFile> LoadLayeredFile(
    const QString& path, const QString& archiveFolder = {}, const PlugInProgress& progress = {});

// As CEMLayer::GetKind, from the bottom up. No pixels are read, so it is also the quick way to learn whether the layers
// can be opened.
Result<std::vector<int>> GetLayerKindsOfFile(const QString& path);

// For the message about a damaged file: the layer whose settings can't be read, if it is that.
[[nodiscard]] QString FindDamagedLayerOfFile(const QString& path);

// As a new file, without any question: a name that is taken fails with PlugInNameTaken. Answers 0 or a PlugInError.
int SaveLayeredFile(const DocumentState& document, const QString& path,
    std::shared_ptr<const CMetadataList> metadata = {}, const PlugInProgress& progress = {});

} // namespace orv
