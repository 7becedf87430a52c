// CEditAction: one edit with its values, as a script keeps it.
//
// It is filled once, by whoever records it or by Load, and is then shared as a constant: any number of runs may use it
// at the same time. ActionKinds.h has the table of all kinds.
#pragma once

#include "Common/ZozuDez/Actions/CActionFileResources.h"

#include <cstdint>
#include <vector>

namespace orv {

class CMirellActionStepState;
class CXMLNode;
struct ActionKind;

// What a step does to the stack of layers. Indices count from the bottom, as they were when it was recorded.
struct ActionLayers {
    static constexpr int Highest = 1'000'000; // index that is read: numbers of layers are added to it

    std::vector<int> indices; // that it works on; empty: none, or all
    int destination = -1;     // of a layer that moves

    enum New { None = 0, Empty = 1, Image = 2, TextOrBlend = 3, Adjustment = 4, Copy = 5 };
    New adds = None;
    bool removes = false;
    bool takesAll = false; // whatever their number
    bool blends = false;   // several into one, on top
    int atLeast = 1;       // so many layers does it need
    bool worksOnImage = false, worksOnMask = false;
    int layerKind = 0; // that the layer has to have, or gets: CEMLayer::GetKind

    [[nodiscard]] bool AreSeveral() const { return indices.size() > 1; }
    [[nodiscard]] int GetFirst() const { return indices.empty() ? -1 : indices.front(); }
};

class CEditAction {
public:
    explicit CEditAction(const ActionKind& kind)
        : m_kind(kind)
    {
    }
    virtual ~CEditAction() = default;
    CEditAction(const CEditAction&) = delete;
    CEditAction& operator=(const CEditAction&) = delete;

    [[nodiscard]] const ActionKind& GetKind() const { return m_kind; }
    [[nodiscard]] virtual QString GetName() const; // for people
    [[nodiscard]] virtual ActionLayers GetLayers() const = 0;
    [[nodiscard]] virtual bool IsLayerIndependent() const;

    // Does the edit again, on the layers that the state chooses. What failed is told by the state.
    [[nodiscard]] virtual bool Execute(CMirellActionStepState& state) const = 0;

    // One element below `parent`; pictures go into the resources. False when one of them can't be had.
    [[nodiscard]] bool Save(CXMLNode& parent, int index, CActionFileResources& files) const;
    // False for a newer version and for values that make no sense: then the object is of no use.
    [[nodiscard]] bool Load(const CXMLNode& element, int& index, const CActionFileResources& files);

protected:
    struct Version {
        uint32_t major = 1, minor = 0;
    };
    struct Writer {
        CXMLNode& element;
        int index;
        CActionFileResources& files;
    };
    struct Reader {
        const CXMLNode& element;
        Version version;
        int index;
        const CActionFileResources& files;
    };
    [[nodiscard]] virtual Version GetVersionToSave() const;
    [[nodiscard]] virtual bool SaveValues(const Writer& to) const = 0;
    [[nodiscard]] virtual bool LoadValues(const Reader& from) = 0;

private:
    const ActionKind& m_kind;
};

using EditActionPtr = std::shared_ptr<const CEditAction>;

// Another way of blending than those that there are would give another picture: the action is refused.
[[nodiscard]] bool HasKnownBlendMode(const CXMLNode& element);

} // namespace orv
