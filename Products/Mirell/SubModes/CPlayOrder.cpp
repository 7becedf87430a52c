#include "Products/Mirell/SubModes/CPlayOrder.h"

#include <QRandomGenerator>

#include <algorithm>
#include <numeric>

void CPlayOrder::SetCount(int count)
{
    m_count = count;
    m_shuffleOrder.clear();
}

void CPlayOrder::BuildShuffledOrder(int first)
{
    m_shuffleOrder.resize(size_t(m_count));
    m_shufflePos.resize(size_t(m_count));
    if (m_count == 0)
        return;
    std::iota(m_shuffleOrder.begin(), m_shuffleOrder.end(), 0);
    std::swap(m_shuffleOrder.front(), m_shuffleOrder[size_t(std::clamp(first, 0, m_count - 1))]);
    std::shuffle(m_shuffleOrder.begin() + 1, m_shuffleOrder.end(), *QRandomGenerator::global());
    for (int turn = 0; turn < m_count; ++turn)
        m_shufflePos[size_t(m_shuffleOrder[size_t(turn)])] = turn;
}

int CPlayOrder::Peek(StepKind kind, int current, int steps)
{
    if (current < 0 || current >= m_count)
        return -1;
    const bool isShuffled = kind >= StepKind::ShuffledNext;
    if (isShuffled && m_shuffleOrder.empty())
        BuildShuffledOrder(current);
    const bool goesBack = kind == StepKind::Previous || kind == StepKind::ShuffledPrevious;
    const int turn = (isShuffled ? m_shufflePos[size_t(current)] : current) + (goesBack ? -steps : steps);
    if (turn < 0 || turn >= m_count)
        return -1;
    return isShuffled ? m_shuffleOrder[size_t(turn)] : turn;
}

int CPlayOrder::NextIndex(StepKind kind, int current, bool wrap)
{
    if (const int next = Peek(kind, current); next >= 0)
        return next;
    if (!wrap || m_count < 2 || current < 0)
        return current;
    if (kind != StepKind::ShuffledNext)
        return Peek(Reversed(kind), current, m_count - 1); // the other end
    BuildShuffledOrder(current);
    return m_shuffleOrder[1];
}
