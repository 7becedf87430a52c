// CFilterHistory: what a window showed before, and what it left by going back.
#pragma once

#include "Products/Mirell/ViewFilter/CHistoryItem.h"

#include <functional>

class CFilterHistory {
public:
    void Remember(CHistoryItem shown); // something else is about to be shown

    [[nodiscard]] bool CanGoBack() const { return !m_back.empty(); }
    [[nodiscard]] bool CanGoForward() const { return !m_forward.empty(); }
    // What comes in the place of what is shown now. Only where that can be done.
    [[nodiscard]] CHistoryItem GoBack(const CHistoryItem& shown) { return Go(m_back, m_forward, shown); }
    [[nodiscard]] CHistoryItem GoForward(const CHistoryItem& shown) { return Go(m_forward, m_back, shown); }

    [[nodiscard]] const CHistoryItem* FindLast(const std::function<bool(const CHistoryItem&)>& fits) const;
    // Each may be changed; what answers false is forgotten.
    void Keep(const std::function<bool(CHistoryItem&)>& stays);

private:
    using Items = std::vector<CHistoryItem>;
    static CHistoryItem Go(Items& from, Items& to, const CHistoryItem& shown);

    Items m_back, m_forward; // the nearest last
};
