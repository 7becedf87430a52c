// The table engine: tables as .dbf, .cdx and .fpt files that common xBase readers understand.
#pragma once

#include "Common/XBase/Code4.h"
#include "Common/XBase/Relate4.h"
