// CScriptLayerHistory: what becomes of a stack of layers while a script runs, step by step, without any picture.
//
// Layers that a step asks for and that nobody has added are taken to have been there from the start.
#pragma once

#include "Common/ZozuDez/Actions/CActionScriptStep.h"

namespace orv {

class CScriptLayerHistory {
public:
    void Play(const CActionScriptStep& step);

    // The kinds that the layers of the picture must have, from the bottom; CActionScript's AnyKind where any will do.
    [[nodiscard]] std::vector<int> GetInputLayerKinds() const;
    // The picture needs only its lowest layer, and that stays where it is.
    [[nodiscard]] bool IsSingleLayer() const;

    [[nodiscard]] QString ToString() const; // a table, for the log

private:
    struct Place {
        int index = -1; // -1: the layer isn't there
        bool isMoved = false;
    };
    enum Channels { NoChannel = 0, Image = 1, Mask = 2 };
    struct Layer {
        std::vector<Place> places; // one for each moment
        int kind;
        int channels = NoChannel;
    };

    [[nodiscard]] int GetTop(size_t moment) const;
    void Ensure(int index);
    void Advance(); // to the next moment, at which nothing has changed yet
    void Insert(int index);
    void Delete(int index);
    void Move(int from, int to);
    void Require(int index, int kind);
    void Use(int index, int channel);
    template<typename Change>
    void ForEach(Change change); // at a new moment

    std::vector<Layer> m_layers; // in the order in which they were seen
    size_t m_moments = 1;
};

} // namespace orv
