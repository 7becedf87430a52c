// orv-player: the player of the programs that lie beside it.
#include "Products/Mirell/Player/Engine/RunPlayer.h"

int main()
{
    return orv::RunPlayer();
}
