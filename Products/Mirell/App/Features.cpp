#include "Products/Mirell/App/Features.h"

#include "Products/Mirell/App/AppServices.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/View/Viewer.h"

#include <utility>

#define FEATURE(Name) void Join##Name();
#include "Products/Mirell/Features.def"
#undef FEATURE

void JoinFeatures()
{
    static bool s_haveJoined = false;
    if (std::exchange(s_haveJoined, true))
        return;
    AddMode<CBrowser>(AppMode::Manage);
    JoinView();
    JoinAppServices();
#define FEATURE(Name) Join##Name();
#include "Products/Mirell/Features.def"
#undef FEATURE
}
