#include "Common/Base/CodePages.h"
#include "Common/Codecs/Archive/CArchive.h"

#include <iconv.h>
#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <sys/stat.h>
#include <zip.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <string_view>
#include <vector>

namespace orv {

namespace {

constexpr size_t BlockSize = 1 << 20;

// What libzip reads from and writes to: the old archive and the new one, both given by the program.
struct Streams {
    const orv_input* old = nullptr; // null: there is none yet
    const orv_output* target = nullptr;
    const orv_progress* progress = nullptr;
    uint64_t readAt = 0, writeAt = 0, end = 0;
    bool isEmptied = false; // libzip deletes an archive without members, and leaves that to us
    bool hasFailed = false; // writing, not the archive
    zip_error_t error{};
    std::vector<uint8_t> ahead; // of the old one: libzip reads the list of members in the smallest bits
    uint64_t aheadAt = 0;

    int64_t Fail(int code)
    {
        zip_error_set(&error, code, 0);
        return -1;
    }

    int64_t Read(uint8_t* to, uint64_t count);
    int64_t Do(void* data, uint64_t length, zip_source_cmd_t command);
};

int64_t Streams::Read(uint8_t* to, uint64_t count)
{
    constexpr uint64_t few = 4 << 10, block = 64 << 10;
    count = std::min(count, old->total - readAt);
    if (count > few)
        return old->read_at(old->ctx, readAt, to, count);
    if (readAt < aheadAt || readAt + count > aheadAt + ahead.size()) {
        ahead.resize(std::min(block, old->total - readAt));
        aheadAt = readAt;
        const int64_t got = old->read_at(old->ctx, readAt, ahead.data(), ahead.size());
        ahead.resize(uint64_t(std::max<int64_t>(got, 0)));
        if (got < 0)
            return got;
    }
    count = std::min<uint64_t>(count, ahead.size());
    std::copy_n(ahead.begin() + ptrdiff_t(readAt - aheadAt), count, to);
    return int64_t(count);
}

int64_t Streams::Do(void* data, uint64_t length, zip_source_cmd_t command)
{
    const uint64_t size = old ? old->total : 0;
    switch (command) {
    case ZIP_SOURCE_OPEN:
        readAt = 0;
        return 0;
    case ZIP_SOURCE_READ: {
        const int64_t got = readAt < size ? Read(static_cast<uint8_t*>(data), length) : 0;
        if (got < 0)
            return Fail(ZIP_ER_READ);
        readAt += uint64_t(got);
        return got;
    }
    case ZIP_SOURCE_SEEK: {
        const int64_t place = zip_source_seek_compute_offset(readAt, size, data, length, &error);
        if (place < 0)
            return -1;
        readAt = uint64_t(place);
        return 0;
    }
    case ZIP_SOURCE_TELL:
        return int64_t(readAt);
    case ZIP_SOURCE_STAT: {
        auto* const facts = ZIP_SOURCE_GET_ARGS(zip_stat_t, data, length, &error);
        if (!facts)
            return -1;
        zip_stat_init(facts);
        facts->size = size;
        facts->valid = ZIP_STAT_SIZE;
        return sizeof *facts;
    }
    case ZIP_SOURCE_ERROR:
        return zip_error_to_data(&error, data, length);
    case ZIP_SOURCE_BEGIN_WRITE:
        writeAt = end = 0;
        return 0;
    case ZIP_SOURCE_WRITE:
        if (target->write_at(target->ctx, writeAt, data, length) != int64_t(length)) {
            hasFailed = true;
            return Fail(ZIP_ER_WRITE);
        }
        writeAt += length;
        end = std::max(end, writeAt);
        return int64_t(length);
    case ZIP_SOURCE_SEEK_WRITE: {
        const int64_t place = zip_source_seek_compute_offset(writeAt, end, data, length, &error);
        if (place < 0)
            return -1;
        writeAt = uint64_t(place);
        return 0;
    }
    case ZIP_SOURCE_TELL_WRITE:
        return int64_t(writeAt);
    case ZIP_SOURCE_REMOVE:
        isEmptied = true;
        return 0;
    case ZIP_SOURCE_CLOSE:
    case ZIP_SOURCE_COMMIT_WRITE:
    case ZIP_SOURCE_ROLLBACK_WRITE:
    case ZIP_SOURCE_FREE:
        return 0;
    case ZIP_SOURCE_SUPPORTS:
        return zip_source_make_command_bitmap(ZIP_SOURCE_OPEN, ZIP_SOURCE_READ, ZIP_SOURCE_CLOSE, ZIP_SOURCE_STAT,
                   ZIP_SOURCE_ERROR, ZIP_SOURCE_FREE, ZIP_SOURCE_SEEK, ZIP_SOURCE_TELL, ZIP_SOURCE_SUPPORTS, -1)
            | (target
                    ? zip_source_make_command_bitmap(ZIP_SOURCE_BEGIN_WRITE, ZIP_SOURCE_WRITE, ZIP_SOURCE_COMMIT_WRITE,
                        ZIP_SOURCE_ROLLBACK_WRITE, ZIP_SOURCE_SEEK_WRITE, ZIP_SOURCE_TELL_WRITE, ZIP_SOURCE_REMOVE, -1)
                    : 0);
    default:
        return Fail(ZIP_ER_OPNOTSUPP);
    }
}

struct Discard {
    void operator()(zip_t* archive) const { zip_discard(archive); }
};
using Zip = std::unique_ptr<zip_t, Discard>;

int ToResult(zip_error_t* error)
{
    switch (zip_error_code_zip(error)) {
    case ZIP_ER_OK:
        return ORV_OK;
    case ZIP_ER_NOPASSWD:
    case ZIP_ER_WRONGPASSWD:
        return ORV_E_PASSWORD;
    case ZIP_ER_NOZIP:
        return ORV_E_FORMAT;
    case ZIP_ER_MEMORY:
        return ORV_E_MEMORY;
    case ZIP_ER_CANCELLED:
        return ORV_E_CANCELLED;
    case ZIP_ER_COMPNOTSUPP:
    case ZIP_ER_ENCRNOTSUPP:
    case ZIP_ER_OPNOTSUPP:
        return ORV_E_UNSUPPORTED;
    case ZIP_ER_READ:
    case ZIP_ER_WRITE:
        return ORV_E_IO;
    default:
        return ORV_E_DAMAGED;
    }
}

int Open(Streams& streams, int flags, Zip& archive)
{
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* const source = zip_source_function_create(
        [](void* state, void* data, zip_uint64_t length, zip_source_cmd_t command) -> zip_int64_t {
            return static_cast<Streams*>(state)->Do(data, length, command);
        },
        &streams, &error);
    archive.reset(source ? zip_open_from_source(source, flags, &error) : nullptr);
    const int result = archive ? int(ORV_OK) : ToResult(&error);
    if (source && !archive)
        zip_source_free(source);
    zip_error_fini(&error);
    return result;
}

class CTextConverter {
public:
    CTextConverter(const char* from, const char* to) // null: unknown
        : m_converter(from && to ? iconv_open(to, from) : iconv_t(-1))
    {
    }
    ~CTextConverter()
    {
        if (m_converter != iconv_t(-1))
            iconv_close(m_converter);
    }
    CTextConverter(const CTextConverter&) = delete;
    CTextConverter& operator=(const CTextConverter&) = delete;

