#include "Products/Mirell/Print/Printer/PrintService.h"

#include "Common/Platform/OwnModule.h"

orv::Result<const IPrintService*> GetPrintService()
{
    static const auto s_service = orv::LoadOwnModule<const IPrintService>("Print", "orv_print_query");
    return s_service;
}
