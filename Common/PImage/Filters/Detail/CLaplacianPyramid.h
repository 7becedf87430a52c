// CLaplacianPyramid: a picture as a stack of levels of halving size, for filters that treat each scale by itself.
//
// After Build every level but the last holds what it has more than the next, around middle grey (127 or 32767) and
// cut off at black and white. Level 0 is the caller's own picture, changed in place. For greys from 8 bits on and
// colours from 24. False or empty when stopped, without memory, and when a level would be made from less than 2 by 2
// pixels.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <vector>

namespace orv {

class CLaplacianPyramid {
public:
    void UseBinomialKernel3() { m_isBinomial = true; } // 1 2 1 in place of 1 5 8 5 1

    bool BuildGaussian(const CDIBPtr& picture, int levels, const Progress& progress = {}); // just smaller and smaller
    bool Build(const CDIBPtr& picture, int levels, const Progress& progress = {});
    CDIBPtr AddLevel(const Progress& progress = {}); // these answer the smallest level that there is afterwards
    CDIBPtr CollapseTop(const Progress& progress = {});
    CDIBPtr Collapse(const Progress& progress = {});
    void Clear() { m_levels.clear(); }

    [[nodiscard]] int GetLevelCount() const { return int(m_levels.size()); }
    [[nodiscard]] CDIBPtr GetLevel(int index) const;
    bool SetLevel(int index, const CDIBPtr& picture);

    enum class Combine { Add = 1, Subtract = -1 };
    [[nodiscard]] CDIBPtr Reduce(const CDIBPtr& source, const Progress& progress = {}) const;
    // Changes `fine` by the enlarged `coarse`, less middle grey.
    [[nodiscard]] bool ExpandCombine(
        const CDIBPtr& coarse, const CDIBPtr& fine, Combine how, const Progress& progress = {}) const;

private:
    std::vector<CDIBPtr> m_levels;
    bool m_isBinomial = false;
};

} // namespace orv
