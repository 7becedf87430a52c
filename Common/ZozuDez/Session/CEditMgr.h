// CEditMgr: the session in which one picture at a time is edited. It needs no window.
//
// It owns its roles and does nothing else: ask it for the one you need, and include that one's header.
// All of it belongs to the thread that made it.
#pragma once

#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"
#include "Common/ZozuDez/Session/IFilterCB.h"

#include <span>

namespace orv {

class CDocumentWork;
class CEMLayerRenderer;
class CEMMultiLayerManager;
class CEditClipboard;
class CEditGeometry;
class CEditHistory;
class CEditLayers;
class CEditMasks;
class CEditSelection;
class CEditedPicture;
class CFilterPreview;
class CFilterSession;
class CPreviewWorker;
class CSessionFolder;
class CToolHost;
class CUndoRedoCacheManager;
class IViewTabManager;
struct DocumentState;
struct LayerCommandFacts;

struct EditSessionSetup {
    std::span<const ToolEntry> tools;     // GetToolTable()
    std::span<const FilterEntry> filters; // GetFilterTable()
    std::optional<size_t> undoBudgetInBytes;
    bool worksInline = false; // no worker: for a session on a thread without an event loop
};

class CEditMgr final : public IFilterCB {
public:
    explicit CEditMgr(IHostAppCB& host, const EditSessionSetup& setup = {}); // the host outlives it
    ~CEditMgr();

    void Attach(IViewTabManager* view); // null before the view goes

    // Whatever was open is dropped without a question, with its history; work that runs is cancelled.
    void Open(DocumentState document);
    bool Open(const CDIBPtr& picture); // as the one layer. False without memory: then nothing is open
    void Close();

    [[nodiscard]] const std::shared_ptr<CEMMultiLayerManager>& Document() const;
    [[nodiscard]] const std::shared_ptr<CEMLayerRenderer>& Renderer() const;
    [[nodiscard]] CEditedPicture& Picture() const;
    [[nodiscard]] CEditHistory& History() const;
    [[nodiscard]] CPreviewWorker& Worker() const;
    [[nodiscard]] CDocumentWork& Work() const;

    [[nodiscard]] CEditLayers& Layers() const;
    [[nodiscard]] CEditMasks& Masks() const;
    [[nodiscard]] CEditSelection& Selection() const;
    [[nodiscard]] CEditClipboard& Clipboard() const;
    [[nodiscard]] CEditGeometry& Geometry() const;
    [[nodiscard]] LayerCommandFacts GetCommandFacts() const; // for IsLayerCommandEnabled

    [[nodiscard]] CToolHost& Tools() const;
    [[nodiscard]] CFilterSession& Filters() const;
    [[nodiscard]] CFilterPreview& Preview() const;
    [[nodiscard]] CSelectiveAdjustment& Brushes() const;

    [[nodiscard]] const CSessionFolder& Folder() const;
    [[nodiscard]] CUndoRedoCacheManager& UndoCache() const; // for a further history that shares the budget

    [[nodiscard]] IHostAppCB& GetHost() override;
    [[nodiscard]] IFilterPictures& FilterPictures() override;
    [[nodiscard]] IFilterPreview& FilterPreview() override;
    [[nodiscard]] IFilterSelection* FilterSelection() override;
    [[nodiscard]] IFilterUndo* FilterUndo() override;
    [[nodiscard]] IFilterTools* FilterTools() override;
    [[nodiscard]] CSelectiveAdjustment* FilterBrushes() override { return &Brushes(); }

private:
    struct Roles;
    std::unique_ptr<Roles> m_pRoles;
};

} // namespace orv
