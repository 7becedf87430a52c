#include "Common/ZozuDez/Session/Commands/CEditMasks.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Scaling.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/CEditHistory.h"

namespace orv {

CDIBPtr FitMask(const CDIBPtr& image, QSize size, PixelFormat format)
{
    const CDIBPtr grey = image ? IP_ConvertPixelFormat(image, format) : image;
    if (!grey || grey->GetSize() == size)
        return grey;
    const CDIBPtr sized = IP_Resample(grey, size, IPR_TRIANGLE);
    return sized ? IP_ConvertPixelFormat(sized, format) : sized;
}

CEditMasks::CEditMasks(CEditedPicture& picture, CEditHistory& history)
    : m_picture(picture)
    , m_history(history)
{
}

bool CEditMasks::PutMask(int index, MaskSource source, const std::function<CDIBPtr(QSize, PixelFormat)>& make,
    std::shared_ptr<const PixelTargetingMaskParams> targeting)
{
    CEMMultiLayerManager& document = m_picture.Document();
    if (!document.GetLayer(index))
        return false;
    const bool hasMask = document.HasLayerMask(index);
    CUndoRedoParamAddMask added(Str(28206, "Add mask"), index);
    CUndoRedoParamSetMask replaced(Str(28207, "Change mask"), index);
    CUndoRedoParamAddMask& record = hasMask ? replaced : added;
    if (targeting)
        record.name = Str(26095, "Pixel targeting");
    record.source = source;
    record.targeting = std::move(targeting);
    return m_history.Record(record, [&] {
        const CEMLayer layer = *document.GetLayer(index);
        const bool isDeep = hasMask ? layer.GetMask()->Is16BitPerChannel() : layer.Is16BitPerChannel();
        record.mask = make(layer.GetSize(), isDeep ? FormatGray16 : FormatGray8);
        if (!record.mask)
            return false;
        if (!hasMask)
            return document.SetLayerMask(index, record.mask, true);
        document.SetLayerImage(record.mask, index, EditTarget::Mask, false);
        return true;
    });
}

bool CEditMasks::AddMask(int index)
{
    if (m_picture.Document().HasLayerMask(index) || !m_history.PrepareStep())
        return false;
    const SelectionPtr selection = m_picture.GetSelection();
    if (!selection)
        return ResetMask(index, true);
    return PutMask(index, MaskSource::Selection,
        [&](QSize size, PixelFormat format) { return FitMask(selection->GetMask(), size, format); });
}

bool CEditMasks::ResetMask(int index, bool white)
{
    return PutMask(index, white ? MaskSource::White : MaskSource::Black, [&](QSize size, PixelFormat format) {
        return GetBlankPixels(size, format, white ? Blank::White : Blank::Clear);
    });
}

bool CEditMasks::MaskFromImage(
    int index, const CDIBPtr& image, std::shared_ptr<const PixelTargetingMaskParams> targeting)
{
    const auto make = [&](QSize size, PixelFormat format) { return FitMask(image, size, format); };
    return PutMask(index, MaskSource::Image, make, std::move(targeting));
}

bool CEditMasks::DeleteMask(int index)
{
    CEMMultiLayerManager& document = m_picture.Document();
    return document.HasLayerMask(index) && !document.IsAdjustmentLayerAt(index)
        && m_history.Record(CUndoRedoParamDeleteMask(Str(28208, "Delete mask"), index), [&] {
               document.RemoveLayerMask(index);
               return true;
           });
}

bool CEditMasks::InvertMask(int index)
{
    CEMMultiLayerManager& document = m_picture.Document();
    return document.HasLayerMask(index)
        && m_history.Record(CUndoRedoParamInvertMask(Str(28209, "Invert mask"), index), [&] {
               bool isInverted = false;
               document.ChangeLayer(index, [&](CEMLayer& layer) { isInverted = layer.InvertMask(); });
               return isInverted;
           });
}

bool CEditMasks::SetMaskEnabled(int index, bool enabled)
{
    CEMMultiLayerManager& document = m_picture.Document();
    return document.HasLayerMask(index)
        && m_history.Record(CUndoRedoParamToggleMask(
                                enabled ? Str(45189, "Switch on mask") : Str(45188, "Switch off mask"), index, enabled),
            [&] {
                document.SetLayerMaskEnabled(index, enabled);
                return true;
            });
}

bool CEditMasks::SetMaskFeathering(int index, int pixels)
{
    CEMMultiLayerManager& document = m_picture.Document();
    pixels = std::max(pixels, 0);
    return document.HasLayerMask(index) && pixels != document.GetLayerMaskFeathering(index)
        && m_history.Record(CUndoRedoParamMaskFeathering(Str(138007, "Feather mask"), index, pixels), [&] {
               document.SetLayerMaskFeathering(index, pixels);
               return true;
           });
}

void CEditMasks::PreviewMask(int index, const CDIBPtr& mask)
{
    m_picture.Document().SetLayerProcessedImage(mask, index, EditTarget::Mask);
}

void CEditMasks::ShowMask(int index, bool show)
{
    m_picture.Document().SetLayerMaskShown(index, show);
}

} // namespace orv
