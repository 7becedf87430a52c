// What a printer lets people choose, as a form. The choices are kept by their names, also those that another printer
// has.
#pragma once

#include "Products/Mirell/Print/Printer/IPrintService.h"

#include <QString>

#include <map>

class QWidget;

using ChosenPrinterOptions = std::map<QString, QString>;

// Writes into `chosen`, which has to stay.
[[nodiscard]] QWidget* MakePrinterOptions(const std::vector<PrinterOption>& options, ChosenPrinterOptions& chosen);

// For a ticket: those that this printer has.
[[nodiscard]] std::map<std::string, std::string> TakePrinterOptions(
    const std::vector<PrinterOption>& options, const ChosenPrinterOptions& chosen);
