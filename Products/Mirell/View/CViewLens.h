// CViewLens: quick effects, through which View shows its pictures. The files stay as they are, and the effect stays
// from picture to picture until the person takes it off.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QPointer>

class CImageViewWnd;
class CLensPreviewBox;
class QToolButton;

namespace orv {
enum class LensKind;
}

class CViewLens final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewLens(IViewerHost& host);
    ~CViewLens() override;

    void OnActive(bool isActive) override { isActive ? ClosePreviews() : ShowUsual(); }

private:
    [[nodiscard]] bool CanShow() const;
    void ShowUsual();
    void Show(orv::LensKind kind);
    void Choose(orv::LensKind kind); // for all pictures from now on
    void OpenPreviews();
    void ClosePreviews();
    void ShowName();
    [[nodiscard]] QToolButton* FindButton() const; // null when it isn't in the bar

    CImageViewWnd& m_view;
    orv::LensKind m_kind; // of all pictures; the one that is shown may have another
    QPointer<CLensPreviewBox> m_previews;
};
