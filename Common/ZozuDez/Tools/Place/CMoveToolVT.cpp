#include "Common/ZozuDez/Tools/Place/CMoveToolVT.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/LayerEngine/Text/CTextLayout.h"
#include "Common/PImage/Drawing/PaintSurface.h"
#include "Common/PImage/Measure.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CLayerMove.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QPointer>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QRectF ContentOf(const CTextLayerSettings& text)
{
    if (text.GetRenderType() == TextRenderType::Path)
        return text.GetLayout().GetInkBounds() | text.GetLayout().GetPath().boundingRect();
    const QSizeF size = text.GetStoredLayoutSize();
    return {QPointF(-size.width() / 2, -size.height() / 2), size};
}

} // namespace

CMoveToolVT::CMoveToolVT(CEditMgr& session)
    : CFramingTool(session, u"MoveTool"_s, true)
{
}

CMoveToolVT::~CMoveToolVT() = default;

void CMoveToolVT::FollowDocument()
{
    if (m_pMove || !GetView())
        return;
    std::optional<CEMLayer> layer = m_session.Document()->GetSelectedLayer();
    const SelectionPtr selection = layer && !layer->IsTextLayer() ? m_session.Selection().GetSelection() : nullptr;
    const Measured now = layer ? Measured{layer->GetId(), layer->GetContent().image.GetStamp(),
                             layer->GetContent().mask.GetStamp(), layer->GetProperties().text, selection}
                               : Measured();
    if (std::exchange(m_measured, now) == now && m_frame)
        return;
    m_frame.reset();
    Redraw();
    if (!layer)
        return;

    m_liftsSelection = selection && selection->GetSize() == layer->GetSize();
    QRectF content;
    QTransform place;
    if (const auto& text = layer->GetProperties().text) {
        content = ContentOf(*text);
        place = text->GetTransform();
    } else if (m_liftsSelection)
        content = selection->GetBounds();
    else {
        layer->RestoreFromArchive();
        content = layer->IsAdjustmentLayer() ? QRect({}, layer->GetSize()) : IP_GetContentBounds(layer->GetImage());
        place = layer->GetTransform();
    }
    if (content.isEmpty())
        return;
    m_contentCentre = content.center();
    m_frame.emplace(*GetView(), CObjectManipulator::Rules{});
    m_frame->SetSize(content.size());
    m_frame->SetTransform(place.translate(m_contentCentre.x(), m_contentCentre.y()));
}

void CMoveToolVT::FollowSoon()
{
    const std::optional<CEMLayer> layer = m_session.Document()->GetSelectedLayer();
    const auto hasChanged = [&](EditTarget target) {
        return layer && layer->HasArchive() && layer->GetArchive()->GetChange(target) != ChangedSince::Nothing;
    };
    if (m_pMove || (m_frame && m_frame->IsDragging()) || m_session.Selection().HasSelection()
        || !(hasChanged(EditTarget::Image) || hasChanged(EditTarget::Mask)))
        return FollowDocument();
    m_frame.reset();
    Redraw();
    const QString folder = m_session.Document()->GetArchiveFolder();
    m_session.Worker().Request([tool = QPointer(this), layer, folder](CPreviewWorker::Job& job) {
        const std::optional<LayerContent> whole = layer->GetArchivedContent();
        const auto archive = whole ? std::make_shared<const CEMLayerArchive>(folder, *whole) : layer->GetArchive();
        job.Deliver([=] {
            if (!tool)
                return;
            CEMMultiLayerManager& document = *tool->m_session.Document();
            document.ChangeLayer(document.IndexOfLayer(layer->GetId()), [&](CEMLayer& now) {
                if (now.GetArchive() == layer->GetArchive() && now.GetContent() == layer->GetContent())
                    now.SetArchive(archive);
            });
            tool->FollowDocument();
        });
    });
}

bool CMoveToolVT::BeginMove()
{
    auto move = std::make_unique<CLayerMove>(m_session.History());
    if (!move->IsOpen())
        return false;
    if (!m_liftsSelection)
        m_session.Document()->RestoreLayerFromArchive(m_session.Document()->GetSelectedLayerIndex());
    else if (move->LiftSelection(
                 uint8_t(ToGreyColour(ToColorRef(CDrawingColours::Instance().Get(DrawingColour::Background))))))
        GetView()->ShowSelection(false);
    else {
        m_frame->EndDrag();
        m_session.GetHost().ShowError(Str(219014,
            "There isn't enough memory to move this. The layer is as it was. Close other programs and try again."));
        return false;
    }
    m_pMove = std::move(move);
    return true;
}

