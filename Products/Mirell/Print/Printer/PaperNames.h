// "iso_a4_210x297mm" for people: the print service has few names of its own.
#pragma once

#include "Products/Mirell/Print/Printer/IPrintService.h"

#include <QString>

[[nodiscard]] QString DescribePaper(const PrintPaper& paper, bool isMetric);
