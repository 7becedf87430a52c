#include "Products/Mirell/App/Features.h"

#include <utility>

#define FEATURE(Name) void Join##Name();
#include "Products/Mirell/Features.def"
#undef FEATURE

void JoinFeatures()
{
    static bool s_haveJoined = false;
    if (std::exchange(s_haveJoined, true))
        return;
#define FEATURE(Name) Join##Name();
#include "Products/Mirell/Features.def"
#undef FEATURE
}
