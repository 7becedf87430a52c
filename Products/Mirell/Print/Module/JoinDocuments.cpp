// Joins PDF documents, and puts the bytes of JPEG files in place of the pictures that were drawn for them.
#include "Products/Mirell/Print/Module/CCupsService.h"

#include <qpdf/Buffer.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <iterator>
#include <memory>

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

orv::Result<> CCupsService::Join(const std::vector<std::string_view>& documents, const std::string& finished,
    const std::vector<JpegForPdf>& files) const
try {
    std::vector<std::unique_ptr<QPDF>> parts; // read when the whole is written
    for (const std::string_view bytes : documents) {
        parts.push_back(std::make_unique<QPDF>());
        parts.back()->processMemoryFile("pages", bytes.data(), bytes.size());
    }
    QPDF& document = *parts.at(0);
    for (size_t i = 1; i < parts.size(); ++i) {
        parts[i]->pushInheritedAttributesToPage();
        for (const QPDFObjectHandle& page : parts[i]->getAllPages())
            document.addPage(page, false);
    }
    for (QPDFObjectHandle object : files.empty() ? std::vector<QPDFObjectHandle>() : document.getAllObjects()) {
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
    const std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(finished.c_str(), "wb"), fclose);
    if (!file)
        return orv::Failure(strerror(errno), errno);
    QPDFWriter writer(document, finished.c_str(), file.get(), false);
    writer.setStreamDataMode(qpdf_s_preserve);
    writer.write();
    errno = 0;
    if (fflush(file.get()) == 0 && !ferror(file.get())) // the writer says nothing of a full disk
        return {};
    const int problem = errno ? errno : ENOSPC;
    return orv::Failure(strerror(problem), problem);
} catch (const std::exception& error) {
    return orv::Failure(error.what());
}
