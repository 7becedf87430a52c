#include "Common/Archives/Checksums.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"

#include <openssl/evp.h>

#include <cerrno>

namespace orv {

namespace {

constexpr qsizetype BlockSize = 1 << 20;
constexpr qsizetype SumSize = 32;

// A name with one of these has them escaped, and its line begins with a backslash.
constexpr std::pair<char, char> s_escapes[] = {{'\\', '\\'}, {'\n', 'n'}, {'\r', 'r'}};

QByteArray Escape(const std::string& name, bool& isEscaped)
{
    QByteArray escaped;
    isEscaped = false;
    for (const char c : name) {
        const auto* const escape = std::ranges::find(s_escapes, c, &std::pair<char, char>::first);
        if (escape == std::end(s_escapes)) {
            escaped += c;
            continue;
        }
        isEscaped = true;
        escaped += '\\';
        escaped += escape->second;
    }
    return escaped;
}

std::string Unescape(QByteArrayView name)
{
    std::string plain;
    for (qsizetype i = 0; i < name.size(); ++i) {
        const auto* const escape = name[i] == '\\' && i + 1 < name.size()
            ? std::ranges::find(s_escapes, name[i + 1], &std::pair<char, char>::second)
            : std::end(s_escapes);
        plain += escape == std::end(s_escapes) ? name[i] : escape->first;
        i += escape != std::end(s_escapes);
    }
    return plain;
}

} // namespace

CSha256::CSha256()
    : m_state(EVP_MD_CTX_new(), EVP_MD_CTX_free)
{
    EVP_DigestInit_ex(m_state.get(), EVP_sha256(), nullptr);
}

void CSha256::Add(QByteArrayView bytes)
{
    EVP_DigestUpdate(m_state.get(), bytes.data(), static_cast<size_t>(bytes.size()));
}

QByteArray CSha256::Finish()
{
    QByteArray sum(SumSize, '\0');
    EVP_DigestFinal_ex(m_state.get(), reinterpret_cast<unsigned char*>(sum.data()), nullptr);
    EVP_DigestInit_ex(m_state.get(), EVP_sha256(), nullptr);
    return sum;
}

Result<QByteArray> HashFile(const QString& path, const BytesDone& done)
{
    const auto file = OpenFile(path, QIODevice::ReadOnly | QIODevice::Unbuffered);
    if (!file)
        return tl::unexpected(file.error());
    CSha256 hash;
    QByteArray block(BlockSize, Qt::Uninitialized);
    for (;;) {
        const qint64 count = (*file)->read(block.data(), block.size());
        if (count < 0)
            return Failure("reading failed: " + (*file)->errorString().toStdString(), EIO);
        if (count == 0)
            return hash.Finish();
        hash.Add(QByteArrayView(block).first(count));
        if (done && !done(static_cast<uint64_t>(count)))
            return Failure("stopped", ECANCELED);
    }
}

std::optional<QByteArray> ChecksumList::Find(const QString& path) const
{
    const auto found = m_sums.find(path);
    return found == m_sums.end() ? std::nullopt : std::optional(found->second);
}

QByteArray ChecksumList::ToBytes() const
{
    QByteArray text;
    for (const auto& [path, sum] : m_sums) {
        bool isEscaped = false;
        const QByteArray name = Escape(ToFileBytes(path), isEscaped);
        text += (isEscaped ? "\\" : "") + sum.toHex() + "  " + name + '\n';
    }
    return text;
}

Result<ChecksumList> ChecksumList::FromBytes(QByteArrayView bytes)
{
    ChecksumList list;
    for (const QByteArray& line : bytes.toByteArray().split('\n')) {
        if (line.isEmpty())
            continue;
        const bool isEscaped = line.startsWith('\\');
        const QByteArrayView rest = QByteArrayView(line).sliced(isEscaped);
        constexpr qsizetype nameAt = 2 * SumSize + 2; // behind "  ", or " *" for binary files
        const QByteArray sum
            = rest.size() > nameAt ? QByteArray::fromHex(rest.first(2 * SumSize).toByteArray()) : QByteArray();
        if (sum.size() != SumSize)
            return Failure("the list of checksums is damaged", EBADMSG);
        const QByteArrayView name = rest.sliced(nameAt);
        list.Set(FromFileBytes(isEscaped ? Unescape(name) : name.toByteArray().toStdString()), sum);
    }
    return list;
}

} // namespace orv
