#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CAlbumGeneratorController.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QRegularExpression>
#include <QSet>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const QString s_sampleLogo = u"SampleLogo.gif"_s;
const QString s_lastStyle = u"AlbumGeneratorLastUsedStyle"_s;

RegKey ProgramKey()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath)};
}

QString GetAlbumFolder()
{
    return PathCombine(GetProgramFolder(), u"AlbumGenerator"_s);
}

QString GetSettingsRoot()
{
    return LocalDataPath(u"Orv Systems/AlbumGenerator/250Hemlar/Settings"_s);
}

} // namespace

Result<> CAlbumGeneratorController::LoadStyles()
{
    std::vector<album::CStyle> styles;
    if (const Result<> found = FindStyles(PathCombine(GetAlbumFolder(), u"Styles"_s), GetSettingsRoot(), styles);
        !found)
        return found;
    if (styles.empty())
        return Failure(
            Str(10812, "No album styles were found. Install MirellDesk again to restore them.").toStdString());
    m_styles = std::move(styles);
    const uint32_t last = ProgramKey().GetDWORD(s_lastStyle, 0);
    m_style = last < m_styles.size() ? int(last) : 0;
    ResetSettings(Begin::WithLastUsed);
    return {};
}

void CAlbumGeneratorController::SelectStyle(int index)
{
    if (index == m_style || index < 0 || size_t(index) >= m_styles.size())
        return;
    SaveLastUsedSettings();
    m_style = index;
    ProgramKey().SetDWORD(s_lastStyle, uint32_t(index));
    m_settingsName.clear();
    ResetSettings(Begin::WithLastUsed);
}

QString CAlbumGeneratorController::GetUsualOutputFolder()
{
    return PathCombine(GetKnownFolder(KnownFolder::Documents), u"AlbumGeneratorOutput"_s);
}

void CAlbumGeneratorController::ResetSettings(Begin begin)
{
    if (begin == Begin::WithLastUsed
        && m_settings.Load(PathCombine(GetSettingsFolder(u"LastUsed"_s), u"LastUsed.xml"_s)))
        return FindSampleLogo();
    m_settings.SetDefaults(GetUsualOutputFolder(), PathCombine(GetAlbumFolder(), s_sampleLogo), GetStyle());
}

// The program may have moved since the settings were saved.
void CAlbumGeneratorController::FindSampleLogo()
{
    for (QString* const path : {&m_settings.header.imagePath, &m_settings.footer.imagePath})
        if (GetFileNamePart(*path) == s_sampleLogo && !FileExists(*path))
            *path = PathCombine(GetAlbumFolder(), s_sampleLogo);
}

void CAlbumGeneratorController::SaveLastUsedSettings() const
{
    (void)m_settings.Save(PathCombine(GetSettingsFolder(u"LastUsed"_s), u"LastUsed.xml"_s)); // only a convenience
}

QString CAlbumGeneratorController::GetSettingsFolder(const QString& below) const
{
    QString folder = PathCombine(GetSettingsRoot(), GetStyle().name);
    if (!below.isEmpty())
        folder = PathCombine(folder, below);
    (void)CreateFolders(folder); // whoever reads or writes there tells what is wrong
    return folder;
}

QString CAlbumGeneratorController::GetSettingsPath(const QString& name) const
{
    return PathCombine(GetSettingsFolder(), name + u".xml"_s);
}

CAlbumGeneratorController::NameCheck CAlbumGeneratorController::CheckSettingsName(const QString& name) const
{
    constexpr size_t LongestFileName = 255;
    return ToFileBytes(name + u".xml"_s).size() > LongestFileName      ? NameCheck::TooLong
        : GetStyle().settingsNames.contains(name, Qt::CaseInsensitive) ? NameCheck::Taken
                                                                       : NameCheck::Free;
}

Result<> CAlbumGeneratorController::SaveSettings(const QString& name)
{
    // Of names that differ only in their case there is one.
    QStringList& names = m_styles[size_t(m_style)].settingsNames;
    const qsizetype known
        = names.indexOf(QRegularExpression(QRegularExpression::anchoredPattern(QRegularExpression::escape(name)),
            QRegularExpression::CaseInsensitiveOption));
    if (!m_settings.Save(GetSettingsPath(name)))
        return Failure(Str(10665, "The settings couldn't be saved.").toStdString());
    if (known >= 0 && names[known] != name)
        (void)MoveToTrash(GetSettingsPath(names[known]));
    if (known >= 0)
        names.removeAt(known);
    names << name;
    m_settingsName = name;
    return {};
}

Result<> CAlbumGeneratorController::LoadSettings(const QString& name)
{
    const Result<> loaded = m_settings.Load(GetSettingsPath(name));
    if (loaded) {
        m_settingsName = name;
        FindSampleLogo();
    }
    return loaded;
}

bool CAlbumGeneratorController::DeleteSettings(const QString& name)
{
    const QString path = GetSettingsPath(name);
    if (FileExists(path) && !MoveToTrash(path))
        return false;
    m_styles[size_t(m_style)].settingsNames.removeAll(name);
    if (m_settingsName == name)
        m_settingsName.clear();
    return true;
}

QStringList BuildImageNames(const CDirRefTable& pictures)
{
    constexpr size_t Longest = 230; // bytes; extensions and a number follow
    QStringList names;
    names.reserve(pictures.GetCount());
    for (const DirEntryRefCountPtr& picture : pictures) {
        QString name = ReplaceFileExtension(picture->GetName(), {});
        while (ToFileBytes(name).size() > Longest)
            name.chop(name.back().isLowSurrogate() ? 2 : 1);
        names << name;
    }
    return names;
}

bool HaveEqualNames(const QStringList& names)
{
    QSet<QString> seen;
    return std::ranges::any_of(names, [&seen](const QString& name) {
        const qsizetype before = seen.size();
        seen.insert(name.toCaseFolded());
        return seen.size() == before;
    });
}

void MakeImageNamesUnique(QStringList& names)
{
    QHash<QString, int> counts, lastNumbers;
    for (const QString& name : names)
        ++counts[name.toCaseFolded()];
    for (QString& name : names) {
        const QString key = name.toCaseFolded();
        if (counts[key] < 2) // the last of equal names keeps it
            continue;
        int& number = lastNumbers[key];
        QString candidate;
        do
            candidate = name + QString::number(++number);
        while (counts.value(candidate.toCaseFolded()) > 0);
        --counts[key];
        ++counts[candidate.toCaseFolded()];
        name = candidate;
    }
}
