#include "Common/Archives/CZipWriter.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"

#include <zip.h>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

bool IsCompressed(const QString& name)
{
    static const QStringList s_extensions{
        u"orva"_s, u"zip"_s, u"jpg"_s, u"jpeg"_s, u"png"_s, u"webp"_s, u"heic"_s, u"bin"_s};
    return s_extensions.contains(GetExtension(name), Qt::CaseInsensitive);
}

struct SourceFree {
    void operator()(zip_source_t* source) const { zip_source_free(source); }
};
using Source = std::unique_ptr<zip_source_t, SourceFree>;

Result<QByteArray> ReadAll(zip_source_t* source)
{
    zip_stat_t facts;
    zip_stat_init(&facts);
    if (zip_source_stat(source, &facts) != 0 || !(facts.valid & ZIP_STAT_SIZE) || zip_source_open(source) != 0)
        return Failure(zip_error_strerror(zip_source_error(source)), EIO);
    QByteArray bytes(qsizetype(facts.size), Qt::Uninitialized);
    const int64_t got = zip_source_read(source, bytes.data(), facts.size);
    zip_source_close(source);
    if (got != int64_t(facts.size))
        return Failure("the archive can't be read back", EIO);
    return bytes;
}

} // namespace

Result<QByteArray> CZipWriter::ToBytes(const std::function<bool()>& isCancelled) const
{
    zip_error_t error;
    zip_error_init(&error);
    const Source target(zip_source_buffer_create(nullptr, 0, 0, &error));
    zip_t* const archive = target ? zip_open_from_source(target.get(), ZIP_TRUNCATE, &error) : nullptr;
    if (!archive)
        return Failure(zip_error_strerror(&error), ENOMEM);
    zip_source_keep(target.get()); // the archive lets go of one

    if (Result<> added = AddMembers(archive); !added) {
        zip_discard(archive);
        return tl::unexpected(added.error());
    }
    if (isCancelled)
        zip_register_cancel_callback_with_state(
            archive, [](zip_t*, void* state) { return int((*static_cast<const std::function<bool()>*>(state))()); },
            nullptr, const_cast<std::function<bool()>*>(&isCancelled));
    if (zip_close(archive) != 0) {
        zip_error_t* const why = zip_get_error(archive);
        const bool wasCancelled = zip_error_code_zip(why) == ZIP_ER_CANCELLED;
        const auto failure = Failure(zip_error_strerror(why), wasCancelled ? ECANCELED : EIO);
        zip_discard(archive);
        return failure;
    }
    return ReadAll(target.get());
}

Result<> CZipWriter::AddMembers(zip_t* archive) const
{
    for (const Member& member : m_members) {
        zip_source_t* const content = member.path.isEmpty()
            ? zip_source_buffer(archive, member.bytes.constData(), size_t(member.bytes.size()), 0)
            : zip_source_file(archive, ToFileBytes(member.path).c_str(), 0, -1);
        const int64_t index = content
            ? zip_file_add(archive, member.name.toUtf8().constData(), content, ZIP_FL_ENC_UTF_8 | ZIP_FL_OVERWRITE)
            : -1;
        if (index < 0) {
            const auto failure = Failure(zip_strerror(archive), EIO);
            if (content)
                zip_source_free(content);
            return failure;
        }
        if (IsCompressed(member.name))
            zip_set_file_compression(archive, uint64_t(index), ZIP_CM_STORE, 0);
    }
    return {};
}

Result<> CZipWriter::WriteLarge(const QString& path, const std::function<bool(double part)>& progress) const
{
    int code = 0;
    zip_t* const archive = zip_open(ToFileBytes(path).c_str(), ZIP_CREATE | ZIP_EXCL, &code);
    if (!archive)
        return Failure("the archive can't be made", code == ZIP_ER_EXISTS ? EEXIST : EIO);
    if (Result<> added = AddMembers(archive); !added) {
        zip_discard(archive);
        return added;
    }
    for (size_t i = 0; i < m_members.size(); ++i)
        if (!IsCompressed(m_members[i].name))
            zip_set_file_compression(archive, i, ZIP_CM_DEFLATE, 1);
    struct Watch {
        const std::function<bool(double)>& tell;
        bool goesOn = true;
    } watch{progress};
    if (progress) {
        zip_register_progress_callback_with_state(
            archive, 0.01,
            [](zip_t*, double part, void* state) {
                auto& own = *static_cast<Watch*>(state);
                own.goesOn = own.goesOn && own.tell(part);
            },
            nullptr, &watch);
        zip_register_cancel_callback_with_state(
            archive, [](zip_t*, void* state) { return int(!static_cast<Watch*>(state)->goesOn); }, nullptr, &watch);
    }
    if (zip_close(archive) == 0)
        return {};
    const zip_error_t* const why = zip_get_error(archive);
    const int systemError = zip_error_system_type(why) == ZIP_ET_SYS ? zip_error_code_system(why) : EIO;
    const auto failure = Failure(zip_strerror(archive), watch.goesOn ? systemError : ECANCELED);
    zip_discard(archive);
    return failure;
}

Result<> CZipWriter::Write(const QString& path, IfThere ifThere, const std::function<bool()>& isCancelled) const
{
    const Result<QByteArray> bytes = ToBytes(isCancelled);
    if (!bytes)
        return tl::unexpected(bytes.error());
    CFileReplacement file(path);
    if (Result<> opened = file.Open(); !opened)
        return opened;
    if (Result<> written = file.Write(*bytes); !written)
        return written;
    return file.Commit(ifThere);
}

} // namespace orv