    // Null when it can't be said there. Good until the next call.
    const char* Convert(const char* text)
    {
        if (m_converter == iconv_t(-1))
            return nullptr;
        size_t from = std::strlen(text), to = 4 * from;
        m_text.assign(to, 0);
        char *in = const_cast<char*>(text), *out = m_text.data();
        iconv(m_converter, nullptr, nullptr, nullptr, nullptr);
        return iconv(m_converter, &in, &from, &out, &to) == size_t(-1) ? nullptr : m_text.c_str();
    }

private:
    const iconv_t m_converter;
    std::string m_text;
};

// The bytes that a password may have been, the likeliest first.
std::vector<std::string> GetSpellings(const char* password)
{
    std::vector<std::string> spellings{password};
    if (std::ranges::all_of(spellings.front(), [](char letter) { return uint8_t(letter) < 0x80; }))
        return spellings;
    const CodePages& pages = GetCodePages();
    // Some programs take passwords as their window had them.
    for (const char* const page : {pages.console ? pages.console : "CP850", pages.windows}) {
        CTextConverter converter("UTF-8", page);
        const char* const spelling = converter.Convert(password);
        if (spelling && !std::ranges::count(spellings, spelling))
            spellings.emplace_back(spelling);
    }
    return spellings;
}

class CZipArchive : public CArchive {
public:
    explicit CZipArchive(const orv_input& input) { m_streams.old = &input; }

