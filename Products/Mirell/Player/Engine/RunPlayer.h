// RunPlayer: the whole life of a process in which one film or sound plays. When it crashes or hangs, it costs that film
// and nothing else. CPlayerProcess starts it and hands it its files; it ends with who started it.
#pragma once

namespace orv {

int RunPlayer(); // answers only when it was started by hand

}
