// CCupsService: IPrintService by CUPS.
#pragma once

#include "Products/Mirell/Print/Printer/IPrintService.h"

class CCupsService final : public IPrintService {
public:
    orv::Result<std::vector<PrintQueue>> GetQueues(const GoesOn& goesOn) const override;
    orv::Result<PrinterFacts> GetFacts(const std::string& queue, const GoesOn& goesOn) const override;
    orv::Result<int> Print(const std::string& path, const PrintTicket& ticket, const GoesOn& goesOn) const override;
    orv::Result<> Join(const std::vector<std::string_view>& documents, const std::string& finished,
        const std::vector<JpegForPdf>& files) const override;
};
