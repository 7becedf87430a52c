// CFilterPreview: shows what the open filter would do, while its values, its limits or the view change.
//
// Only what is in sight is filtered, at the size at which it is seen; a slow filter shows a coarser picture first.
// The result stands in for the layer's pixels, so it is seen through all masks, modes and adjustments above.
#pragma once

#include "Common/ZozuDez/Session/Filtering/FilterJob.h"
#include "Common/ZozuDez/Session/IViewTabManager.h"

#include <QObject>

namespace orv {

class CEditSelection;
class CEditedPicture;
class CPreviewRenderer;
class CPreviewWorker;
struct PreviewRequest;
struct PreviewResult;

class CFilterPreview final
    : public QObject
    , public IFilterPreview {
    Q_OBJECT

public:
    CFilterPreview(
        CEditedPicture& picture, CEditSelection& selection, CSelectiveAdjustment& brushes, CPreviewWorker& worker);
    ~CFilterPreview() override;

    void SetView(IViewTabManager* view); // null: no previews are made
    void SetFilter(IEditFilter* filter); // null takes the preview away

    // The open filter as it would be applied now.
    [[nodiscard]] FilterJob MakeJob() const;

    void UpdatePreview() override;
    void SuspendPreview(bool suspend) override;
    void ShowOriginal(bool show) override;
    void ShowFullScreenPreview() override; // also without a filter
    void OnViewportChanged() { Request(); }
    void OnPictureChanged() { Invalidate(); }

Q_SIGNALS:
    void PreviewShown(bool isSharp);

private:
    // What the last preview was asked for; one that covers a later request serves it too.
    struct PreviewRegionKey {
        QSize renderSize;
        QRect region;
    };

    void Invalidate();
    void Request();
    [[nodiscard]] std::optional<PreviewRequest> MakeRequest() const;
    void Show(const PreviewResult& result);
    void Clear();

    CEditedPicture& m_picture;
    CEditSelection& m_selection;
    CSelectiveAdjustment& m_brushes;
    CPreviewWorker& m_worker;
    IViewTabManager* m_pView = nullptr;
    IEditFilter* m_pFilter = nullptr;

    std::shared_ptr<CPreviewRenderer> m_pRenderer; // used on the worker
    std::optional<PreviewRegionKey> m_key;
    QString m_settingsText;
    uint64_t m_valuesVersion = 0;
    bool m_isSuspended = false, m_showsOriginal = false;
};

} // namespace orv
