#include "Common/Utils/ResourceLibrary.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"

#include <QFile>
#include <QLoggingCategory>
#include <QResource>
#include <QtEndian>

#include <mutex>
#include <ranges>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logTexts, "orv.texts")

constexpr int s_english = 1033;

// As tools/pack-texts writes them. They are searched where they lie, since reading ten thousand took a tenth of a
// program's start.
class PackedTexts {
public:
    explicit PackedTexts(const QString& resource)
        : m_bytes(QResource(resource).uncompressedData())
        , m_count(m_bytes.isEmpty() ? 0 : int(At(0).begin / sizeof(Line)) - 1)
    {
    }

    [[nodiscard]] QString Find(int number) const // a null one when it isn't there
    {
        const auto lines = std::views::iota(0, m_count);
        const auto line = std::ranges::lower_bound(lines, quint32(number), {}, [this](int i) { return At(i).number; });
        if (line == lines.end() || At(*line).number != quint32(number))
            return {};
        const quint32 begin = At(*line).begin;
        return QString::fromUtf8(m_bytes.constData() + begin, At(*line + 1).begin - begin);
    }

private:
    struct Line {
        quint32 number, begin;
    };

    [[nodiscard]] Line At(int line) const { return qFromUnaligned<Line>(m_bytes.constData() + line * sizeof(Line)); }

    QByteArray m_bytes; // usually the mapped file itself
    int m_count;
};

struct Texts {
    std::vector<PackedTexts> packed; // the program's own and the user's language come first
    int language = s_english;
    bool isRead = false;
};

Texts& All()
{
    static Texts texts;
    return texts;
}

// Each program may have its own; the others speak like the main one.
int ReadLanguage()
{
    const RegKey key(RegRoot::Machine, u"SOFTWARE\\Orv Systems\\ResourceLangID"_s);
    const QString usual = key.GetString(GetProgramFolder() + u"/MirellDesk"_s, {});
    bool isNumber = false;
    const int language = key.GetString(GetExecutablePath(), usual).toInt(&isNumber);
    return isNumber ? language : s_english;
}

bool Register(int language, const QString& program)
{
    const QString file = u"%1/%2/%3.rcc"_s.arg(GetProgramFolder()).arg(language).arg(program);
    return FileExists(file) && QResource::registerResource(ToDisplayName(file));
}

QString Find(int number)
{
    QString text;
    for (auto texts = All().packed.begin(); text.isNull() && texts != All().packed.end(); ++texts)
        text = texts->Find(number);
    return text;
}

std::once_flag s_firstUse;

void MakeSure()
{
    std::call_once(s_firstUse, [] {
        if (!All().isRead)
            ResourceLibrary::Load(GetFileNamePart(GetExecutablePath())); // a thread may be faster than its main()
    });
}

} // namespace

bool ResourceLibrary::Load(const QString& program, QString* missingFile)
{
    Texts& texts = All();
    texts = {};
    texts.isRead = true;
    texts.language = ReadLanguage();

    const QString common = u"MirellDesk"_s;
    QStringList files{program, common};
    files.removeDuplicates();
    bool found = false;
    for (const int language : {texts.language, s_english}) {
        for (const QString& file : std::as_const(files))
            if (Register(language, file)) {
                texts.packed.emplace_back(u":/%1/%2.texts"_s.arg(language).arg(file));
                found |= file == common;
            }
        if (language == s_english)
            break;
    }
    if (!found && missingFile)
        *missingFile = u"%1/%2/%3.rcc"_s.arg(GetProgramFolder()).arg(texts.language).arg(common);
    return found;
}

bool ResourceLibrary::Has(int number)
{
    MakeSure();
    return !Find(number).isNull();
}

int ResourceLibrary::LanguageId()
{
    MakeSure();
    return All().language;
}

QString ResourceLibrary::MenuPath(int menu)
{
    MakeSure();
    const QString path = u":/%1/menus/%2.json"_s;
    const QString own = path.arg(All().language).arg(menu);
    return QFile::exists(own) ? own : path.arg(s_english).arg(menu);
}

QString Str(int number)
{
    MakeSure();
    if (QString text = Find(number); !text.isNull())
        return text;
    qCWarning(logTexts) << "no text" << number;
    return u'#' + QString::number(number);
}

QString StrPart(int number, int part)
{
    return Str(number).section(u'\n', part, part);
}

} // namespace orv
