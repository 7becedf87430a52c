// CEditClipboard: copying and pasting in Edit: pixels, text layers, and the effects of a layer.
#pragma once

#include "Common/LayerEngine/CLayerEffectStack.h"

#include <optional>

class QMimeData;

namespace orv {

class CEditLayers;
class CEditMasks;
class CEditSelection;
class CEditedPicture;
class IEditFiles;
class IEditMessages;

class CEditClipboard {
public:
    CEditClipboard(CEditedPicture& picture, CEditLayers& layers, CEditMasks& masks, CEditSelection& selection,
        IEditMessages& messages, IEditFiles& files);

    // The selected layer's image or mask, or what is selected of it, in its place. A text layer stays editable, and
    // is plain text for other programs.
    bool CopyToClipboard();
    bool Cut();

    // Files, a text layer, a picture or text, each as a layer. Also for what is dropped.
    [[nodiscard]] static bool CanPaste(const QMimeData* data);
    bool Paste(const QMimeData* data);
    bool Paste();
    bool PasteAsMask();

    bool CopyLayerEffects(); // of the selected layer, if it has any
    [[nodiscard]] bool HasLayerEffects() const { return m_effects.has_value(); }
    bool PasteLayerEffects();

private:
    [[nodiscard]] std::unique_ptr<QMimeData> MakeData() const;
    bool CopyFor(const QString& command); // which is named when there is too little memory

    CEditedPicture& m_picture;
    CEditLayers& m_layers;
    CEditMasks& m_masks;
    CEditSelection& m_selection;
    IEditMessages& m_messages;
    IEditFiles& m_files;
    std::optional<CLayerEffectStack> m_effects;
};

} // namespace orv
