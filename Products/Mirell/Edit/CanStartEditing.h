// One window at a time edits or develops: two would fight for the memory, and could save over each other.
#pragma once

class CModeFrameWnd;

[[nodiscard]] bool CanStartEditing(CModeFrameWnd& from); // tells the person why not
