// The module that speaks with the print service, loaded when it is first asked for. It stays until the program ends.
#pragma once

#include "Products/Mirell/Print/Printer/IPrintService.h"

[[nodiscard]] orv::Result<const IPrintService*> GetPrintService();
