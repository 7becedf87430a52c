#include "Products/Mirell/Actions/ActionFile.h"

#include "Common/Archives/CZipReader.h"
#include "Common/Archives/CZipWriter.h"
#include "Common/Platform/FileName.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QUuid>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const QString s_documentName = u"instructions.xml"_s;
const QString s_rootName = u"ActionScript"_s, s_guidName = u"ActionScriptGUID"_s;

constexpr uint64_t s_mostDocumentBytes = 256ull << 20; // one with a colour table of 65 steps has 72 MB
constexpr uint64_t s_mostPictureBytes = 2ull << 30;
constexpr size_t s_mostSteps = 10'000;
constexpr size_t s_mostNameBytes = 240; // of the 255 of a file's name, without its extension and a number

// 16 bits for each character, the lower byte first, whatever the declaration says.
QString ToText(const QByteArray& bytes)
{
    QString text(bytes.size() / 2, Qt::Uninitialized);
    const auto* byte = reinterpret_cast<const uint8_t*>(bytes.constData());
    for (QChar& letter : text) {
        letter = QChar(byte[0] | byte[1] << 8);
        byte += 2;
    }
    return text.startsWith(QChar::ByteOrderMark) ? text.mid(1) : text;
}

QByteArray ToBytes(const QString& text)
{
    QByteArray bytes(text.size() * 2, Qt::Uninitialized);
    char* byte = bytes.data();
    for (const QChar letter : text) {
        *byte++ = char(letter.cell());
        *byte++ = char(letter.row());
    }
    return bytes;
}

// Whatever is wrong with a member is wrong with the file; it has nothing to do with the disk.
Result<QByteArray> ReadMember(const CZipReader& zip, const CZipReader::Member& member, uint64_t mostBytes)
{
    Result<QByteArray> bytes = zip.Read(member, mostBytes);
    if (!bytes)
        return Failure(bytes.error().message, ActionFileDamaged);
    return bytes;
}

struct Document {
    CXMLParser parser;
    CXMLNode* script = nullptr;
};

Result<std::unique_ptr<Document>> ReadDocument(const CZipReader& zip)
{
    const CZipReader::Member* member = zip.Find(s_documentName);
    if (!member)
        return Failure("there is no instructions.xml", ActionFileDamaged);
    const Result<QByteArray> bytes = ReadMember(zip, *member, s_mostDocumentBytes);
    if (!bytes)
        return tl::unexpected(bytes.error());
    auto document = std::make_unique<Document>();
    if (!document->parser.Parse(ToText(*bytes)) || !document->parser.GetRoot()->IsDeclaration())
        return Failure("instructions.xml can't be read", ActionFileDamaged);
    document->script = document->parser.GetRoot()->FindChild(s_rootName);
    if (!document->script)
        return Failure("instructions.xml holds no script", ActionFileDamaged);
    return document;
}

Result<ActionSteps> ReadSteps(const CXMLNode& script, const CActionFileResources& files)
{
    if (script.GetChildren().size() > s_mostSteps)
        return Failure("it has " + std::to_string(script.GetChildren().size()) + " steps", ActionFileDamaged);
    std::vector<std::pair<int, ActionStepPtr>> steps;
    for (const auto& element : script.GetChildren()) {
        int index = 0;
        ActionStepPtr step = CreateStepFromXml(*element, index, files);
        if (!step)
            return Failure("the step " + element->Name().toStdString() + " can't be read", ActionFileDamaged);
        steps.emplace_back(index, std::move(step));
    }
    std::ranges::stable_sort(steps, {}, &std::pair<int, ActionStepPtr>::first);
    ActionSteps sorted;
    for (auto& [index, step] : steps)
        sorted.push_back(std::move(step));
    return sorted;
}

} // namespace

Result<ActionScriptPtr> ReadActionFile(const QString& path)
{
    const Result<QByteArray> file = ReadWholeFile(path, qint64(s_mostPictureBytes));
    if (!file)
        return tl::unexpected(file.error());
    return ReadAction(*file, ReplaceFileExtension(GetFileNamePart(path), {}));
}

