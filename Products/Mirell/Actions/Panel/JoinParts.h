// The parts of this feature that join the windows.
#pragma once

void JoinActionsInManage();
void JoinActionsInView();
