#include "Common/Archives/CZipReader.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"

#include <sys/stat.h>
#include <zip.h>

#include <cerrno>

namespace orv {

namespace {

constexpr qsizetype BlockSize = 256 << 10;

tl::unexpected<Error> ZipFailure(zip_error_t* error)
{
    const int systemError = zip_error_code_zip(error) == ZIP_ER_NOENT ? ENOENT
        : zip_error_system_type(error) == ZIP_ET_SYS                  ? zip_error_code_system(error)
                                                                      : 0;
    return Failure(zip_error_strerror(error), systemError != 0 ? systemError : EBADMSG);
}

bool IsLink(zip_t* archive, uint64_t index)
{
    uint8_t system = 0;
    uint32_t attributes = 0;
    return zip_file_get_external_attributes(archive, index, 0, &system, &attributes) == 0 && system == ZIP_OPSYS_UNIX
        && S_ISLNK(attributes >> 16);
}

QString LastPart(const QString& name)
{
    return name.mid(std::max(name.lastIndexOf(u'/'), name.lastIndexOf(u'\\')) + 1);
}

} // namespace

void CZipReader::Closer::operator()(zip* archive) const
{
    zip_discard(archive);
}

Result<> CZipReader::Open(const QString& path, int mostMembers)
{
    int code = 0;
    m_archive.reset(zip_open(ToFileBytes(path).c_str(), ZIP_RDONLY, &code));
    if (m_archive)
        return List(mostMembers);
    zip_error_t error;
    zip_error_init_with_code(&error, code);
    const auto failure = ZipFailure(&error);
    zip_error_fini(&error);
    return failure;
}

Result<> CZipReader::Open(const QByteArray& archive, int mostMembers)
{
    m_bytes = archive;
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* const source = zip_source_buffer_create(m_bytes.constData(), size_t(m_bytes.size()), 0, &error);
    m_archive.reset(source ? zip_open_from_source(source, ZIP_RDONLY, &error) : nullptr);
    if (m_archive) {
        zip_error_fini(&error);
        return List(mostMembers);
    }
    if (source)
        zip_source_free(source);
    const auto failure = ZipFailure(&error);
    zip_error_fini(&error);
    return failure;
}

Result<> CZipReader::List(int mostMembers)
{
    m_members.clear();
    const int64_t count = zip_get_num_entries(m_archive.get(), 0);
    if (count > mostMembers)
        return Failure("the archive has " + std::to_string(count) + " members", EFBIG);
    m_members.reserve(size_t(count));
    for (uint64_t index = 0; index < uint64_t(count); ++index) {
        zip_stat_t facts;
        if (zip_stat_index(m_archive.get(), index, 0, &facts) != 0 || !(facts.valid & ZIP_STAT_NAME))
            continue;
        m_members.push_back({LastPart(QString::fromUtf8(facts.name)), index,
            facts.valid & ZIP_STAT_SIZE ? facts.size : 0, IsLink(m_archive.get(), index)});
    }
    return {};
}

const CZipReader::Member* CZipReader::Find(QStringView name) const
{
    const auto found = std::ranges::find_if(m_members,
        [&](const Member& member) { return !member.isLink && member.name.compare(name, Qt::CaseInsensitive) == 0; });
    return found == m_members.end() ? nullptr : &*found;
}

Result<QByteArray> CZipReader::Read(const Member& member, uint64_t mostBytes) const
{
    const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(
        zip_fopen_index(m_archive.get(), member.index, 0), zip_fclose);
    if (!file)
        return ZipFailure(zip_get_error(m_archive.get()));
    QByteArray bytes;
    for (;;) {
        const qsizetype before = bytes.size();
        bytes.resize(before + BlockSize);
        const int64_t got = zip_fread(file.get(), bytes.data() + before, uint64_t(BlockSize));
        if (got < 0)
            return ZipFailure(zip_file_get_error(file.get()));
        bytes.truncate(before + qsizetype(got));
        if (uint64_t(bytes.size()) > mostBytes)
            return Failure("a member is too large", EFBIG);
        if (got == 0)
            return bytes;
    }
}

Result<> CZipReader::Extract(
    const Member& member, const QString& path, const std::function<bool(uint64_t bytes)>& done) const
{
    const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(
        zip_fopen_index(m_archive.get(), member.index, 0), zip_fclose);
    if (!file)
        return ZipFailure(zip_get_error(m_archive.get()));
    const auto target = OpenFile(path, QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered);
    if (!target)
        return tl::unexpected(target.error());
    QByteArray block(BlockSize, Qt::Uninitialized);
    for (uint64_t total = 0;;) {
        const int64_t got = zip_fread(file.get(), block.data(), uint64_t(BlockSize));
        if (got < 0)
            return ZipFailure(zip_file_get_error(file.get()));
        if (got == 0)
            return total == member.size ? Result<>() : Failure("a member is cut short", EBADMSG);
        total += uint64_t(got);
        if (total > member.size)
            return Failure("a member is larger than it says", EFBIG);
        if ((*target)->write(block.constData(), got) != got)
            return Failure("writing failed: " + (*target)->errorString().toStdString(), ENOSPC);
        if (done && !done(uint64_t(got)))
            return Failure("stopped", ECANCELED);
    }
}

} // namespace orv
