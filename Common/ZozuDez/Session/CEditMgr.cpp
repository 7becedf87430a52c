#include "Common/ZozuDez/Session/CEditMgr.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/PImage/Convert.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Commands/CEditClipboard.h"
#include "Common/ZozuDez/Session/Commands/CEditGeometry.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Session/CSessionFolder.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"

#include <QCoreApplication>

namespace orv {

// Each uses only those above it. The history's guards alone look down, and not before all are there.
struct CEditMgr::Roles {
    CEditMgr& session;
    IHostAppCB& host;
    const EditSessionSetup setup;

    CSessionFolder folder{};
    CUndoRedoCacheManager cache{folder.Below(QStringLiteral("UndoRedoManager")),
        setup.undoBudgetInBytes.value_or(CUndoRedoCacheManager::DefaultBudget)};
    CEditedPicture picture{folder.GetPath()};
    std::shared_ptr<CEMLayerRenderer> renderer = std::make_shared<CEMLayerRenderer>(picture.GetLayerManager());
    CPreviewWorker worker{
        host, host, setup.worksInline ? CPreviewWorker::Mode::Inline : CPreviewWorker::Mode::OwnThread};
    CEditHistory history{picture, cache, worker, host,
        {.blocksUndo = [this] { return filters.BlocksUndo() || tools.HoldsDocument(); },
            .undoInTool = [this] { return tools.UndoInTool(); },
            .toolsArePending = [this] { return tools.HasPendingChange(); },
            .commitTools = [this] { tools.CommitPending(); }}};
    CDocumentWork work{history, worker, cache};

    CEditLayers layers{picture, history, work, host};
    CEditMasks masks{picture, history};
    CEditSelection selection{picture, history};
    CEditClipboard clipboard{picture, layers, masks, selection, host, host};
    CEditGeometry geometry{work};

    CSelectiveAdjustment brushes{picture, history, cache};
    CToolHost tools{session, picture, history, host, setup.tools};
    CFilterPreview preview{picture, selection, brushes, worker};
    CFilterSession filters{
        {session, picture, history, worker, work, layers, selection, brushes, tools, preview}, setup.filters};

    QMetaObject::Connection viewFollowsGeometry{};
};

CEditMgr::CEditMgr(IHostAppCB& host, const EditSessionSetup& setup)
    : m_pRoles(new Roles{*this, host, setup})
{
}

CEditMgr::~CEditMgr()
{
    Attach(nullptr);
    Worker().Stop();
    Filters().blockSignals(true);
    Tools().blockSignals(true);
    Close();
    // Pages and tools may ask for any role as they go.
    QCoreApplication::sendPostedEvents(&Filters(), QEvent::MetaCall);
    QCoreApplication::sendPostedEvents(&Tools(), QEvent::MetaCall);
}

void CEditMgr::Attach(IViewTabManager* view)
{
    QObject::disconnect(m_pRoles->viewFollowsGeometry);
    if (view)
        m_pRoles->viewFollowsGeometry = QObject::connect(&History(), &CEditHistory::GeometryChanged,
            [view](const QTransform& points) { view->KeepViewPosition(points); });
    Preview().SetView(view);
}

void CEditMgr::Close()
{
    Worker().Abandon();
    Filters().CloseForGood();
    Tools().CancelPending();
    Tools().RemoveTools();
    Brushes().Reset();
    Brushes().ForgetSavedMask();
    Selection().ShowInstead({});
    Picture().RestoreSelection({});
    Document()->Reset();

    History().ResetUndoStack();
    ReleaseUnusedBlankPixels(); // those that the history had
}

void CEditMgr::Open(DocumentState document)
{
    Close();
    if (document.GetSelectedLayerIndex() < 0 && !document.layers.empty())
        document.layers.back().SetSelected(true);
    document.canvasSize = document.GetCanvasSize();
    Document()->SetState(std::move(document));
}

bool CEditMgr::Open(const CDIBPtr& picture)
{
    CEMMultiLayerManager document;
    document.SetPixelFormat(picture ? picture->GetPixelFormat() : FormatNone);
    const bool isMade = picture && document.InsertLayer(IP_ConvertToAlphaFormat(picture)) == 0;
    Open(document.GetState());
    return isMade;
}

LayerCommandFacts CEditMgr::GetCommandFacts() const
{
    const int tool = Tools().GetToolKind(ToolFamily::View);
    return {.document = Document()->GetState(),
        .isIdle = !Filters().IsOpen() && !Worker().IsBusy(),
        .hasSelection = Selection().HasSelection(),
        .isPlacing = (tool == MoveTool || tool == ResizeCanvasTool) && Tools().HasPendingChange()};
}

// clang-format off
const std::shared_ptr<CEMMultiLayerManager>& CEditMgr::Document() const { return Picture().GetLayerManager(); }
const std::shared_ptr<CEMLayerRenderer>& CEditMgr::Renderer() const { return m_pRoles->renderer; }
CEditedPicture& CEditMgr::Picture() const { return m_pRoles->picture; }
CEditHistory& CEditMgr::History() const { return m_pRoles->history; }
CPreviewWorker& CEditMgr::Worker() const { return m_pRoles->worker; }
CDocumentWork& CEditMgr::Work() const { return m_pRoles->work; }
CEditLayers& CEditMgr::Layers() const { return m_pRoles->layers; }
CEditMasks& CEditMgr::Masks() const { return m_pRoles->masks; }
CEditSelection& CEditMgr::Selection() const { return m_pRoles->selection; }
CEditClipboard& CEditMgr::Clipboard() const { return m_pRoles->clipboard; }
CEditGeometry& CEditMgr::Geometry() const { return m_pRoles->geometry; }
CToolHost& CEditMgr::Tools() const { return m_pRoles->tools; }
CFilterSession& CEditMgr::Filters() const { return m_pRoles->filters; }
CFilterPreview& CEditMgr::Preview() const { return m_pRoles->preview; }
CSelectiveAdjustment& CEditMgr::Brushes() const { return m_pRoles->brushes; }
const CSessionFolder& CEditMgr::Folder() const { return m_pRoles->folder; }
CUndoRedoCacheManager& CEditMgr::UndoCache() const { return m_pRoles->cache; }
IHostAppCB& CEditMgr::GetHost() { return m_pRoles->host; }
IFilterPictures& CEditMgr::FilterPictures() { return Filters(); }
IFilterPreview& CEditMgr::FilterPreview() { return Preview(); }
IFilterSelection* CEditMgr::FilterSelection() { return &Selection(); }
IFilterUndo* CEditMgr::FilterUndo() { return &History(); }
IFilterTools* CEditMgr::FilterTools() { return &Tools(); }
// clang-format on

} // namespace orv
