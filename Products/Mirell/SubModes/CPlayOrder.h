// CPlayOrder: which item of a listing comes next when the View window goes on by itself.
//
// A shuffled round begins with the current item and shows each of the others once.
#pragma once

#include <vector>

enum class StepKind { Next = 0, Previous = 1, ShuffledNext = 2, ShuffledPrevious = 3 }; // stored in settings

[[nodiscard]] inline StepKind Reversed(StepKind kind)
{
    return StepKind(int(kind) ^ 1);
}

class CPlayOrder {
public:
    void SetCount(int count); // the listing has changed: the round is forgotten

    // The item so many steps on in this round; -1 beyond its end.
    [[nodiscard]] int Peek(StepKind kind, int current, int steps = 1);
    // One step, with `wrap` into the next round; the current item where it leads nowhere.
    [[nodiscard]] int NextIndex(StepKind kind, int current, bool wrap);

    void BuildShuffledOrder(int first); // a new round

private:
    int m_count = 0;
    std::vector<int> m_shuffleOrder, m_shufflePos; // the items by their turn, and the turns by their item
};
