// CBatchRotate: how each of many pictures is turned or mirrored. A value without a window.
#pragma once

#include "Common/RImage/RotateImageFile.h"
#include "Products/Mirell/BatchTools/Files/BatchSaving.h"

class CBatchRotate {
public:
    enum Operation { Nothing, Left, Around, Right, Upright, Mirror, Flip, MirroredRight, MirroredLeft }; // stored

    struct RotateFile {
        Operation operation = Nothing;
        bool allPages = false; // else only the first
    };

    CBatchRotate(const QString& keyPath, int fileCount);
    void SaveSettings() const;

    BatchSaving saving;
    bool appliesToAll; // the choice for the first file counts for all
    bool isLossless;   // JPEG files whose samples can't be turned only get a mark
    bool usesLastOperation;
    std::vector<RotateFile> files;

    [[nodiscard]] const RotateFile& GetChoice(int index) const { return files[appliesToAll ? 0 : size_t(index)]; }
    [[nodiscard]] bool ChangesAnything() const;
    [[nodiscard]] BatchJob MakeJob(const CDirRefTable& pictures) const;

    [[nodiscard]] static orv::Turning ToTurning(Operation operation); // Upright: none, since it is shown so

private:
    [[nodiscard]] orv::Result<std::vector<BatchOutput>> Plan(const BatchSource& source) const;

    QString m_keyPath;
};
