#include "Common/Presets/Private/PresetFiles.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/PathUtils.h"

#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int s_isKeyCode = 1; // without it the number is a character
constexpr std::pair<Qt::KeyboardModifier, int> s_modifiers[]
    = {{Qt::ShiftModifier, 4}, {Qt::ControlModifier, 8}, {Qt::AltModifier, 16}, {Qt::MetaModifier, 32}};

struct KeyRun {
    int key, code, count = 1;
};
constexpr KeyRun s_keys[] = {{Qt::Key_0, 0x30, 10}, {Qt::Key_A, 0x41, 26}, {Qt::Key_F1, 0x70, 24},
    {Qt::Key_Left, 0x25, 4}, {Qt::Key_PageUp, 0x21, 2}, {Qt::Key_End, 0x23}, {Qt::Key_Home, 0x24},
    {Qt::Key_Insert, 0x2D, 2}, {Qt::Key_Backspace, 0x08}, {Qt::Key_Tab, 0x09}, {Qt::Key_Return, 0x0D},
    {Qt::Key_Enter, 0x0D}, {Qt::Key_Pause, 0x13}, {Qt::Key_Escape, 0x1B}, {Qt::Key_Space, 0x20}, {Qt::Key_Print, 0x2C},
    {Qt::Key_Menu, 0x5D}, {Qt::Key_Semicolon, 0xBA}, {Qt::Key_Equal, 0xBB}, {Qt::Key_Comma, 0xBC, 4},
    {Qt::Key_QuoteLeft, 0xC0}, {Qt::Key_BracketLeft, 0xDB, 3}, {Qt::Key_Apostrophe, 0xDE}, {Qt::Key_Asterisk, 0x6A, 2}};

} // namespace

QJsonObject NewPresetDocument(int minorVersion)
{
    return {{u"Version"_s, CORVPreset::MakeVersion(1, minorVersion)}, {u"ApplicationName"_s, u"Mirell Hemlar 25.0"_s}};
}

PresetResult ReadPresetFile(const QString& path, QJsonObject& document)
{
    const Result<QByteArray> bytes = ReadWholeFile(path);
    if (!bytes)
        return bytes.error().code == ENOENT ? PresetResult::NotFound : PresetResult::Unreadable;
    const QJsonDocument json = QJsonDocument::fromJson(*bytes);
    document = json.object();
    return json.isObject() ? CORVPreset::ReadVersion(document, 1) : PresetResult::Unreadable;
}

PresetResult WritePresetFile(const QString& path, const QJsonObject& document, bool known)
{
    if (!known && FileExists(path) && !RenameFile(path, MakeUniqueFileName(path + u".unreadable"_s)))
        return PresetResult::CantWrite;
    const bool replaces = FileExists(path);
    if (replaces)
        (void)SetReadOnly(path, false);
    const bool written = CreateFolders(GetParentPath(path)) && ReplaceFile(path, QJsonDocument(document).toJson());
    (void)SetReadOnly(path, true); // only a hint to other programs
    return !written ? PresetResult::CantWrite : replaces ? PresetResult::Replaced : PresetResult::Done;
}

int ToStoredKey(const QKeySequence& keys)
{
    const int key = keys.isEmpty() ? 0 : keys[0].key();
    int flags = 0;
    for (const auto [modifier, flag] : s_modifiers)
        if (key && keys[0].keyboardModifiers().testFlag(modifier))
            flags |= flag;
    for (const KeyRun& run : s_keys)
        if (key >= run.key && key < run.key + run.count)
            return (flags | s_isKeyCode) << 16 | (run.code + key - run.key);
    return key <= 0xFFFF ? flags << 16 | key : 0;
}

QKeySequence FromStoredKey(int stored)
{
    const int flags = stored >> 16, code = stored & 0xFFFF;
    int key = flags & s_isKeyCode ? 0 : code;
    for (const KeyRun& run : s_keys)
        if (!key && code >= run.code && code < run.code + run.count)
            key = run.key + code - run.code;
    for (const auto [modifier, flag] : s_modifiers)
        if (key && flags & flag)
            key |= modifier;
    return {key};
}

} // namespace orv
