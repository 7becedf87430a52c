#include "Common/Settings/COptions.h"
#include "Products/Mirell/CreationWizards/SlideShow/ShowFields.h"

#include <QtEndian>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int FlashSavesProjectAt = 17, FlashSize = 36;

template<typename T>
T Read(const RegKey& key, const char* name, const T& usual)
{
    return static_cast<T>(Stored::Load(key, QString::fromLatin1(name), static_cast<Stored::Form<T>>(usual)));
}
FontRecord Read(const RegKey& key, const char* name, const FontRecord& usual)
{
    const auto bytes = key.QueryValue(QString::fromLatin1(name));
    return bytes && bytes->size() == FontRecord::Size ? FontRecord::FromBytes(*bytes) : usual;
}

template<typename T>
void Write(const RegKey& key, const char* name, const T& value)
{
    Stored::Save(key, QString::fromLatin1(name), static_cast<Stored::Form<T>>(value));
}
void Write(const RegKey& key, const char* name, const FontRecord& value)
{
    key.SetBinary(QString::fromLatin1(name), value.ToBytes());
}

RegKey OpenKey()
{
    RegKey key;
    key.OpenWithMachineDefaults(QString::fromUtf16(ApplicationKeyPath));
    return key;
}

QByteArray PackFlash(const CGaldenoOptions& options)
{
    QByteArray bytes(FlashSize, '\0');
    const auto put = [&](int at, uint32_t number) { qToLittleEndian(number, bytes.data() + at); };
    put(0, uint32_t(options.transitionSeconds));
    put(4, uint32_t(options.delaySeconds));
    put(8, uint32_t(options.framesPerSecond));
    const int flags[] = {options.stretch, options.flashRepeat, options.showButtons, options.generateHtml,
        options.manualAdvance, options.savesFlashProject};
    for (int at = 12; const int flag : flags)
        bytes[at++] = char(flag != 0);
    put(20, uint32_t(options.flashWidth));
    put(24, uint32_t(options.flashHeight));
    put(28, uint32_t(options.flashDirection));
    put(32, options.flashBackground);
    return bytes;
}

} // namespace

CGaldenoOptions CGaldenoOptions::Load()
{
    CGaldenoOptions options;
    const RegKey key = OpenKey();
    const auto read = [&](const auto& fields) {
        for (const ShowField& field : fields)
            if (field.stored)
                std::visit(
                    [&](auto member) { options.*member = Read(key, field.stored, options.*member); }, field.member);
    };
    read(ShowFields);
    read(OwnFields);
    options.kind = ShowKind(std::clamp<int>(Read(key, "GaldenoProjectType", 0), 0, 2));
    // The rest of it begins anew each time.
    if (const auto flash = key.QueryValue(u"GaldenoFlashEx"_s); flash && flash->size() > FlashSavesProjectAt)
        options.savesFlashProject = (*flash)[FlashSavesProjectAt] != 0;
    return options;
}

void CGaldenoOptions::Save() const
{
    const CRegistryTransaction together;
    const RegKey key = OpenKey();
    const auto write = [&](const auto& fields) {
        for (const ShowField& field : fields)
            if (field.stored)
                std::visit([&](auto member) { Write(key, field.stored, this->*member); }, field.member);
    };
    write(ShowFields);
    write(OwnFields);
    Write(key, "GaldenoProjectType", int(kind));
    key.SetBinary(u"GaldenoFlashEx"_s, PackFlash(*this));
}

void CGaldenoOptions::SetDefaults()
{
    CGaldenoOptions usual;
    usual.outputFolder = outputFolder; // where a person keeps shows is the same for the next one
    usual.projectFolder = projectFolder;
    for (const ShowField& field : ShowFields)
        std::visit([&](auto member) { this->*member = usual.*member; }, field.member);
}

void CGaldenoOptions::AddRecentProject(const QString& path)
{
    constexpr qsizetype most = 10;
    recentFiles.removeAll(path);
    recentFiles.prepend(path);
    recentFiles.resize(std::min(recentFiles.size(), most));
}
