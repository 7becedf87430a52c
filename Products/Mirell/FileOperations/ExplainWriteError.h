// Why a file's metadata couldn't be written, in a sentence for people.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

[[nodiscard]] QString ExplainWriteError(const orv::Error& error);
