// Gives the metadata library the module that knows camera maker notes.
#pragma once

namespace orv {

// At the start of a program, before other threads read metadata. Without the module nothing happens.
void UseMakerNoteModule();

} // namespace orv
