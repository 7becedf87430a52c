// BatchSaving: where the tools that change pixels put their pictures, and what these keep of the old ones.
#pragma once

#include "Products/Mirell/Batch/Pipeline/RunBatch.h"

struct BatchCall;
class CFormPage;

class BatchSaving {
public:
    // The settings of each tool have their own names: "BatchRotateFileOutput", "BatchRotateSaveDBInfo".
    struct Names {
        QString tool, data;
        QString encoder; // empty: the tool encodes nothing again
        QString suffix;  // of a new file beside the picture: "_rotated"
        BatchTarget::Place usualPlace = BatchTarget::BesidePictures;
    };
    BatchSaving(QString keyPath, Names names);

    void Save() const; // unless the person doesn't want them remembered
    void RememberLog(bool isHidden) const;
    [[nodiscard]] bool HasJpegOptions() const { return !m_names.encoder.isEmpty(); }

    BatchTarget target;
    bool keepsTime = false, keepsCatalogData = true, keepsMetadata = true;
    bool isRemembered = true;
    bool hidesLog = false;  // while all goes well
    QByteArray jpegOptions; // empty: the encoder's

    [[nodiscard]] BatchJob MakeJob(const CDirRefTable& pictures) const;
    // In the picture's own format, with all its pages.
    [[nodiscard]] orv::Result<BatchOutput> MakeOutput(const BatchSource& source) const;

private:
    const QString m_keyPath;
    const Names m_names;
};

// Changes them; the result tells whether the person agreed. `addMore` puts further rows below.
bool ShowSavingOptions(QWidget* owner, BatchSaving& saving, const std::function<void(CFormPage&)>& addMore = {});

// After the dialog of a tool: the run with its progress, and the log.
void RunPictureBatch(const BatchCall& call, const QString& title, const BatchSaving& saving, const BatchJob& job,
    const BatchRunner& run = RunBatch);
