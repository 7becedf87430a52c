#pragma once

class QToolBar;

namespace orv {

// A right click on the bar lists its buttons, and people hide those that they never use. Only actions with an object
// name can be hidden; what is hidden is kept under that of the bar.
void OfferButtonChoice(QToolBar& bar);

} // namespace orv
