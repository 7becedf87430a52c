#include "Products/Mirell/Actions/ActionOptions.h"

#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const QString s_general = u"<Actions>"_s; // a subkey that belongs to no action
const QString s_encoderPrefix = u"EncodeParams"_s;
const QString s_keys = u"Keys"_s;
const QString s_usualProfile = u"sRGB IEC61966-2.1"_s;

QString KeyOf(const QString& actionName)
{
    return GetActionsKeyPath() + u'\\' + actionName;
}

QString FormatName(uint32_t format)
{
    const PlugInFormat* known = PlugInManager::GetInstance().FindSaveFormat(format);
    return known ? u"%1 - %2"_s.arg(known->extensions.value(0).toUpper(), known->name) : QString();
}

// A text is stored with its length: without one, it and its number keep their defaults.
void WriteText(const RegKey& key, const QString& name, const QString& text)
{
    key.SetDWORD(name + u"Length"_s, uint32_t(text.size()));
    key.SetString(name, text);
}

bool ReadText(const RegKey& key, const QString& name, QString& text)
{
    if (key.GetDWORD(name + u"Length"_s, 0) == 0)
        return false;
    text = key.GetString(name, {});
    return true;
}

template<typename Choice>
Choice ReadChoice(const RegKey& key, const QString& name, Choice usual, Choice last)
{
    const auto value = Choice(key.GetDWORD(name, uint32_t(usual)));
    return value >= Choice(0) && value <= last ? value : usual;
}

} // namespace

QString GetActionsKeyPath()
{
    return uR"(Software\Orv Systems\Actions\V10)"_s;
}

ActionOptions::ActionOptions()
    : format(FormatId("JPG"))
    , profile(QString::fromUtf16(StandardProfileName))
{
}

ActionOptions ActionOptions::Load(const QString& actionName)
{
    ActionOptions options;
    const RegKey key(RegRoot::User, KeyOf(actionName));
    if (actionName.isEmpty() || key.GetDWORD(u"Version"_s, 0) != 1)
        return options;
    options.output = ReadChoice(key, u"OutputMode"_s, Output::OverSource, Output::Folder);
    options.ifThere = ReadChoice(key, u"OverWriteMode"_s, IfThere::Rename, IfThere::Rename);
    ReadText(key, u"OutputPath"_s, options.folder);
    options.keepsDate = key.GetDWORD(u"PreserveLastMod"_s, 0) != 0;
    options.keepsMetadata = key.GetDWORD(u"PreserveMetadata"_s, 1) != 0;
    options.keepsCatalogData = key.GetDWORD(u"PreserveDatabaseInfo"_s, 1) != 0;
    QString name;
    if (ReadText(key, u"FileFormatName"_s, name))
        options.format = key.GetDWORD(u"FileFormatID"_s, options.format);
    if (ReadText(key, u"PixelFormatName"_s, name))
        options.pixelFormat = int(key.GetDWORD(u"PixelFormatID"_s, uint32_t(AsInPicture)));
    if (ReadText(key, u"ColorProfileName"_s, name) && name != s_usualProfile)
        options.profile = name;
    options.convertsColours = key.GetDWORD(u"UseColorProfile"_s, 0) != 0;
    options.encoderOptions = LoadEncoderOptions(KeyOf(actionName), s_encoderPrefix, options.format);
    return options;
}

void ActionOptions::Save(const QString& actionName) const
{
    if (actionName.isEmpty())
        return;
    const CRegistryTransaction together;
    const RegKey key(RegRoot::User, KeyOf(actionName));
    key.SetDWORD(u"Version"_s, 1);
    key.SetDWORD(u"OutputMode"_s, uint32_t(output));
    key.SetDWORD(u"OverWriteMode"_s, uint32_t(ifThere));
    WriteText(key, u"OutputPath"_s, folder);
    key.SetDWORD(u"PreserveLastMod"_s, keepsDate);
    key.SetDWORD(u"PreserveMetadata"_s, keepsMetadata);
    key.SetDWORD(u"PreserveDatabaseInfo"_s, keepsCatalogData);
    WriteText(key, u"FileFormatName"_s, FormatName(format));
    key.SetDWORD(u"FileFormatID"_s, format);
    WriteText(key, u"PixelFormatName"_s,
        pixelFormat == AsInPicture ? Str(10991, "As in the picture") : QString::number(pixelFormat));
    key.SetDWORD(u"PixelFormatID"_s, uint32_t(pixelFormat));
    WriteText(key, u"ColorProfileName"_s, profile);
    key.SetDWORD(u"UseColorProfile"_s, convertsColours);
    SaveEncoderOptions(KeyOf(actionName), s_encoderPrefix, format, encoderOptions);
}

void ActionOptions::Rename(const QString& from, const QString& to)
{
    CRegistryTransaction together;
    const CRegistryKey all(RegRoot::User, GetActionsKeyPath());
    // Letter case doesn't count in the store: by way of a name that no action has, "vignette" can become "Vignette".
    const QString between = u"<Renamed>"_s;
    for (const auto& [source, target] : {std::pair{from, between}, {between, to}})
        if (CopyRegistryTree({RegRoot::User, KeyOf(source)}, all, target) == RegResult::Done)
            Remove(source);
    together.Commit(); // or not at all: each step needs the one before
}

void ActionOptions::Remove(const QString& actionName)
{
    if (!actionName.isEmpty())
        CRegistryKey(RegRoot::User, KeyOf(actionName)).DeleteTree();
}

void ActionOptions::RemoveAllBut(const QStringList& actionNames)
{
    for (const QString& name : RegKey(RegRoot::User, GetActionsKeyPath()).EnumSubKeys())
        if (name != s_general && !actionNames.contains(name, Qt::CaseInsensitive))
            Remove(name);
}

std::map<QString, QKeySequence> ActionOptions::LoadKeys()
{
    std::map<QString, QKeySequence> keys;
    for (const QString& name : RegKey(RegRoot::User, GetActionsKeyPath()).EnumSubKeys())
        if (const QString own = RegKey(RegRoot::User, KeyOf(name)).GetString(s_keys, {}); !own.isEmpty())
            keys[name] = QKeySequence::fromString(own);
    return keys;
}

bool ActionOptions::SaveKeys(const QString& actionName, const QKeySequence& keys)
{
    return RegKey(RegRoot::User, KeyOf(actionName)).SetString(s_keys, keys.toString()) == RegResult::Done;
}
