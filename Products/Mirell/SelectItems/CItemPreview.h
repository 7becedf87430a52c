// CItemPreview: one picture over a whole window, until a key, a double click or the right button ends it.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/RImage/View/ImageView.h"

#include <QPointer>

namespace orv {
class COptions;
}

class CFileListControllerBase;

class CItemPreview : public orv::ImageView {
    Q_OBJECT

public:
    static void Open(const CFileListControllerBase& list, QWidget* over); // of the one with the focus
    static bool EndAt(QWidget* over);                                     // false: there is none

    CItemPreview(const DirEntryRefCountPtr& entry, orv::COptions& options, QWidget* over);

    void End(); // the keyboard goes back to who had it

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* over, QEvent* event) override;

private:
    const QPointer<QWidget> m_hadFocus;
    bool m_keyIsDown = false;
};
