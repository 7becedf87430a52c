// The parts by which this feature joins the program.
#pragma once

void JoinActionsInManage();
void JoinActionsInView();
void JoinActionsElsewhere(); // HDR merges and exports
