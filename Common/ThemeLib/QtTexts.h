// What Qt itself says in its file dialogs and text fields, in the words of this program.
#pragma once

void UseOwnTextsForQt(); // once, before the first window
