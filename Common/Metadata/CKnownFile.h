// CKnownFile: a file as it was when somebody read or saved its picture.
//
// This program may write a title into it meanwhile: the picture is still the same then. Any thread.
#pragma once

#include "Common/Platform/Files.h"

class CKnownFile {
public:
    explicit CKnownFile(const orv::FileInfo& info);
    ~CKnownFile();
    CKnownFile(const CKnownFile&) = delete;

    [[nodiscard]] bool IsStill(const orv::FileInfo& now) const; // nobody else has written it since

    // From those who write metadata and leave the picture alone.
    static void OnMetadataWritten(const orv::FileInfo& before, const orv::FileInfo& after);

private:
    orv::FileInfo m_info;
};
