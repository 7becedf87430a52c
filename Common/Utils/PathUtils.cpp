#include "Common/Utils/PathUtils.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/FindSpelling.h"
#include "Common/Utils/NameOrder.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

qsizetype FindDot(const QString& path) // of the extension; -1 without one
{
    const qsizetype name = path.lastIndexOf(u'/') + 1, dot = path.lastIndexOf(u'.');
    return dot > name ? dot : -1;
}

} // namespace

QString SetTrailingSlash(QString path, Slash slash)
{
    const bool has = path.endsWith(u'/');
    if (slash == Slash::Add && !has && !path.isEmpty())
        path += u'/';
    else if (slash == Slash::Remove && has && path.size() > 1)
        path.chop(1);
    return path;
}

QString PathCombine(const QString& folder, const QString& part)
{
    if (folder.isEmpty() || part.isEmpty())
        return folder + part;
    return SetTrailingSlash(folder, Slash::Add) + (part.startsWith(u'/') ? part.mid(1) : part);
}

QString GetParentPath(const QString& path)
{
    const QString plain = SetTrailingSlash(path, Slash::Remove);
    const qsizetype slash = plain.lastIndexOf(u'/');
    if (slash < 0 || plain.size() == 1)
        return {};
    return slash == 0 ? u"/"_s : plain.left(slash);
}

QString GetFileNamePart(const QString& path)
{
    const QString plain = SetTrailingSlash(path, Slash::Remove);
    return plain.mid(plain.lastIndexOf(u'/') + 1);
}

QString GetExtension(const QString& path)
{
    const qsizetype dot = FindDot(path);
    return dot < 0 ? QString() : path.mid(dot + 1);
}

QString ReplaceFileExtension(const QString& path, const QString& extension)
{
    const qsizetype dot = FindDot(path);
    const QString base = dot < 0 ? path : path.left(dot);
    return extension.isEmpty() ? base : base + u'.' + extension;
}

QString AppendExtension(const QString& path, const QString& extension)
{
    if (path.isEmpty() || extension.isEmpty())
        return path;
    return (path.endsWith(u'.') ? path : path + u'.') + (extension.startsWith(u'.') ? extension.mid(1) : extension);
}

bool PathHasExtension(const QString& path, const QString& extension)
{
    const QString wanted = extension.startsWith(u'.') ? extension.mid(1) : extension;
    return GetExtension(path).compare(wanted, Qt::CaseInsensitive) == 0;
}

bool IsBelowFolder(const QString& path, const QString& folder)
{
    const QString top = SetTrailingSlash(folder, Slash::Remove);
    return !top.isEmpty() && (path == top || path.startsWith(SetTrailingSlash(top, Slash::Add)));
}

QString MakeUniqueFileName(const QString& path, QChar separator, Taken taken)
{
    const QString folder = path.left(path.lastIndexOf(u'/') + 1);
    QStringList names; // for prefixes the folder is read once, not once for each number
    if (taken == Taken::ByPrefix)
        for (CFolderReader reader(folder.isEmpty() ? u"."_s : folder); reader.Next();)
            names.append(reader.Name());
    const auto isFree = [&](const QString& candidate) {
        const QString base = ReplaceFileExtension(candidate, {}).mid(folder.size());
        return !FileExists(FindSpelling(candidate)) && std::ranges::none_of(names, [&](const QString& name) {
            return name.startsWith(base, Qt::CaseInsensitive);
        });
    };
    return MakeUniqueName(path, separator, isFree);
}

