#include "Common/PlugIns/PlugInManager.h"

#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/CArchiveHandle.h"
#include "Common/PlugIns/CFaultMemory.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCoreApplication>
#include <QHash>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QString ExtensionOf(const QString& path)
{
    const QString name = path.section(u'/', -1);
    const qsizetype dot = name.lastIndexOf(u'.');
    return dot < 0 ? QString() : name.mid(dot + 1);
}

template<typename Kind>
Kind* FindFormat(
    const std::vector<std::unique_ptr<Kind>>& plugIns, uint32_t formatId, int* index, uint32_t unwantedFlags = 0)
{
    for (const auto& plugIn : plugIns)
        if (const int found = plugIn->FindFormat(formatId);
            found >= 0 && plugIn->IsUsable() && !(plugIn->GetFormats()[size_t(found)].flags & unwantedFlags)) {
            if (index)
                *index = found;
            return plugIn.get();
        }
    return nullptr;
}

} // namespace

struct PlugInManager::Tables {
    struct Reader {
        ID_PlugIn* plugIn;
        const PlugInFormat* format;
    };

    std::vector<PlugInModule> modules;
    std::vector<std::unique_ptr<ID_PlugIn>> decoders; // the standard formats first
    std::vector<std::unique_ptr<IE_PlugIn>> encoders;
    QHash<QString, Reader> byExtension;
    QSet<QString> extensions, rawExtensions;
    CFaultMemory faults;
    const DecodeLimits limits = DecodeLimits::Load();
};

PlugInManager& PlugInManager::GetInstance()
{
    static PlugInManager manager({GetProgramFolder() + u"/PlugIns"_s, GetUserFolder()});
    return manager;
}

QString PlugInManager::GetUserFolder()
{
    return LocalDataPath(u"Orv Systems/PlugIns"_s);
}

PlugInManager::PlugInManager(const QStringList& folders)
    : m_tables(std::make_unique<Tables>())
{
    auto modules = DescribePlugIns(folders);
    const PlugInSettings settings = PlugInSettings::Load();
    std::stable_partition(modules.begin(), modules.end(),
        [](const auto& module) { return module.first.endsWith(StandardModuleName, Qt::CaseInsensitive); });
    for (auto& [path, description] : modules) {
        const QString name = path.section(u'/', -1);
        if (std::ranges::any_of(m_tables->modules,
                [&](const PlugInModule& other) { return other.fileName.compare(name, Qt::CaseInsensitive) == 0; }))
            continue; // of an earlier folder: nobody's own takes the place of one of ours
        m_tables->modules.push_back({path, name, description});
        if (!settings.IsEnabled(m_tables->modules.back().fileName))
            continue;
        if (!description.reads.empty()) {
            auto& decoder = m_tables->decoders.emplace_back(std::make_unique<ID_PlugIn>(path));
            decoder->m_name = description.name;
            decoder->m_formats = std::move(description.reads);
        }
        if (!description.writes.empty()) {
            auto& encoder = m_tables->encoders.emplace_back(std::make_unique<IE_PlugIn>(path));
            encoder->m_name = description.name;
            encoder->m_formats = std::move(description.writes);
        }
    }
    for (const auto& decoder : m_tables->decoders)
        for (const PlugInFormat& format : decoder->GetFormats())
            for (const QString& extension : format.extensions)
                if (!m_tables->byExtension.contains(extension)) {
                    m_tables->byExtension.insert(extension, {decoder.get(), &format});
                    m_tables->extensions.insert(extension);
                    if (format.flags & ORV_F_RAW)
                        m_tables->rawExtensions.insert(extension);
                }
}

PlugInManager::~PlugInManager() = default;

const std::vector<PlugInModule>& PlugInManager::GetModules() const
{
    return m_tables->modules;
}

uint32_t PlugInManager::GetFormatIdForExtension(const QString& extension) const
{
    const auto entry = m_tables->byExtension.constFind(extension.toLower());
    return entry == m_tables->byExtension.cend() ? FormatIdUnknown : entry->format->code;
}

uint32_t PlugInManager::GetFormatIdForPath(const QString& path) const
{
    return GetFormatIdForExtension(ExtensionOf(path));
}

ID_PlugIn* PlugInManager::FindDecoder(uint32_t formatId, int* index) const
{
    return FindFormat(m_tables->decoders, formatId, index);
}

