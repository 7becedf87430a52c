// CFilterSession: a filter from being opened to being applied or cancelled.
//
// All that happens in between, to the selection, the brush mask or by the filter's own strokes, is one group of the
// history: applying makes it one step with the filter's name, cancelling takes it back.
#pragma once

#include "Common/PImage/ImageHistogram.h"
#include "Common/ZozuDez/Session/CDocumentWork.h"
#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"
#include "Common/ZozuDez/Session/IFilterCB.h"

#include <span>

namespace orv {

class CEditLayers;
class CEditSelection;
class CEditedPicture;
class CFilterPreview;
class CToolHost;
struct CUndoRedoParamFilter;
struct FilterJob;

class CFilterSession final
    : public QObject
    , public IFilterPictures {
    Q_OBJECT

public:
    struct Parts {
        IFilterCB& host; // for the pages
        CEditedPicture& picture;
        CEditHistory& history;
        CPreviewWorker& worker;
        CDocumentWork& work;
        CEditLayers& layers;
        CEditSelection& selection;
        CSelectiveAdjustment& brushes;
        CToolHost& tools;
        CFilterPreview& preview;
    };
    CFilterSession(const Parts& parts, std::span<const FilterEntry> table);
    ~CFilterSession() override;

    // False for a kind that there isn't, while another filter is open, and when the person keeps a text layer as text.
    // When the text has to become pixels first, it opens afterwards.
    bool BeginFilter(QStringView kind, int variant = -1);

    // On the worker. When it fails or is cancelled there, the document stays as it is, and the filter open.
    enum class Then { Close, KeepOpen };
    void ApplyFilter(Then then = Then::Close);
    void EndFilter(); // cancels, also while it is being applied

    // A page that has been closed lives on until the next turn of the event loop, but mustn't call its host any more.
    [[nodiscard]] IEditFilter* GetFilter() const { return m_pFilter.get(); }
    [[nodiscard]] bool IsOpen() const { return bool(m_pFilter); }
    [[nodiscard]] QStringView GetKind() const { return IsOpen() ? m_opened.pEntry->kind : QStringView(); }
    [[nodiscard]] bool BlocksUndo() const;

    void CloseForGood(); // the session is idle; no browser comes back

    [[nodiscard]] CDIBPtr GetSourceImage() const override;
    [[nodiscard]] CDIBPtr GetSourceThumbnail(int longerSide) const override;
    [[nodiscard]] const ImageHistogram& GetHistogram() override;

Q_SIGNALS:
    void FilterOpened();
    void FilterApplied();
    void FilterClosing(); // the page is still there
    void FilterClosed();

private:
    struct Choice {
        const FilterEntry* pEntry = nullptr;
        int variant = -1;
    };

    bool Open(Choice choice);
    void OnApplied(Then then);
    void ShowLayerAlone(bool alone);
    [[nodiscard]] CUndoRedoParamFilter MakeRecord(const FilterJob& job, const EditState& state) const;
    [[nodiscard]] CDIBAndCachedVersions GetSource() const;

    const Parts m_parts;
    const std::span<const FilterEntry> m_table;
    std::unique_ptr<IEditFilter> m_pFilter;
    std::vector<std::unique_ptr<IEditFilter>> m_closed;
    Choice m_opened, m_browser;
    bool m_showsLayerAlone = false;

    ImageHistogram m_histogram;
    uint64_t m_histogramStamp = 0;
};

} // namespace orv
