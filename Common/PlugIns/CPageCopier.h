// CPageCopier: one image file that is put together from pages of other files of its format, as they are.
//
// A helper does it, since the bytes come from outside. Answers are 0 or a PlugInError. Destroying it without Finish
// gives the file up.
#pragma once

#include "Common/PlugIns/CodecLease.h"

namespace orv {

class IE_PlugIn;

class CPageCopier {
public:
    CPageCopier() = default;
    ~CPageCopier();

    // For formats with ORV_F_COPIES_PAGES. Descriptors stay the caller's.
    int Start(const IE_PlugIn& encoder, uint32_t format, int target);
    // PlugInUnsupported: nothing was written, and this page has to be encoded anew.
    int CopyPage(int source, int page, const PlugInProgress& progress);
    int Finish();

private:
    CodecLease m_lease;
};

} // namespace orv
