// CViewFiles: what View does with the file of its picture: renaming, turning, the clipboard.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

class CViewMode;

class CViewFiles final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewFiles(IViewerHost& host);

private:
    void TakeFileCommands();
    void TakeClipboardCommands();
    [[nodiscard]] Update IfFileCan(bool EntryCapabilities::*can) const;
    void OpenPictures();
    void Rename();
    void TakeTransferCommands();
    void Paste();

    CViewMode& m_mode;
    bool m_hadMenu = false;
    DirEntryRefCountPtr m_movingAway; // the person has asked for it
};
