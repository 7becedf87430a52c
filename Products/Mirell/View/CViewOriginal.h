// CViewOriginal: shows the original of an edited picture for as long as a key or a button is held.
//
// It has a view of its own that covers View's, so zoom, place and what is decoded there stay untouched.
#pragma once

#include "Products/Mirell/PictureView/CHeldKeys.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

class CImageViewWnd;

namespace orv {
class Image;
class ImageView;
} // namespace orv

class CViewOriginal final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewOriginal(IViewerHost& host);
    ~CViewOriginal() override;

    void OnActive(bool /*isActive*/) override { Forget(); }

private:
    void Hold(bool isHeld);
    void Cover(const std::shared_ptr<orv::Image>& original, QSize size);
    void Align();
    void Forget();

    CImageViewWnd& m_view;
    std::unique_ptr<orv::ImageView> m_pCover; // from the first look to the next picture
    QSize m_size;                             // of the original
    bool m_isHeld = false;
    CHeldKeys m_heldKeys;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