ID_PlugIn* PlugInManager::FindDecoderForExtension(const QString& extension) const
{
    const auto entry = m_tables->byExtension.constFind(extension.toLower());
    return entry == m_tables->byExtension.cend() || !entry->plugIn->IsUsable() ? nullptr : entry->plugIn;
}

bool PlugInManager::HasDecoderForPath(const QString& path) const
{
    return FindDecoderForExtension(ExtensionOf(path)) != nullptr;
}

std::vector<ID_PlugIn*> PlugInManager::GetDecoderList() const
{
    std::vector<ID_PlugIn*> list;
    for (const auto& decoder : m_tables->decoders)
        if (decoder->IsUsable())
            list.push_back(decoder.get());
    return list;
}

const QSet<QString>& PlugInManager::GetDecoderExtensions() const
{
    return m_tables->extensions;
}

const QSet<QString>& PlugInManager::GetRawExtensions() const
{
    return m_tables->rawExtensions;
}

int PlugInManager::OpenDecoder(
    const DecoderInput& input, ID_PlugIn*& decoder, std::unique_ptr<CDecoderHandle>& handle) const
{
    const CFaultMemory::FileKey file(input.descriptor);
    if (m_tables->faults.IsKnown(file)) {
        decoder = nullptr;
        return PlugInDecoderCrashed;
    }

    // The likeliest first: the one that read it before, then by the name. Ordinary TIFF files are refused by the
    // RAW module, but not the other way round.
    std::vector<ID_PlugIn*> order = GetDecoderList();
    const QString extension = ExtensionOf(input.name);
    const auto putFirst = [&](const ID_PlugIn* first) {
        std::stable_partition(order.begin(), order.end(), [&](const ID_PlugIn* other) { return other == first; });
    };
    putFirst(FindDecoderForExtension(extension));
    if (extension.startsWith(u"tif", Qt::CaseInsensitive))
        std::stable_partition(
            order.begin(), order.end(), [](const ID_PlugIn* other) { return other->IsFile(RawModuleName); });
    if (decoder)
        putFirst(decoder);

    QStringList modules;
    for (const ID_PlugIn* plugIn : order)
        modules.append(plugIn->GetPath());
    DecodeLimits limits = m_tables->limits;
    if (!order.empty() && order.front()->GetFormats().front().flags & ORV_F_DOCUMENT)
        limits.patience *= 4; // another program may have to start first
    int chosen = -1;
    const int result = CDecoderHandle::Open(modules, input, limits, handle, chosen);
    ID_PlugIn* last = size_t(chosen) < order.size() ? order[size_t(chosen)] : nullptr;
    const auto noteFault = [this, file, last, name = input.name] {
        qWarning("%s failed on %s", last ? qPrintable(last->GetFileName()) : "a decoder", qPrintable(name));
        if (m_tables->faults.Remember(file, last))
            last->SetUnusable();
    };
    decoder = result == PlugInOk ? last : nullptr;
    if (result == PlugInDecoderCrashed)
        noteFault();
    if (decoder) {
        handle->OnCrash(noteFault);
        if (decoder->GetFormats().front().flags & (ORV_F_RAW | ORV_F_VIDEO))
            handle->SetPatience(2 * m_tables->limits.patience);
    }
    return result;
}

bool PlugInManager::HasFormat(uint32_t formatId) const
{
    return FindDecoder(formatId) != nullptr;
}

QString PlugInManager::GetFormatDescription(uint32_t formatId) const
{
    int index = 0;
    const ID_PlugIn* decoder = FindDecoder(formatId, &index);
    return decoder ? decoder->GetFormats()[size_t(index)].description : QString();
}

int PlugInManager::GetFormatColour(uint32_t formatId) const
{
    int index = 0;
    const ID_PlugIn* decoder = FindDecoder(formatId, &index);
    return decoder ? decoder->GetFormats()[size_t(index)].colour : -1;
}