    int Open() { return orv::Open(m_streams, ZIP_RDONLY, m_archive); }

    int List(const Each& each, uint32_t& flags, const orv_progress& progress) override
    {
        flags = ORV_A_RANDOM | ORV_A_WRITES;
        const int64_t count = zip_get_num_entries(m_archive.get(), 0);
        CTextConverter oldNames(GetCodePages().console, "UTF-8");
        for (int64_t i = 0; i < count; ++i) {
            zip_stat_t facts;
            orv_member member{};
            member.size = sizeof member;
            member.path = "";
            if (zip_stat_index(m_archive.get(), uint64_t(i), 0, &facts) == 0) {
                if (facts.valid & ZIP_STAT_NAME) {
                    const char* const raw = zip_get_name(m_archive.get(), uint64_t(i), ZIP_FL_ENC_RAW);
                    const bool isOld = raw && std::strcmp(raw, facts.name) != 0; // else it is Unicode
                    const char* const name = isOld ? oldNames.Convert(raw) : nullptr;
                    member.path = name ? name : facts.name;
                }
                member.length = facts.valid & ZIP_STAT_SIZE ? facts.size : 0;
                member.modified = facts.valid & ZIP_STAT_MTIME ? int64_t(facts.mtime) : 0;
                if (IsEncrypted(facts))
                    member.flags |= ORV_M_ENCRYPTED;
            }
            uint8_t system = 0;
            uint32_t attributes = 0;
            zip_file_get_external_attributes(m_archive.get(), uint64_t(i), 0, &system, &attributes);
            if (system == ZIP_OPSYS_UNIX)
                member.flags |= ORV_M_BACKSLASHES | (S_ISLNK(attributes >> 16) ? ORV_M_LINK : 0);
            if (std::string_view(member.path).ends_with('/'))
                member.flags |= ORV_M_FOLDER;
            if (!each(member))
                return ORV_OK;
            if (i % 1024 == 0 && !progress.step(progress.ctx, uint32_t(i), uint32_t(count)))
                return ORV_E_CANCELLED;
        }
        return ORV_OK;
    }

    int Extract(uint32_t member, const char* password, const orv_output& to, const orv_progress& progress) override
    {
        return ExtractTo(member, FindSpelling(member, password ? password : "", progress).c_str(), to, 0, progress);
    }

    int ExtractAll(const uint64_t*, const orv_output&, const orv_progress&) override { return ORV_E_UNSUPPORTED; }

private:
    static bool IsEncrypted(const zip_stat_t& facts)
    {
        return facts.valid & ZIP_STAT_ENCRYPTION_METHOD && facts.encryption_method != ZIP_EM_NONE;
    }

    // A wrong one may open a member by chance and show it at its end only, when `to` has got nonsense. So when several
    // open it, the right one is found before.
    std::string FindSpelling(uint32_t member, const char* password, const orv_progress& progress)
    {
        std::vector<std::string> spellings = GetSpellings(password);
        zip_stat_t facts;
        if (spellings.size() == 1 || zip_stat_index(m_archive.get(), member, 0, &facts) != 0 || !IsEncrypted(facts))
            return password;
        std::erase_if(spellings, [&](const std::string& spelling) {
            zip_file_t* const file = zip_fopen_index_encrypted(m_archive.get(), member, 0, spelling.c_str());
            if (file)
                zip_fclose(file);
            return !file;
        });
        const orv_output nowhere{.size = sizeof nowhere,
            .write_at = [](void*, uint64_t, const void*, uint64_t count) { return int64_t(count); }};
        while (spellings.size() > 1 && ExtractTo(member, spellings.front().c_str(), nowhere, 0, progress) != ORV_OK)
            spellings.erase(spellings.begin());
        return spellings.empty() ? password : spellings.front();
    }

