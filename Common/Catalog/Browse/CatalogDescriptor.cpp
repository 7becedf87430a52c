#include "Common/Catalog/Browse/CatalogDescriptor.h"

#include "Common/Base/CByteReader.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/PathUtils.h"

#include <QtEndian>

#include <array>

using namespace Qt::StringLiterals;

namespace {

constexpr QLatin1String Identifier{"Mirell"};
constexpr size_t IdentifierSize = 8;

// The catalog version of each code, in format 1.
constexpr std::array<int, 21> Versions{
    4, 0, 5, 7, 8, 9, 11, 13, 15, 17, 19, 20, 24, 27, 29, 31, 35, 38, 41, 44, CurrentCatalogVersion};

bool IsEmptyFolder(const QString& path)
{
    orv::CFolderReader folder(path);
    return !folder.Next() && folder.Outcome();
}

bool WriteDescriptor(const QString& path)
{
    std::array<char, IdentifierSize + 12> bytes{};
    std::copy(Identifier.begin(), Identifier.end(), bytes.begin());
    qToLittleEndian<int32_t>(1, &bytes[IdentifierSize]);
    qToLittleEndian<int32_t>(static_cast<int32_t>(Versions.size()) - 1, &bytes[IdentifierSize + 4]);
    return orv::ReplaceFile(path, {bytes.data(), static_cast<qsizetype>(bytes.size())}).has_value();
}

} // namespace

QString GetDescriptorPath(const QString& catalogPath)
{
    return orv::SetTrailingSlash(catalogPath.trimmed(), orv::Slash::Remove) + u".dbin"_s;
}

orv::Result<CatalogDescriptor> ReadCatalogDescriptor(const QString& descriptorPath)
{
    const auto bytes = orv::ReadWholeFile(descriptorPath, 4096);
    if (!bytes)
        return tl::unexpected(bytes.error());
    orv::CByteReader reader(std::as_bytes(std::span(bytes->data(), static_cast<size_t>(bytes->size()))));
    const auto identifier = reader.ReadBlock(IdentifierSize);
    const auto format = reader.ReadUInt32(), code = reader.ReadUInt32();
    if (!identifier || !format || !code)
        return orv::Failure("the catalog's descriptor is cut short");

    const auto* const text = reinterpret_cast<const char*>(identifier->data());
    CatalogDescriptor descriptor;
    descriptor.identifier = QString::fromUtf8(text, static_cast<qsizetype>(strnlen(text, IdentifierSize))).trimmed();
    descriptor.version = *format == 0 ? 3 : *format == 1 && *code < Versions.size() ? Versions[*code] : 0;
    return descriptor;
}

DescriptorState CheckCatalogDescriptor(const QString& catalogPath, MissingDescriptor missing)
{
    const QString path = GetDescriptorPath(catalogPath);
    if (orv::FileExists(path)) {
        const auto descriptor = ReadCatalogDescriptor(path);
        if (!descriptor || descriptor->identifier.isEmpty() || descriptor->version == 0)
            return DescriptorState::Unreadable;
        if (descriptor->identifier.compare(Identifier, Qt::CaseInsensitive) != 0)
            return DescriptorState::OtherProgram;
        return descriptor->version == CurrentCatalogVersion ? DescriptorState::Ours
            : descriptor->version < CurrentCatalogVersion   ? DescriptorState::Older
                                                            : DescriptorState::Newer;
    }
    if (missing == MissingDescriptor::IsReported)
        return DescriptorState::Missing;
    QStringList created;
    if (orv::FileExists(catalogPath) && !IsEmptyFolder(catalogPath))
        return DescriptorState::FolderInUse;
    if (orv::CreateFolders(catalogPath, &created) && WriteDescriptor(path))
        return DescriptorState::Ours;
    while (!created.isEmpty())
        static_cast<void>(orv::DeleteEmptyFolder(created.takeLast()));
    return DescriptorState::CannotBeMade;
}

bool RenewCatalogDescriptor(const QString& catalogPath)
{
    const QString path = GetDescriptorPath(catalogPath);
    return (!orv::FileExists(path) || orv::RenameFile(path, path + u".damaged"_s, orv::IfThere::Replace))
        && WriteDescriptor(path);
}

QString GetFreeCatalogPath(const QString& folder)
{
    QString path = orv::PathCombine(folder, u"Default"_s);
    for (int n = 1; orv::FileExists(path) || orv::FileExists(GetDescriptorPath(path)); ++n)
        path = orv::PathCombine(folder, u"Default%1"_s.arg(n));
    return path;
}