QStringList PlugInManager::BuildOpenFilter() const
{
    const auto filter = [](const QString& name, QStringList extensions) {
        extensions.sort();
        return u"%1 (*.%2)"_s.arg(name, extensions.join(u" *."));
    };
    QStringList filters;
    for (const ID_PlugIn* decoder : GetDecoderList())
        for (const PlugInFormat& format : decoder->GetFormats())
            filters += filter(format.name, format.extensions);
    filters.sort(Qt::CaseInsensitive);
    // Whoever looks for camera files or films mostly has several kinds.
    const auto allWith = [&](uint32_t flag) {
        QStringList extensions;
        for (const auto& [extension, reader] : m_tables->byExtension.asKeyValueRange())
            if (reader.format->flags & flag)
                extensions += extension;
        return extensions;
    };
    for (const auto& [text, flag] :
        {std::pair(TextId(18333, "Videos"), ORV_F_VIDEO), std::pair(TextId(22962, "RAW"), ORV_F_RAW)})
        if (const QStringList extensions = allWith(flag); !extensions.isEmpty())
            filters.prepend(filter(Str(text), extensions));
    filters.prepend(filter(Str(6766, "All pictures"), m_tables->extensions.values()));
    return filters;
}

IE_PlugIn* PlugInManager::FindEncoder(uint32_t formatId, int* index) const
{
    return FindFormat(m_tables->encoders, formatId, index, ORV_F_METADATA_ONLY);
}

IE_PlugIn* PlugInManager::FindMetadataWriter(uint32_t formatId, int* index) const
{
    return FindFormat(m_tables->encoders, formatId, index);
}

const PlugInFormat* PlugInManager::FindSaveFormat(uint32_t formatId) const
{
    int index = 0;
    const IE_PlugIn* encoder = FindEncoder(formatId, &index);
    return encoder ? &encoder->GetFormats()[size_t(index)] : nullptr;
}

IE_PlugIn* PlugInManager::FindEncoderForFormat(const QString& extension, int* index) const
{
    for (const auto& encoder : m_tables->encoders)
        for (const PlugInFormat& format : encoder->GetFormats())
            if (format.extensions.contains(extension, Qt::CaseInsensitive))
                return FindEncoder(format.code, index);
    return nullptr;
}

std::vector<IE_PlugIn*> PlugInManager::GetEncoderList() const
{
    std::vector<IE_PlugIn*> list;
    for (const auto& encoder : m_tables->encoders)
        if (encoder->IsUsable() && !encoder->IsFile(RawModuleName))
            list.push_back(encoder.get());
    return list;
}

QString PlugInManager::GetExtensionForFormat(uint32_t formatId) const
{
    int index = 0;
    const IE_PlugIn* encoder = FindEncoder(formatId, &index);
    return encoder ? encoder->GetFormats()[size_t(index)].extensions.value(0) : QString();
}

int TextOfPlugInError(int code)
{
    switch (code) {
    case PlugInOk:
        return TextId(6742, "No error");
    case PlugInWrongState:
        return TextId(6744, "The picture isn't open.");
    case PlugInWrongArgument:
        return TextId(6745, "The picture can't be opened this way.");
    case PlugInMissingFunction:
        return TextId(6746, "This format doesn't support that.");
    case PlugInCantWrite:
        return TextId(6747, "The file can't be written.");
    case PlugInNoFormat:
        return TextId(6748, "This isn't a picture that the program can open.");
    case PlugInDamaged:
        return TextId(6749, "The file is damaged.");
    case PlugInUnsupported:
        return TextId(6750, "Pictures of this kind or size aren't supported in this");
    case PlugInNoPage:
        return TextId(6751, "There is no such page.");
    case PlugInNoMemory:
        return TextId(6752, "The picture is too large for this computer's");
    case PlugInCancelled:
        return TextId(6757, "Stopped.");
    case PlugInEncoderCrashed:
    case PlugInDecoderCrashed:
        return TextId(6759, "The plug-in couldn't process the picture.");
    case PlugInDiskFull:
        return TextId(215001, "The disk is full.");
    case PlugInNotAllowed:
        return TextId(215002, "You aren't allowed to write there.");
    case PlugInDiskReadOnly:
        return TextId(215003, "The disk can only be read. Choose another one.");
    case PlugInNameTaken:
        return TextId(215004, "Another file has that name. Choose another name.");
    case PlugInChangedMeanwhile:
        return TextId(215005, "Another program changed the file meanwhile.");
    case PlugInNoFolder:
        return TextId(215006, "The folder isn't there any more.");
    case PlugInNoTrash:
        return TextId(215007, "The file that has this name can't be moved");
    case PlugInBadName:
        return TextId(215008, "The disk can't hold a file of this name.");
    case PlugInPassword:
        return TextId(215009, "This picture is protected with a password.");
    default:
        return TextId(6743, "The file can't be opened.");
    }
}

} // namespace orv
