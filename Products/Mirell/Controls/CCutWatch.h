// CCutWatch: puts files on the clipboard, and knows which ones wait there to be moved. Lists and trees of all windows
// show those dimmed, until they are pasted or the clipboard gets something else.
#pragma once

#include "Products/Mirell/Controls/FileMimeData.h"

#include <QMimeData>
#include <QPointer>

#include <unordered_set>

class CCutWatch : public QObject {
    Q_OBJECT

public:
    [[nodiscard]] static CCutWatch& Get();

    void PutSelectionOnClipboard(const CDirRefTable& entries, FileTransfer transfer); // without roots of volumes
    [[nodiscard]] bool IsCut(const DirEntryRefCountPtr& entry) const;

    // These files have been moved: what was cut can be pasted once. Something else that was put there meanwhile stays.
    static void EndPaste(const QStringList& paths);

Q_SIGNALS:
    void Changed();

private:
    CCutWatch();
    void OnClipboardChanged();
    void EndCutPending();

    std::unordered_set<uint32_t> m_cut; // unique ids
    QPointer<QMimeData> m_files;        // what was put there last
};
