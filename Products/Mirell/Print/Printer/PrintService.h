// The module that speaks with the print service, loaded when it is first asked for. It stays until the program ends.
#pragma once

#include "Products/Mirell/Print/Printer/IPrintService.h"

[[nodiscard]] orv::Result<const IPrintService*> GetPrintService();

// Why Print failed, as a sentence for people and with the same code.
[[nodiscard]] orv::Error DescribePrintFailure(const orv::Error& failure);
