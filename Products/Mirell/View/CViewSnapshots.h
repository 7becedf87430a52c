// CViewSnapshots: the snapshots of the picture in View, side by side as small pictures. The chosen one is shown until
// the person goes on; nothing is stored.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QPointer>

class CImageViewWnd;
class CPicturePopup;

namespace orv {
class Image;
}

class CViewSnapshots final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewSnapshots(IViewerHost& host);
    ~CViewSnapshots() override;

    void OnActive(bool /*isActive*/) override { Close(); }

private:
    void Open();
    void Close();
    void List(const DirEntryRefCountPtr& entry, const QStringList& names);
    void Show(const DirEntryRefCountPtr& entry, const QString& name, const QString& settings);

    CImageViewWnd& m_view;
    QPointer<CPicturePopup> m_popup;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
