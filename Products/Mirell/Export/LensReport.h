// Which corrections for the lens the chosen DNG files hold.
#pragma once

#include "Products/Mirell/Batch/BatchLauncher.h"

void ReportLensData(const BatchCall& call);
