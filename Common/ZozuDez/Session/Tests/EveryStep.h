// Every command that makes a step, in a row that works.
#pragma once

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Geometry/CExpandImage.h"
#include "Common/PImage/Geometry.h"
#include "Common/ZozuDez/Session/CLayerMove.h"
#include "Common/ZozuDez/Session/Commands/CEditGeometry.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CRecordedStroke.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Tests/TestFilter.h"

#include <QCryptographicHash>

namespace orv::EverySteps {

using namespace Qt::StringLiterals;

inline QString Digest(const CDIBPtr& pixels)
{
    if (!pixels)
        return u"none"_s;
    QCryptographicHash hash(QCryptographicHash::Md5);
    for (int y = 0; y < pixels->GetHeight(); ++y)
        hash.addData(QByteArrayView(pixels->GetScanLine(y), pixels->GetWidth() * pixels->GetBytesPerPixel()));
    return u"%1x%2x%3 "_s.arg(pixels->GetWidth()).arg(pixels->GetHeight()).arg(pixels->GetBitCount())
        + QString::fromLatin1(hash.result().toHex().left(8));
}

// All that a person could tell apart, as text; it holds no buffer, so the history has to.
inline std::string Describe(const DocumentState& document)
{
    QString all;
    QDebug out(&all);
    out << document.GetCanvasSize() << Digest(FlattenDocument(document));
    for (const Guideline& guide : document.guidelines)
        out << guide.position;
    for (const CEMLayer& layer : document.layers) {
        const LayerProperties& has = layer.GetProperties();
        out << "\n"
            << layer.GetDisplayName() << layer.GetKind() << has.opacity << int(has.blendMode) << has.visible
            << has.clipped << layer.IsMaskEnabled() << has.maskFeathering << has.effects.HasActiveEffect()
            << has.effects.dropShadow.distance << Digest(layer.IsImageLayer() ? layer.GetImage() : CDIBPtr())
            << Digest(layer.GetMask()) << layer.HasArchive() << (has.text ? has.text->GetBounds().toRect() : QRect());
    }
    return all.toStdString();
}

inline std::string Describe(const TestSession& test)
{
    const SelectionPtr selection = test.session.Selection().GetSelection();
    return Describe(test.Document().GetState()) + "\nselected "
        + Digest(selection ? selection->GetMask() : CDIBPtr()).toStdString();
}

inline bool Erase(CEditMgr& session, const QRect& area)
{
    CRecordedStroke stroke(session.History());
    const CDIBPtr patch = stroke.Live()->GetOriginal(area);
    return IP_Fill(patch, {40, 40, 40}, 0) && stroke.Live()->Put(patch, area.topLeft())
        && stroke.Commit(CUndoRedoParamChangeDIB(u"Erase"_s));
}

inline bool Move(CEditMgr& session, const std::function<void(CEMMultiLayerManager&, int)>& drag)
{
    CLayerMove move(session.History());
    drag(*session.Document(), session.Document()->GetSelectedLayerIndex());
    return move.ApplyMoveToolTransforms() == CLayerMove::Outcome::Recorded;
}

inline bool Filter(CEditMgr& session, const std::function<void(TestFilter&)>& choose = {})
{
    OpenTestFilter(session, choose);
    session.Filters().ApplyFilter();
    return true;
}

using Steps = std::vector<std::pair<const char*, std::function<bool()>>>;

// One after the other, from a picture of 64 × 48 pixels.
inline Steps EveryStep(CEditMgr& session, PixelFormat format)
{
    CEditLayers& layers = session.Layers();
    CEditMasks& masks = session.Masks();
    CEditSelection& selection = session.Selection();
    const auto top = [&] { return session.Document()->GetSelectedLayerIndex(); };
    const auto photo = [format](QSize size) { return IP_Flip(TestSession::MakePicture(size, format), true, true); };
    const auto canvas = [&] { return session.Document()->GetCanvasSize(); };
    const auto box = [=](const QRect& area) { return TestSession::MakeBox(area, canvas()); };
    return {
        {"erase",
            [&] {
                return Erase(session, {2, 3, 9, 7});
            }},
        {"larger picture",
            [=, &layers] {
                return layers.InsertImageLayer({photo({80, 60}), u"<b>사진"_s, {}});
            }},
        {"opacity", [=, &layers] { return layers.SetLayerOpacity(top(), 70); }},
        {"blend mode", [=, &layers] { return layers.SetLayerBlendMode(top(), BlendMode::Overlay); }},
        {"move",
            [&] {
                return Move(session, [](auto& document, int index) {
                    document.RestoreLayerFromArchive(index);
                    document.SetLayerTransform(index, QTransform::fromTranslate(-9, -5));
                });
            }},
        {"filter with archive", [&] { return Filter(session, [](TestFilter& f) { f.traits.filtersArchive = true; }); }},
        {"stroke on a moved layer",
            [&] {
                return Erase(session, {30, 20, 12, 12});
            }},
        {"select",
            [=, &selection] {
                return selection.SetSelection(box({10, 10, 30, 20}));
            }},
        {"mask from selection", [=, &masks] { return masks.AddMask(top()); }},
        {"stroke on the mask",
            [&] {
                return Erase(session, {8, 8, 10, 10});
            }},
        {"feather", [=, &masks] { return masks.SetMaskFeathering(top(), 3); }},
        {"invert mask", [=, &masks] { return masks.InvertMask(top()); }},
        {"mask to selection",
            [=, &selection] { return selection.CombineMaskWithSelection(top(), MaskCombine::Intersect); }},
        {"mask off", [=, &masks] { return masks.SetMaskEnabled(top(), false); }},
        {"duplicate", [=, &layers] { return layers.DuplicateLayer(top()); }},
        {"delete mask", [=, &masks] { return masks.DeleteMask(top()); }},
        {"black mask", [=, &masks] { return masks.ResetMask(top(), false); }},
        {"mask from picture",
            [=, &masks] {
                return masks.MaskFromImage(top(), photo({20, 20}));
            }},
        {"effect",
            [=, &layers] {
                return layers.SetLayerEffect(top(), CLayerEffectDropShadow{true, 2, 3});
            }},
        {"effect off", [=, &layers] { return layers.SetLayerEffectActive(top(), LayerEffectType::DropShadow, false); }},
        {"no effects", [=, &layers] { return layers.ClearLayerEffects(top()); }},
        {"rename", [=, &layers] { return layers.RenameLayer(top(), u"Sky & <sea>"_s); }},
        {"invert selection", [&] { return selection.InvertSelection(); }},
        {"adjustment",
            [&] { return layers.AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(AdjustmentType::Invert)); }},
        {"other settings",
            [=, &layers] {
                return layers.SetAdjustmentSettings(
                    top(), *CAdjustmentLayerFactory::CreateByType(AdjustmentType::Posterize));
            }},
        {"clip", [=, &layers] { return layers.SetLayerClipping(top(), true); }},
        {"text",
            [&] {
                return layers.AddTextLayerAt({9, 20}, u"Hi"_s);
            }},
        {"type", [=, &layers] { return layers.SetTextSettings(top(), CTextLayerSettings(u"Hello"_s, 16)); }},
        {"order", [&] { return layers.MoveLayer(1, 2); }},
        {"hide", [&] { return layers.SetLayerVisibility(1, false); }},
        {"show all", [&] { return layers.SetAllLayersVisibility(true); }},
        {"select all", [&] { return selection.SelectAll(); }},
        {"canvas",
            [&] {
                CResizeCanvasParams params;
                params.m_filteredImageSize = {90, 70};
                params.m_leftMargin = 11;
                params.m_bottomMargin = 4;
                return session.Geometry().ResizeCanvasAllLayers(params);
            }},
        {"crop",
            [&] { return layers.SelectLayers({0}) && Filter(session, [](TestFilter& f) {
                      f.Crop({5, 6, 71, 55});
                  }); }},
        {"select again",
            [=, &selection] {
                return selection.SetSelection(box({12, 14, 20, 20}));
            }},
        {"lift and move",
            [&] {
                return Move(session, [&](auto& document, int index) {
                    document.AddSubLayerToSelectedLayer(Negative(document.GetLayerImage(index)), {});
                    document.SetSubLayerTransform(index, QTransform::fromTranslate(7, 2));
                });
            }},
        {"delete selected", [&] { return selection.DeleteSelected(); }},
        {"smart fill",
            [=, &session] {
                return session.Tools().ApplySmartFill(photo(canvas()), box({1, 1, 5, 5})->GetMask());
            }},
        {"deselect", [&] { return selection.Deselect(); }},
        {"split", [&] { return layers.SplitFrequencies(0, 3); }},
        {"merge", [&] { return layers.MergeDown(1); }},
        {"empty layer", [&] { return layers.AddEmptyLayer(); }},
        {"filter to a new layer",
            [&] { return Filter(session, [](TestFilter& f) {
                      f.newLayer = {BlendMode::Screen, 50};
                  }); }},
        {"delete",
            [&] {
                return layers.DeleteLayers({1, 2});
            }},
        {"rasterize",
            [&] {
                return layers.SelectLayers({session.Document()->GetLayerCount() - 1}) && layers.RasterizeTextLayers();
            }},
        {"files as layers",
            [=, &layers] {
                return layers.InsertImagesAsLayers({{.image = photo({9, 90})}, {.image = photo({5, 5})}});
            }},
        {"stack",
            [&] {
                const auto align = [](std::vector<CDIBPtr> images, const Progress&) {
                    images.back() = Negative(images.back());
                    return images;
                };
                const auto blend = [](const std::vector<CDIBPtr>& images, const Progress&) { return images.back(); };
                return layers.CombineLayers({align, blend, LayerBlending::Focus, true, false});
            }},
        {"flatten", [&] { return layers.FlattenImage(); }},
    };
}

} // namespace orv::EverySteps
