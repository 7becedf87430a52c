#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/IStyleSheets.h"

#include <libxml/parser.h>
#include <libxml/uri.h>
#include <libxslt/imports.h>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/xsltInternals.h>
#include <libxslt/xsltutils.h>
#include <locale.h>

#include <cstdarg>
#include <filesystem>
#include <mutex>

namespace {

template<auto Free>
struct FreeBy {
    void operator()(auto* object) const { Free(object); }
};
using Document = std::unique_ptr<xmlDoc, FreeBy<xmlFreeDoc>>;
using Sheet = std::unique_ptr<xsltStylesheet, FreeBy<xsltFreeStylesheet>>;
using Context = std::unique_ptr<xsltTransformContext, FreeBy<xsltFreeTransformContext>>;

thread_local const std::string* s_folder = nullptr; // of the style at work

// Of what the libraries say, piece by piece, the first sentence is the one that helps.
void Collect(void* text, const char* format, ...)
{
    char piece[500];
    va_list values;
    va_start(values, format);
    vsnprintf(piece, sizeof piece, format, values);
    va_end(values);
    if (auto& said = *static_cast<std::string*>(text); said.size() < sizeof piece)
        said += piece;
}

int MayRead(xsltSecurityPrefsPtr, xsltTransformContextPtr, const char* address)
{
    std::string path = address;
    if (path.starts_with("file://"))
        path.erase(0, path.find('/', 7));
    if (char* const plain = xmlURIUnescapeString(path.c_str(), 0, nullptr)) {
        path = plain;
        xmlFree(plain);
    }
    std::error_code error;
    const auto real = std::filesystem::weakly_canonical(path, error);
    const auto folder = s_folder ? std::filesystem::weakly_canonical(*s_folder, error) : std::filesystem::path();
    return !error && !folder.empty() && real.string().starts_with(folder.string() + '/');
}

xsltSecurityPrefsPtr MakeRules()
{
    xsltSecurityPrefsPtr rules = xsltNewSecurityPrefs();
    for (const xsltSecurityOption forbidden :
        {XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY, XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK})
        xsltSetSecurityPrefs(rules, forbidden, xsltSecurityForbid);
    xsltSetSecurityPrefs(rules, XSLT_SECPREF_READ_FILE, MayRead);
    return rules;
}

// The library writes numbers as the person's language does, and no browser knows the size "2,75rem".
class CPlainNumbers {
public:
    CPlainNumbers()
    {
        static const locale_t s_plain = newlocale(LC_ALL_MASK, "C", nullptr);
        m_before = uselocale(s_plain);
    }
    ~CPlainNumbers() { uselocale(m_before); }
    CPlainNumbers(const CPlainNumbers&) = delete;
    CPlainNumbers& operator=(const CPlainNumbers&) = delete;

private:
    locale_t m_before; // of this thread
};

class CAlbumData final : public IAlbumData {
public:
    explicit CAlbumData(Document document)
        : m_document(std::move(document))
    {
    }
    [[nodiscard]] xmlDocPtr Get() const { return m_document.get(); }

private:
    const Document m_document;
};

class CStyleSheet final : public IStyleSheet {
public:
    CStyleSheet(Sheet sheet, std::string folder)
        : m_sheet(std::move(sheet))
        , m_folder(std::move(folder))
    {
    }

    orv::Result<std::string> Apply(IAlbumData& data, const char* parameter, int number) const override
    {
        const xmlDocPtr source = static_cast<CAlbumData&>(data).Get();
        const CPlainNumbers plainNumbers;
        std::string said;
        const Context context(xsltNewTransformContext(m_sheet.get(), source));
        if (!context)
            return orv::Failure("no memory");
        s_folder = &m_folder;
        xsltSetTransformErrorFunc(context.get(), &said, Collect);
        const std::string value = '\'' + std::to_string(number) + '\'';
        const char* parameters[] = {parameter, value.c_str(), nullptr};
        const Document page(xsltApplyStylesheetUser(
            m_sheet.get(), source, parameter ? parameters : nullptr, nullptr, nullptr, context.get()));
        s_folder = nullptr;
        xmlChar* bytes = nullptr;
        int length = 0;
        if (!page || context->state != XSLT_STATE_OK
            || xsltSaveResultToString(&bytes, &length, page.get(), m_sheet.get()) != 0)
            return orv::Failure(said.empty() ? "the page can't be made" : said);
        std::string result(reinterpret_cast<const char*>(bytes), size_t(length));
        xmlFree(bytes);
        return result;
    }

private:
    const Sheet m_sheet;
    const std::string m_folder;
};

class CStyleSheets final : public IStyleSheets {
public:
    CStyleSheets()
    {
        xmlInitParser();
        xsltInit();
        xsltSetDefaultSecurityPrefs(MakeRules());
    }

    orv::Result<std::unique_ptr<IAlbumData>> Read(std::string_view document) const override
    {
        Document read(xmlReadMemory(document.data(), int(document.size()), "album.xml", "UTF-8",
            XML_PARSE_NONET | XML_PARSE_HUGE | XML_PARSE_COMPACT | XML_PARSE_NOERROR | XML_PARSE_NOWARNING));
        if (!read)
            return orv::Failure("the album's data can't be read");
        return std::make_unique<CAlbumData>(std::move(read));
    }

    orv::Result<std::unique_ptr<IStyleSheet>> Compile(
        const std::string& path, const std::string& styleFolder) const override
    {
        static std::mutex s_lock; // the library tells all its failures in one place
        const std::lock_guard lock(s_lock);
        std::string said;
        xsltSetGenericErrorFunc(&said, Collect);
        xmlSetGenericErrorFunc(&said, Collect);
        s_folder = &styleFolder;
        xmlDocPtr const document
            = xmlReadFile(path.c_str(), nullptr, XML_PARSE_NONET | XML_PARSE_NOENT | XML_PARSE_NOCDATA);
        Sheet sheet(document ? xsltParseStylesheetDoc(document) : nullptr);
        if (document && !sheet)
            xmlFreeDoc(document);
        s_folder = nullptr;
        xsltSetGenericErrorFunc(nullptr, nullptr);
        xmlSetGenericErrorFunc(nullptr, nullptr);
        if (!sheet || sheet->errors != 0)
            return orv::Failure(said.empty() ? "the style sheet can't be read" : said);
        return std::make_unique<CStyleSheet>(std::move(sheet), styleFolder);
    }
};

} // namespace

const IStyleSheets* orv_album_query()
{
    static const CStyleSheets s_sheets;
    return &s_sheets;
}