Result<ActionScriptPtr> ReadAction(const QByteArray& file, const QString& name)
{
    CZipReader zip;
    if (const Result<> opened = zip.Open(file); !opened)
        return Failure(opened.error().message, ActionFileDamaged);
    const Result<std::unique_ptr<Document>> document = ReadDocument(zip);
    if (!document)
        return tl::unexpected(document.error());
    const CXMLNode& script = *(*document)->script;
    uint32_t major = 0, minor = 0;
    if (!script.GetVersion(major, minor) || major != 1)
        return Failure("version " + std::to_string(major), major > 1 ? ActionFileTooNew : ActionFileDamaged);

    CActionFileResources files;
    for (const CZipReader::Member& member : zip.GetMembers())
        if (!member.isLink && !member.name.isEmpty())
            files.Put(member.name, [file, member] {
                CZipReader own; // any thread may ask
                return own.Open(file) ? own.Read(member, s_mostPictureBytes).value_or(QByteArray()) : QByteArray();
            });
    const Result<ActionSteps> steps = ReadSteps(script, files);
    if (!steps)
        return tl::unexpected(steps.error());
    QString guid;
    script.GetAttributeText(s_guidName, guid);
    return std::make_shared<const CActionScript>(name, guid, *steps);
}

Result<QByteArray> PackAction(const CActionScript& script)
{
    CXMLParser document;
    document.CreateDocument();
    CXMLNode* const root = document.GetRoot()->AddChild(s_rootName);
    root->AddAttribute(s_guidName, script.GetGUID());
    root->AddAttribute(u"version"_s, u"1"_s);
    CActionFileResources files;
    int index = 0;
    for (const ActionStepPtr& step : script.GetSteps())
        if (!step->WriteXml(*root, index++, files))
            return Failure("the step " + step->GetName().toStdString() + " can't be written", ActionFileDamaged);
    CZipWriter zip;
    zip.Add(s_documentName, ToBytes(document.ToString()));
    for (const auto& [name, read] : files.GetFiles())
        zip.Add(name, read());
    return zip.ToBytes();
}

QString NewActionGuid()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

Result<QByteArray> ChangeActionGuid(const QByteArray& file, const QString& guid)
{
    CZipReader zip;
    if (const Result<> opened = zip.Open(file); !opened)
        return tl::unexpected(opened.error());
    const Result<std::unique_ptr<Document>> document = ReadDocument(zip);
    if (!document)
        return tl::unexpected(document.error());
    CXMLNode& script = *(*document)->script;
    if (CXMLAttribute* attribute = script.FindAttribute(s_guidName))
        attribute->value = guid;
    else
        script.AddAttribute(s_guidName, guid);

    CZipWriter changed;
    changed.Add(s_documentName, ToBytes((*document)->parser.ToString()));
    for (const CZipReader::Member& member : zip.GetMembers())
        if (!member.isLink && !member.name.isEmpty() && member.name.compare(s_documentName, Qt::CaseInsensitive) != 0) {
            const Result<QByteArray> bytes = ReadMember(zip, member, s_mostPictureBytes);
            if (!bytes)
                return tl::unexpected(bytes.error());
            changed.Add(member.name, *bytes);
        }
    return changed.ToBytes();
}

QString DescribeActionFileFailure(const Error& error)
{
    switch (error.code) {
    case ActionFileTooNew:
        return Str(155000, "A newer version of the program saved it.");
    case ActionFileDamaged:
        return Str(155001, "It is damaged, or no action.");
    default:
        return Str(TextOfPlugInError(ToPlugInError(error)));
    }
}

QString MakeValidActionName(const QString& name)
{
    QString valid;
    for (const QChar letter : name.trimmed())
        valid += letter.unicode() < ' ' || CharactersRefusedInActionNames.contains(letter) ? u'_' : letter;
    while (valid.startsWith(u'.'))
        valid.remove(0, 1);
    valid = valid.left(LongestActionName);
    while (!valid.isEmpty() && (ToFileBytes(valid).size() > s_mostNameBytes || valid.back().isHighSurrogate()))
        valid.chop(1);
    valid = valid.trimmed();
    return valid.isEmpty() ? Str(155002, "Action") : valid;
}