QString MakeUniqueName(const QString& path, QChar separator, const std::function<bool(const QString&)>& isFree)
{
    if (isFree(path))
        return path;
    const QString folder = path.left(path.lastIndexOf(u'/') + 1);
    const qsizetype dot = FindDot(path);
    const QString extension = dot < 0 ? QString() : path.mid(dot);

    // "photo_7" goes on with 8, "2019" becomes "2019_2". Cameras count, too: "IMG_0042" isn't followed by "IMG_0043".
    constexpr qsizetype MostDigits = 2;
    QString base = dot < 0 ? path : path.left(dot);
    int number = 1;
    qsizetype digits = base.size();
    while (digits > folder.size() && base[digits - 1].isDigit())
        --digits;
    if (digits > folder.size() && digits < base.size() && base[digits - 1] == separator && base[digits] != u'0'
        && base.size() - digits <= MostDigits) {
        number = base.mid(digits).toInt();
        base.truncate(digits - 1);
    }
    QString candidate;
    do {
        candidate = base + separator + QString::number(++number) + extension;
    } while (!isFree(candidate));
    return candidate;
}

bool ReplaceFileWithBackup(const QString& target, const QString& newFile)
{
    // A rename replaces in one step, so that there is nothing to take back.
    return RenameFile(newFile, target, IfThere::Replace).has_value();
}

bool IsFolderWritable(const QString& folder)
{
    // Asked by doing it: permissions alone don't tell of read-only and full volumes.
    const QString name = PathCombine(folder, u".orv%1"_s.arg(QRandomGenerator::global()->generate64(), 0, 36));
    if (!OpenFile(name, QIODevice::WriteOnly | QIODevice::NewOnly))
        return false;
    return DeleteFile(name).has_value();
}

QString CreateTempFileName(const QString& prefix)
{
    for (int attempt = 0; attempt < 100; ++attempt) {
        const QString name = GetKnownFolder(KnownFolder::Temporary) + u'/' + prefix
            + QString::number(QRandomGenerator::global()->generate64(), 36) + u".tmp"_s;
        const auto file = OpenFile(name, QIODevice::WriteOnly | QIODevice::NewOnly);
        if (file)
            return name;
        if (file.error().code != EEXIST)
            break;
    }
    return {};
}

QStringList ListFolderFiles(const QString& folder, const QString& suffix)
{
    QStringList paths;
    if (folder.isEmpty() || suffix.isEmpty())
        return paths;
    for (CFolderReader reader(folder); reader.Next();)
        if (const QString name = reader.Name(); name.endsWith(suffix, Qt::CaseInsensitive))
            paths.append(PathCombine(folder, name));
    return paths;
}

namespace {

// Whether the letter is in the set behind "["; the set ends at the returned position.
bool IsInSet(QChar letter, QStringView set)
{
    const bool negated = set.startsWith(u'!');
    if (negated)
        set = set.sliced(1);
    bool found = false;
    for (qsizetype i = 0; i < set.size(); ++i) {
        if (i + 2 < set.size() && set[i + 1] == u'-') {
            found |= letter >= set[i] && letter <= set[i + 2];
            i += 2;
        } else {
            found |= letter == set[i];
        }
    }
    return found != negated;
}

} // namespace

bool WildcardMatch(QStringView text, QStringView pattern)
{
    // After a failure only the last "*" has to take one letter more: no pattern costs more than text times pattern.
    qsizetype t = 0, p = 0, starPattern = -1, starText = 0;
    while (t < text.size() || p < pattern.size()) {
        if (p < pattern.size() && pattern[p] == u'*') {
            starPattern = ++p;
            starText = t;
            continue;
        }
        if (p < pattern.size() && t < text.size()) {
            if (pattern[p] == u'[') {
                const qsizetype end = pattern.indexOf(u']', p + 1);
                if (end < 0)
                    return false;
                if (IsInSet(text[t], pattern.sliced(p + 1, end - p - 1))) {
                    p = end + 1;
                    ++t;
                    continue;
                }
            } else {
                const qsizetype letter = pattern[p] == u'\\' && p + 1 < pattern.size() ? p + 1 : p;
                if (pattern[letter] == text[t] || (letter == p && pattern[p] == u'?')) {
                    p = letter + 1;
                    ++t;
                    continue;
                }
            }
        }
        if (starPattern < 0 || starText >= text.size())
            return false;
        p = starPattern;
        t = ++starText;
    }
    return true;
}

int CompareNamesLogically(const QString& a, const QString& b)
{
    return GetNameOrder().compare(a, b);
}

} // namespace orv
