// IFilterCB: what a filter page can ask of its host, in roles. The edit session has them all; another host, such as
// the batch wizard, has the pictures and the preview, and answers null for what it lacks.
#pragma once

#include "Common/PImage/Blend/BlendMode.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Filters/Colour/CChannelMap.h"
#include "Common/ZozuDez/Session/IEditTool.h"

namespace orv {

class CSelectiveAdjustment;
class IHostAppCB;
class ImageHistogram;

class IFilterPictures {
public:
    // What the filter will get: the layer's image or mask, or the selection. Shared: nobody writes into these.
    [[nodiscard]] virtual CDIBPtr GetSourceImage() const = 0;
    [[nodiscard]] virtual CDIBPtr GetSourceThumbnail(int longerSide) const = 0;
    [[nodiscard]] virtual const ImageHistogram& GetHistogram() = 0; // of the source

protected:
    ~IFilterPictures() = default;
};

class IFilterPreview {
public:
    virtual void UpdatePreview() = 0; // a value of the page has changed
    virtual void SuspendPreview(bool /*suspend*/) { }
    virtual void ShowOriginal(bool /*show*/) { }
    virtual void ShowFullScreenPreview() { }

protected:
    ~IFilterPreview() = default;
};

// How a result is laid over the picture.
struct FilterOptions {
    BlendMode blendMode = BlendMode::Normal;
    int opacity = 100; // percent
    bool useSelection = true;
    int featherPercent = 0;
    ChannelMode channel = ChannelMode::None; // Edges: the filter works where the picture has edges

    [[nodiscard]] bool IsBlending() const { return blendMode != BlendMode::Normal || opacity != 100; }
    bool operator==(const FilterOptions&) const = default;
};

class IFilterSelection {
public:
    [[nodiscard]] virtual bool HasSelection() const = 0;
    [[nodiscard]] virtual const FilterOptions& GetOptions() const = 0;
    virtual void SetOptions(const FilterOptions& options) = 0;

protected:
    ~IFilterSelection() = default;
};

class IFilterUndo {
public:
    [[nodiscard]] virtual bool CanUndo() const = 0;
    [[nodiscard]] virtual bool CanRedo() const = 0;
    virtual bool Undo() = 0;
    virtual bool Redo() = 0;

protected:
    ~IFilterUndo() = default;
};

class IFilterTools {
public:
    // Replaces the family's tool. Null for NoTool and for a kind that there isn't; the old one goes all the same.
    virtual IEditTool* CreateTool(ToolFamily family, int kind) = 0;
    [[nodiscard]] virtual IEditTool* GetTool(ToolFamily family) const = 0;

protected:
    ~IFilterTools() = default;
};

class IFilterCB {
public:
    [[nodiscard]] virtual IHostAppCB& GetHost() = 0;
    [[nodiscard]] virtual IFilterPictures& FilterPictures() = 0;
    [[nodiscard]] virtual IFilterPreview& FilterPreview() = 0;
    [[nodiscard]] virtual IFilterSelection* FilterSelection() { return nullptr; }
    [[nodiscard]] virtual IFilterUndo* FilterUndo() { return nullptr; }
    [[nodiscard]] virtual IFilterTools* FilterTools() { return nullptr; }
    [[nodiscard]] virtual CSelectiveAdjustment* FilterBrushes() { return nullptr; }

protected:
    ~IFilterCB() = default;
};

} // namespace orv