    int ExtractTo(
        uint32_t member, const char* password, const orv_output& to, uint64_t offset, const orv_progress& progress)
    {
        zip_stat_t facts;
        if (zip_stat_index(m_archive.get(), member, 0, &facts) != 0)
            return ORV_E_ARGUMENT;
        const bool isEncrypted = IsEncrypted(facts);
        if (isEncrypted && (!password || !*password))
            return ORV_E_PASSWORD;
        const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(isEncrypted
                ? zip_fopen_index_encrypted(m_archive.get(), member, 0, password)
                : zip_fopen_index(m_archive.get(), member, 0),
            zip_fclose);
        if (!file)
            return ToResult(zip_get_error(m_archive.get()));

        const CMemberWriter writer(to, offset, facts.size, progress);
        std::vector<uint8_t> block(std::min<uint64_t>(BlockSize, facts.size + 1));
        for (uint64_t done = 0;;) {
            const int64_t got = zip_fread(file.get(), block.data(), block.size());
            if (got < 0) { // a wrong password may open a member: what comes out of it is nonsense then
                const int result = ToResult(zip_file_get_error(file.get()));
                if (isEncrypted && done == facts.size && HasNoChecksum(facts))
                    return IsAuthentic(member, facts, password, progress);
                return isEncrypted && result == ORV_E_DAMAGED ? int(ORV_E_PASSWORD) : result;
            }
            if (got == 0)
                return done == facts.size ? ORV_OK : ORV_E_DAMAGED;
            if (const int result
                = writer.Write(block.data(), uint64_t(got), done, uint32_t(done >> 10), uint32_t(facts.size >> 10)))
                return result;
            done += uint64_t(got);
        }
    }

    // Most programs that encrypt with AES store none, as the format wants it: the bytes are authenticated. The library
    // compares it all the same (until 1.9), and finds each such file damaged.
    static bool HasNoChecksum(const zip_stat_t& facts)
    {
        return facts.valid & ZIP_STAT_CRC && facts.crc == 0 && KeyBytesOf(facts) > 0;
    }

    static size_t KeyBytesOf(const zip_stat_t& facts)
    {
        switch (facts.encryption_method) {
        case ZIP_EM_AES_128:
            return 16;
        case ZIP_EM_AES_192:
            return 24;
        case ZIP_EM_AES_256:
            return 32;
        default:
            return 0;
        }
    }

