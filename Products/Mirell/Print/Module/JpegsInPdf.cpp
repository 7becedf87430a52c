// Puts the bytes of JPEG files into a PDF document, in place of the pictures that were drawn for them.
#include "Products/Mirell/Print/Module/CCupsService.h"

#include <qpdf/Buffer.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

#include <fstream>
#include <iterator>

namespace {

std::string ReadAll(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    file.exceptions(std::ios::failbit | std::ios::badbit);
    return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

QPDFObjectHandle ColourSpaceOf(QPDF& document, const JpegForPdf& jpeg)
{
    if (jpeg.channels == 1)
        return QPDFObjectHandle::newName("/DeviceGray");
    if (jpeg.profile.empty())
        return QPDFObjectHandle::newName("/DeviceRGB");
    QPDFObjectHandle profile = document.newStream(jpeg.profile);
    profile.getDict().replaceKey("/N", QPDFObjectHandle::newInteger(jpeg.channels));
    return QPDFObjectHandle::newArray({QPDFObjectHandle::newName("/ICCBased"), profile});
}

} // namespace

orv::Result<> CCupsService::UseJpegFiles(
    const std::string& pdf, const std::string& finished, const std::vector<JpegForPdf>& files) const
try {
    QPDF document;
    document.processFile(pdf.c_str());
    for (QPDFObjectHandle object : document.getAllObjects()) {
        if (!object.isStream() || !object.getDict().getKey("/Subtype").isNameAndEquals("/Image"))
            continue;
        QPDFObjectHandle facts = object.getDict();
        QPDFObjectHandle width = facts.getKey("/Width"), height = facts.getKey("/Height");
        for (const JpegForPdf& jpeg : files)
            if (height.isInteger() && height.getIntValue() == 1 && width.isInteger()
                && width.getIntValue() == jpeg.standInWidth) {
                object.replaceStreamData(
                    ReadAll(jpeg.path), QPDFObjectHandle::newName("/DCTDecode"), QPDFObjectHandle::newNull());
                facts.replaceKey("/Width", QPDFObjectHandle::newInteger(jpeg.width));
                facts.replaceKey("/Height", QPDFObjectHandle::newInteger(jpeg.height));
                facts.replaceKey("/BitsPerComponent", QPDFObjectHandle::newInteger(8));
                facts.replaceKey("/ColorSpace", ColourSpaceOf(document, jpeg));
                facts.removeKey("/SMask");
                break;
            }
    }
    QPDFWriter writer(document, finished.c_str());
    writer.setStreamDataMode(qpdf_s_preserve);
    writer.write();
    return {};
} catch (const std::exception& error) {
    return orv::Failure(error.what());
}
