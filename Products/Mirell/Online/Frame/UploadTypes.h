// How pictures go to the online storage: as they are, or smaller.
#pragma once

#include "Products/Mirell/Online/Model/OnlineTransfers.h"

class QComboBox;

[[nodiscard]] QString DescribeUploadType(int type); // one of UploadType; empty for others
[[nodiscard]] QComboBox* MakeUploadTypeBox();       // the data of its rows are the types