    // A member lies there as salt, two bytes that the password proves, what was encrypted, and its authentication code.
    int IsAuthentic(uint32_t member, const zip_stat_t& facts, const char* password, const orv_progress& progress)
    {
        constexpr size_t proof = 2, codeBytes = 10;
        constexpr int rounds = 1000;
        const size_t keyBytes = KeyBytesOf(facts), saltBytes = keyBytes / 2;
        const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(
            zip_fopen_index(m_archive.get(), member, ZIP_FL_COMPRESSED | ZIP_FL_ENCRYPTED), zip_fclose);
        if (!file || facts.comp_size < saltBytes + proof + codeBytes)
            return ORV_E_DAMAGED;
        // Exactly what is asked for: the end would be compared, too.
        const auto read = [&](void* to, size_t count) { return zip_fread(file.get(), to, count) == int64_t(count); };

        std::vector<uint8_t> head(saltBytes + proof), keys(2 * keyBytes + proof), block(BlockSize);
        const std::unique_ptr<EVP_MAC, void (*)(EVP_MAC*)> kind(EVP_MAC_fetch(nullptr, "HMAC", nullptr), EVP_MAC_free);
        const std::unique_ptr<EVP_MAC_CTX, void (*)(EVP_MAC_CTX*)> code(EVP_MAC_CTX_new(kind.get()), EVP_MAC_CTX_free);
        std::string digest = "SHA1";
        const OSSL_PARAM parameters[]
            = {OSSL_PARAM_construct_utf8_string(OSSL_MAC_PARAM_DIGEST, digest.data(), 0), OSSL_PARAM_construct_end()};
        if (!read(head.data(), head.size())
            || PKCS5_PBKDF2_HMAC_SHA1(password, int(std::strlen(password)), head.data(), int(saltBytes), rounds,
                   int(keys.size()), keys.data())
                != 1
            || EVP_MAC_init(code.get(), &keys[keyBytes], keyBytes, parameters) != 1)
            return ORV_E_FAIL;
        for (uint64_t left = facts.comp_size - head.size() - codeBytes; left > 0;) {
            const size_t count = size_t(std::min<uint64_t>(left, block.size()));
            if (!read(block.data(), count) || EVP_MAC_update(code.get(), block.data(), count) != 1)
                return ORV_E_DAMAGED;
            if (!progress.step(progress.ctx, 0, 0))
                return ORV_E_CANCELLED;
            left -= count;
        }
        std::array<uint8_t, 20> wanted{};
        std::array<uint8_t, codeBytes> stored{};
        size_t count = 0;
        return EVP_MAC_final(code.get(), wanted.data(), &count, wanted.size()) == 1 && read(stored.data(), codeBytes)
                && std::equal(stored.begin(), stored.end(), wanted.begin())
            ? int(ORV_OK)
            : int(ORV_E_PASSWORD);
    }

    Streams m_streams;
    Zip m_archive;
};

// Pictures and films are compressed already; trying again costs time and saves nothing.
bool IsWorthCompressing(const orv_input& input)
{
    constexpr uint64_t sample = 64 << 10;
    std::vector<uint8_t> bytes(std::min(sample, input.total));
    const int64_t got = input.read_at(input.ctx, (input.total - bytes.size()) / 2, bytes.data(), bytes.size());
    if (got <= 0)
        return false;
    uLongf size = compressBound(uLong(got));
    std::vector<uint8_t> packed(size);
    return compress2(packed.data(), &size, bytes.data(), uLong(got), 1) == Z_OK && size < uLong(got) * 9 / 10;
}

// A file that is added, read when its turn comes.
struct NewFile {
    const orv_input& input;
    const orv_progress& progress;
    int64_t modified;
    uint64_t readAt = 0;
    zip_error_t error{};