void CMoveToolVT::OnFrameMoved()
{
    if (!m_pMove && !BeginMove())
        return EndMove();
    QTransform place = m_frame->GetTransform().translate(-m_contentCentre.x(), -m_contentCentre.y());
    CEMMultiLayerManager& document = *m_session.Document();
    const int index = document.GetSelectedLayerIndex();
    if (const auto before = document.GetTextLayerSettings(index)) {
        const auto text = before->Clone();
        text->SetTransform(place);
        document.SetTextLayerSettings(index, text);
        return Announce();
    }
    if (place.type() <= QTransform::TxTranslate) // between two pixels it would only get soft
        place = QTransform::fromTranslate(std::round(place.dx()), std::round(place.dy()));
    if (m_liftsSelection)
        document.SetSubLayerTransform(index, place);
    else
        document.SetLayerTransform(index, place);
    Announce();
}

void CMoveToolVT::Align(Qt::Alignment edges)
{
    FollowDocument();
    if (!m_frame)
        return;
    const QRectF bounds = m_frame->GetBounds();
    const QSizeF room = QSizeF(m_session.Document()->GetCanvasSize()) - bounds.size();
    const auto way = [&](Qt::Alignment first, Qt::Alignment middle, Qt::Alignment last, double free, double now) {
        return edges & first ? -now : edges & middle ? free / 2 - now : edges & last ? free - now : 0;
    };
    Nudge({way(Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight, room.width(), bounds.left()),
        way(Qt::AlignTop, Qt::AlignVCenter, Qt::AlignBottom, room.height(), bounds.top())});
}

void CMoveToolVT::Commit()
{
    const std::unique_ptr<CLayerMove> move = std::move(m_pMove);
    if (move && move->ApplyMoveToolTransforms() == CLayerMove::Outcome::Failed)
        m_session.GetHost().ShowError(Str(219014,
            "There isn't enough memory to move this. The layer is as it was. Close other programs and try again."));
    EndMove();
}

void CMoveToolVT::Cancel()
{
    m_pMove.reset();
    EndMove();
}

void CMoveToolVT::EndMove()
{
    m_frame.reset();
    if (GetView())
        GetView()->ShowSelection(true);
    // Later: often the tool is about to go, and needn't measure anything.
    QMetaObject::invokeMethod(this, &CMoveToolVT::FollowSoon, Qt::QueuedConnection);
    Announce();
}

void CMoveToolVT::Draw(QPainter& painter)
{
    if (m_showsGrid)
        DrawThirdsGrid(painter, GetView()->ImageToViewRect(GetView()->GetImageRect()));
    if (!m_frame)
        return;
    const auto text = m_session.Document()->GetTextLayerSettings(m_session.Document()->GetSelectedLayerIndex());
    if (text && text->GetRenderType() == TextRenderType::Path)
        DrawContrastPath(
            painter, (text->GetTransform() * GetView()->GetViewTransform()).map(text->GetLayout().GetPath()));
    m_frame->Draw(painter);
}

QWidget* CMoveToolVT::CreateOptionBar()
{
    const auto align = [this](const QString& icon, const QString& tip, Qt::Alignment edges) {
        return MakeBarButton(icon, tip, [this, edges] { Align(edges); });
    };
    CEditModeToolbar* bar = MakeBar();
    bar->AddButtons({align(u"align-start"_s, Str(219015, "Align left"), Qt::AlignLeft),
        align(u"align-end"_s, Str(219016, "Align right"), Qt::AlignRight),
        align(u"align-top"_s, Str(219017, "Align at the top"), Qt::AlignTop),
        align(u"align-bottom"_s, Str(219018, "Align at the bottom"), Qt::AlignBottom),
        align(u"plus-square-dotted"_s, Str(219019, "Put in the middle"), Qt::AlignCenter)});
    bar->AddButtons({align(u"arrow-up-left"_s, Str(219020, "Put in the top left corner"), Qt::AlignTop | Qt::AlignLeft),
        align(u"arrow-up-right"_s, Str(219021, "Put in the top right corner"), Qt::AlignTop | Qt::AlignRight),
        align(u"arrow-down-left"_s, Str(219022, "Put in the bottom left corner"), Qt::AlignBottom | Qt::AlignLeft),
        align(u"arrow-down-right"_s, Str(219023, "Put in the bottom right corner"), Qt::AlignBottom | Qt::AlignRight)});
    return bar;
}

} // namespace orv
