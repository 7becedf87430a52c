// CMenuFilter: every filter in its group, one click away.
#pragma once

#include "Common/ZozuDez/View/Panel/CEditModeGroupContainerCtrl.h"
#include "Common/ZozuDez/View/Panel/FilterMenuItem.h"

#include <span>

namespace orv {

class CMenuFilter final : public CEditModeGroupContainerCtrl {
    Q_OBJECT

public:
    explicit CMenuFilter(std::span<const FilterMenuItem> filters, QWidget* parent = nullptr); // they outlive it

Q_SIGNALS:
    void FilterChosen(const orv::FilterMenuItem& filter);
};

} // namespace orv