    int64_t Do(void* data, uint64_t length, zip_source_cmd_t command)
    {
        switch (command) {
        case ZIP_SOURCE_OPEN:
            readAt = 0;
            return 0;
        case ZIP_SOURCE_READ: {
            const int64_t got = input.read_at(input.ctx, readAt, data, length);
            if (got < 0) {
                zip_error_set(&error, ZIP_ER_READ, 0);
                return -1;
            }
            readAt += uint64_t(got);
            return got;
        }
        case ZIP_SOURCE_STAT: {
            auto* const facts = ZIP_SOURCE_GET_ARGS(zip_stat_t, data, length, &error);
            if (!facts)
                return -1;
            zip_stat_init(facts);
            facts->size = input.total;
            facts->mtime = time_t(modified);
            facts->valid = ZIP_STAT_SIZE | ZIP_STAT_MTIME;
            return sizeof *facts;
        }
        case ZIP_SOURCE_ERROR:
            return zip_error_to_data(&error, data, length);
        case ZIP_SOURCE_CLOSE:
            return 0;
        case ZIP_SOURCE_FREE:
            delete this;
            return 0;
        case ZIP_SOURCE_SUPPORTS:
            return ZIP_SOURCE_SUPPORTS_READABLE;
        default:
            zip_error_set(&error, ZIP_ER_OPNOTSUPP, 0);
            return -1;
        }
    }
};

int AddFile(zip_t* archive, const orv_change& change, const char* password, const orv_progress& progress)
{
    auto file = std::make_unique<NewFile>(NewFile{*change.in, progress, change.modified});
    zip_source_t* const source = zip_source_function(
        archive,
        [](void* state, void* data, zip_uint64_t length, zip_source_cmd_t command) -> zip_int64_t {
            return static_cast<NewFile*>(state)->Do(data, length, command);
        },
        file.get());
    if (!source)
        return ORV_E_MEMORY;
    file.release(); // the source has it now
    const int64_t index = zip_file_add(archive, change.path, source, ZIP_FL_ENC_UTF_8);
    if (index < 0) {
        zip_source_free(source);
        return ToResult(zip_get_error(archive));
    }
    const bool packs = IsWorthCompressing(*change.in);
    if (zip_set_file_compression(archive, uint64_t(index), packs ? ZIP_CM_DEFLATE : ZIP_CM_STORE, 0) != 0
        || (password && *password && zip_file_set_encryption(archive, uint64_t(index), ZIP_EM_AES_256, password) != 0))
        return ToResult(zip_get_error(archive));
    return ORV_OK;
}

int Apply(zip_t* archive, const orv_change& change, const char* password, const orv_progress& progress)
{
    switch (change.kind) {
    case ORV_C_REMOVE:
        return zip_delete(archive, change.member) == 0 ? int(ORV_OK) : ToResult(zip_get_error(archive));
    case ORV_C_RENAME:
        return zip_file_rename(archive, change.member, change.path, ZIP_FL_ENC_UTF_8) == 0
            ? int(ORV_OK)
            : ToResult(zip_get_error(archive));
    case ORV_C_FOLDER: {
        const int64_t index = zip_dir_add(archive, change.path, ZIP_FL_ENC_UTF_8);
        if (index >= 0 && change.modified)
            zip_file_set_mtime(archive, uint64_t(index), time_t(change.modified), 0);
        return index >= 0 ? int(ORV_OK) : ToResult(zip_get_error(archive));
    }
    case ORV_C_ADD:
        return AddFile(archive, change, password, progress);
    default:
        return ORV_E_ARGUMENT;
    }
}

// Of an archive without members.
constexpr std::array<uint8_t, 22> EmptyArchive = {'P', 'K', 5, 6};

} // namespace

int OpenZip(const orv_input& input, std::unique_ptr<CArchive>& archive)
{
    auto opened = std::make_unique<CZipArchive>(input);
    const int result = opened->Open();
    if (result == ORV_OK)
        archive = std::move(opened);
    return result;
}

int RewriteZip(const orv_input* old, std::span<const orv_change> changes, const char* password, const orv_output& to,
    const orv_progress& progress)
{
    Streams streams;
    streams.old = old;
    streams.target = &to;
    streams.progress = &progress;
    Zip archive;
    if (const int result = Open(streams, old ? 0 : ZIP_CREATE | ZIP_TRUNCATE, archive))
        return result;
    for (const orv_change& change : changes) {
        if (const int result = Apply(archive.get(), change, password, progress))
            return result;
        if (!progress.step(progress.ctx, 0, 0)) // a hundred thousand pictures take a minute
            return ORV_E_CANCELLED;
    }

    struct Watch {
        const orv_progress& progress;
        bool goesOn = true;
    } watch{progress};
    zip_register_progress_callback_with_state(
        archive.get(), 0.001,
        [](zip_t*, double part, void* state) {
            auto& own = *static_cast<Watch*>(state);
            own.goesOn = own.goesOn && own.progress.step(own.progress.ctx, uint32_t(part * 1000), 1000);
        },
        nullptr, &watch);
    zip_register_cancel_callback_with_state(
        archive.get(), [](zip_t*, void* state) { return int(!static_cast<Watch*>(state)->goesOn); }, nullptr, &watch);
    if (zip_close(archive.get()) != 0)
        return streams.hasFailed ? int(ORV_E_IO) : ToResult(zip_get_error(archive.get()));
    archive.release();
    if (streams.isEmptied || (streams.end == 0 && !old))
        return to.write_at(to.ctx, 0, EmptyArchive.data(), EmptyArchive.size()) == EmptyArchive.size() ? int(ORV_OK)
                                                                                                       : ORV_E_IO;
    return ORV_OK;
}

} // namespace orv
