#include "Products/Mirell/Print/Printer/PrintService.h"

#include "Common/Platform/OwnModule.h"
#include "Common/Utils/ResourceLibrary.h"

#include <cerrno>

using orv::Str;

orv::Result<const IPrintService*> GetPrintService()
{
    static const auto s_service = orv::LoadOwnModule<const IPrintService>("Print", "orv_print_query");
    return s_service;
}

orv::Error DescribePrintFailure(const orv::Error& failure)
{
    if (failure.code == ENOENT)
        return {Str(167120, "The printer isn't there any more. Choose another one.").toStdString(), ENOENT};
    if (failure.code == EINPROGRESS)
        return {Str(167130,
                    "The print service broke off, and can't say whether it prints the pages. Look at the printer "
                    "before you print them again.")
                    .toStdString(),
            EINPROGRESS};
    return failure;
}
