#include "Common/Utils/ResourceLibrary.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"

#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLoggingCategory>
#include <QResource>

#include <mutex>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logTexts, "orv.texts")

constexpr int s_english = 1033;

struct Texts {
    QHash<int, QString> byNumber;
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

// What stands there already stays: the program's own texts and the user's language come first.
void Read(const QString& folder)
{
    for (const QString& file : QDir(folder).entryList({u"*.json"_s})) { // inside the packed file, not on disk
        QFile packed(folder + u'/' + file);
        if (!packed.open(QIODevice::ReadOnly))
            continue;
        QJsonParseError error;
        const QJsonObject texts = QJsonDocument::fromJson(packed.readAll(), &error).object();
        if (error.error != QJsonParseError::NoError)
            qCWarning(logTexts) << packed.fileName() << error.errorString() << "at" << error.offset;
        for (auto text = texts.begin(); text != texts.end(); ++text)
            if (const int number = text.key().toInt(); !All().byNumber.contains(number))
                All().byNumber.insert(number, text.value().toString());
    }
}

bool Register(int language, const QString& program)
{
    const QString file = u"%1/%2/%3.rcc"_s.arg(GetProgramFolder()).arg(language).arg(program);
    return FileExists(file) && QResource::registerResource(ToDisplayName(file));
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
    bool found = false;
    for (const int language : {texts.language, s_english}) {
        const QString folder = u":/%1/strings"_s.arg(language);
        if (!program.isEmpty() && program != common && Register(language, program))
            Read(folder); // only its own are there yet
        found |= Register(language, common);
        Read(folder);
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
    return All().byNumber.contains(number);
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
    const auto text = All().byNumber.constFind(number);
    if (text != All().byNumber.constEnd())
        return *text;
    qCWarning(logTexts) << "no text" << number;
    return u'#' + QString::number(number);
}

QString StrPart(int number, int part)
{
    return Str(number).section(u'\n', part, part);
}

} // namespace orv
