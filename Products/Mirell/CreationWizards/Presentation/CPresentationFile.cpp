#include "Products/Mirell/CreationWizards/Presentation/CPresentationFile.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Archives/CZipWriter.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/PathUtils.h"

#include <QDir>

#include <set>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const QString s_names = u" xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\""
                        " xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\""_s;
const QString s_office = u"application/vnd.openxmlformats-officedocument."_s,
              s_slides = s_office + u"presentationml."_s, s_themeType = s_office + u"theme+xml"_s,
              s_mainType = s_slides + u"presentation.main+xml"_s;
const QString s_types = u"[Content_Types].xml"_s, s_mainPart = u"ppt/presentation.xml"_s;
constexpr double s_unitsPerPoint = 12700;

QByteArray Resource(const QString& name)
{
    QFile file(u":/presentation/"_s + name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QString RelationsOf(const QString& part)
{
    const QString folder = GetParentPath(part);
    return (folder.isEmpty() ? QString() : folder + u'/') + u"_rels/"_s + GetFileNamePart(part) + u".rels"_s;
}

// Empty when it leads out of the file.
QString Resolve(const QString& part, const QString& target)
{
    const QString folder = GetParentPath(part);
    const QString path = QDir::cleanPath(target.startsWith(u'/') ? target.mid(1)
            : folder.isEmpty()                                   ? target
                                                                 : PathCombine(folder, target));
    return path.startsWith(u"../") || path.startsWith(u'/') ? QString() : path;
}

QString GetRelationId(const CXmlPart::Element& element)
{
    for (const QXmlStreamAttribute& attribute : element.attributes)
        if (attribute.name() == u"id" && !attribute.namespaceUri().isEmpty())
            return attribute.value().toString();
    return {};
}

QString WriteRelation(const QString& id, const CPresentationFile::Relation& relation)
{
    return u"<Relationship xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\" Id=\"%1\""
           " Type=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships/%2\" Target=\"%3\"%4/>"_s.arg(
               id, relation.type, EscapeXml(relation.isOutside ? relation.target : u'/' + relation.target),
               relation.isOutside ? u" TargetMode=\"External\""_s : QString());
}

QByteArray WriteRelations(const std::vector<CPresentationFile::Relation>& relations)
{
    QString text = u"<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\">"_s;
    for (size_t i = 0; i < relations.size(); ++i)
        text += WriteRelation(u"rId"_s + QString::number(i + 1), relations[i]);
    return (text + u"</Relationships>"_s).toUtf8();
}

QString WriteType(const QString& part, const QString& type)
{
    return u"<Override xmlns=\"http://schemas.openxmlformats.org/package/2006/content-types\" PartName=\"/%1\""
           " ContentType=\"%2\"/>"_s.arg(part, type);
}

} // namespace

CPresentationFile::CPresentationFile(const QString& folder)
    : m_folder(folder)
    , m_archive(folder + u"/presentation.zip"_s)
{
}

// What there is

Result<> CPresentationFile::CreatePlain()
{
    const struct {
        QString part, resource, type;
        std::vector<Relation> relations;
    } parts[] = {
        {s_mainPart, u"presentation.xml"_s, s_mainType,
            {{u"slideMaster"_s, u"ppt/slideMasters/slideMaster1.xml"_s}, {u"theme"_s, u"ppt/theme/theme1.xml"_s}}},
        {u"ppt/slideMasters/slideMaster1.xml"_s, u"master.xml"_s, s_slides + u"slideMaster+xml"_s,
            {{u"slideLayout"_s, u"ppt/slideLayouts/slideLayout1.xml"_s},
                {u"slideLayout"_s, u"ppt/slideLayouts/slideLayout2.xml"_s}, {u"theme"_s, u"ppt/theme/theme1.xml"_s}}},
        {u"ppt/slideLayouts/slideLayout1.xml"_s, u"title.xml"_s, s_slides + u"slideLayout+xml"_s,
            {{u"slideMaster"_s, u"ppt/slideMasters/slideMaster1.xml"_s}}},
        {u"ppt/slideLayouts/slideLayout2.xml"_s, u"blank.xml"_s, s_slides + u"slideLayout+xml"_s,
            {{u"slideMaster"_s, u"ppt/slideMasters/slideMaster1.xml"_s}}},
        {u"ppt/theme/theme1.xml"_s, u"theme.xml"_s, s_themeType, {}},
    };
    QString types = u"<Types xmlns=\"http://schemas.openxmlformats.org/package/2006/content-types\">"
                    "<Default Extension=\"rels\""
                    " ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
                    "<Default Extension=\"xml\" ContentType=\"application/xml\"/>"_s;
    for (const auto& part : parts)
        types += WriteType(part.part, part.type);
    CZipWriter zip;
    zip.Add(s_types, (types + u"</Types>"_s).toUtf8()); // first, as other programs write it
    zip.Add(u"_rels/.rels"_s, WriteRelations({{u"officeDocument"_s, s_mainPart}}));
    for (const auto& part : parts) {
        zip.Add(part.part, Resource(part.resource));
        if (!part.relations.empty())
            zip.Add(RelationsOf(part.part), WriteRelations(part.relations));
    }
    const Result<> written = zip.Write(m_archive);
    return written ? Open() : written;
}

Result<> CPresentationFile::CopyFrom(const QString& path)
{
    Result<> copied = CopyFile(path, m_archive, IfThere::Replace);
    if (copied)
        copied = SetReadOnly(m_archive, false); // as that one may be
    return copied ? Open() : copied;
}

Result<CXmlPart> CPresentationFile::Read(const QString& part) const
{
    constexpr qint64 most = 64 << 20;
    const Result<QByteArray> bytes = ReadWholeFile(m_archive + u'/' + part, most);
    if (!bytes)
        return tl::unexpected(bytes.error());
    return CXmlPart::Parse(*bytes);
}

std::map<QString, CPresentationFile::Relation> CPresentationFile::ReadRelations(const QString& part) const
{
    std::map<QString, Relation> relations;
    const Result<CXmlPart> read = Read(RelationsOf(part));
    if (!read)
        return relations;
    for (const CXmlPart::Element& element : read->GetElements()) {
        const auto value = [&element](QLatin1String name) { return element.attributes.value(name).toString(); };
        if (element.name == u"Relationship" && value("TargetMode"_L1) != u"External")
            relations[value("Id"_L1)] = {GetFileNamePart(value("Type"_L1)), Resolve(part, value("Target"_L1))};
    }
    return relations;
}

Result<> CPresentationFile::Open()
{
    const auto refuse = [] { return Failure("no presentation", EBADMSG); };
    for (const auto& [id, relation] : ReadRelations({}))
        if (relation.type == u"officeDocument")
            m_main = relation.target;
    const Result<CXmlPart> main = Read(m_main);
    if (!main || main->GetRoot().name != u"presentation")
        return refuse();
    m_relations = ReadRelations(m_main);
    if (const CXmlPart::Element* const size = main->Find(u"sldSz"))
        m_slideSize = QSizeF(size->attributes.value("cx"_L1).toDouble(), size->attributes.value("cy"_L1).toDouble())
            / s_unitsPerPoint;
    if (m_slideSize.isEmpty())
        return refuse();

    for (const auto& [id, relation] : m_relations)
        if (relation.type == u"notesMaster")
            m_notesMaster = relation.target;
    for (const CXmlPart::Element& element : main->GetElements()) {
        if (element.name != u"sldMasterId" || !m_blankLayout.isEmpty())
            continue;
        for (const auto& [id, relation] : ReadRelations(m_relations[GetRelationId(element)].target)) {
            if (relation.type != u"slideLayout")
                continue;
            const Result<CXmlPart> layout = Read(relation.target);
            const auto kind = layout ? layout->GetRoot().attributes.value("type"_L1).toString() : QString();
            if (kind == u"titleOnly" || m_titleLayout.isEmpty())
                m_titleLayout = relation.target;
            if (kind == u"blank" || m_blankLayout.isEmpty())
                m_blankLayout = relation.target;
        }
    }
    return m_blankLayout.isEmpty() ? refuse() : Result<>();
}

// What is added

QString CPresentationFile::TakeName(const QString& pattern)
{
    int& number = m_numbers[pattern];
    QString name;
    do
        name = pattern.arg(++number);
    while (FileExists(m_archive + u'/' + name));
    return name;
}

QString CPresentationFile::Relate(QString id, const Relation& relation)
{
    while (m_relations.contains(id)) // of an earlier run
        id += u'_';
    m_newRelations.emplace_back(id, relation);
    return id;
}

void CPresentationFile::Put(const QString& part, const QByteArray& content)
{
    const QString path = m_folder + u"/part%1"_s.arg(m_changes.size());
    if (m_outcome)
        m_outcome = ReplaceFile(path, content);
    m_changes.push_back({ContainedChange::Kind::Add, part, path});
}

void CPresentationFile::PutRelations(const QString& part, const std::vector<Relation>& relations)
{
    Put(RelationsOf(part), WriteRelations(relations));
}

QString CPresentationFile::AddPicture(const QString& jpeg)
{
    const QString part = TakeName(u"ppt/media/picture%1.jpeg"_s);
    m_changes.push_back({ContainedChange::Kind::Add, part, jpeg});
    return part;
}

void CPresentationFile::AddNotesMaster()
{
    m_notesMaster = TakeName(u"ppt/notesMasters/notesMaster%1.xml"_s);
    const QString theme = TakeName(u"ppt/theme/notesTheme%1.xml"_s);
    Put(m_notesMaster, Resource(u"notes.xml"_s));
    PutRelations(m_notesMaster, {{u"theme"_s, theme}});
    Put(theme, Resource(u"theme.xml"_s));
    m_types.emplace_back(m_notesMaster, s_slides + u"notesMaster+xml"_s);
    m_types.emplace_back(theme, s_themeType);
    m_notesId = Relate(u"orvNotes"_s, {u"notesMaster"_s, m_notesMaster});
}

void CPresentationFile::AddSlide(
    const QString& slide, Layout layout, std::vector<Relation> relations, const QString& notes)
{
    const QString part = TakeName(u"ppt/slides/slide%1.xml"_s);
    relations.insert(relations.begin(), {u"slideLayout"_s, layout == Layout::Title ? m_titleLayout : m_blankLayout});
    if (!notes.isEmpty()) {
        if (m_notesMaster.isEmpty())
            AddNotesMaster();
        const QString notesPart = TakeName(u"ppt/notesSlides/notesSlide%1.xml"_s);
        Put(notesPart, notes.toUtf8());
        PutRelations(notesPart, {{u"notesMaster"_s, m_notesMaster}, {u"slide"_s, part}});
        m_types.emplace_back(notesPart, s_slides + u"notesSlide+xml"_s);
        relations.push_back({u"notesSlide"_s, notesPart});
    }
    Put(part, slide.toUtf8());
    PutRelations(part, relations);
    m_types.emplace_back(part, s_slides + u"slide+xml"_s);
    m_slides.push_back(part);
}

QString CPresentationFile::GetTransition(int seconds)
{
    constexpr int msPerSecond = 1000;
    return u"<p:transition%1 advTm=\"%2\"><p:random/></p:transition>"_s.arg(s_names).arg(seconds * msPerSecond);
}

// Of a slide that was there: its own way of giving way to the next one goes.
Result<> CPresentationFile::SetTimes(const QString& slide, int seconds)
{
    Result<CXmlPart> part = Read(slide);
    if (!part)
        return tl::unexpected(part.error());
    const std::vector<CXmlPart::Element>& elements = part->GetElements();
    std::set<int> old;
    for (const CXmlPart::Element& element : elements) {
        if (element.name != u"transition")
            continue;
        const CXmlPart::Element* top = &element; // newer programs write it in two ways, in a frame
        while (top->parent > 0)
            top = &elements[size_t(top->parent)];
        if (top == &element || top->name == u"AlternateContent")
            old.insert(int(top - elements.data()));
    }
    for (const int index : old)
        part->Remove(elements[size_t(index)]);
    const CXmlPart::Element* before = part->Find(u"clrMapOvr");
    if (!before)
        before = part->Find(u"cSld");
    if (!before)
        return Failure("a slide has no content", EBADMSG);
    part->InsertAfter(*before, GetTransition(seconds));
    Put(slide, part->ToUtf8());
    return {};
}

// It fills the screen and runs by itself, again and again.
Result<> CPresentationFile::SetShow()
{
    const QString show = u"<p:showPr%1 loop=\"1\" useTimings=\"1\"><p:kiosk/><p:sldAll/></p:showPr>"_s.arg(s_names);
    for (const auto& [id, relation] : m_relations) {
        if (relation.type != u"presProps")
            continue;
        Result<CXmlPart> part = Read(relation.target);
        if (!part)
            return tl::unexpected(part.error());
        if (const CXmlPart::Element* const old = part->Find(u"showPr"))
            part->Remove(*old);
        const CXmlPart::Element* before = nullptr;
        for (const QStringView name : {u"htmlPubPr", u"webPr", u"prnPr"})
            if (const CXmlPart::Element* const found = part->Find(name))
                before = found;
        if (before)
            part->InsertAfter(*before, show);
        else
            part->InsertAtBegin(part->GetRoot(), show);
        Put(relation.target, part->ToUtf8());
        return {};
    }
    const QString part = TakeName(u"ppt/presProps%1.xml"_s);
    Put(part, u"<p:presentationPr%1>%2</p:presentationPr>"_s.arg(s_names, show).toUtf8());
    m_types.emplace_back(part, s_slides + u"presProps+xml"_s);
    Relate(u"orvShow"_s, {u"presProps"_s, part});
    return {};
}

Result<> CPresentationFile::Write(const QString& path, bool comesLast, int slideSeconds, const Progress& progress)
{
    Result<CXmlPart> main = Read(m_main), relations = Read(RelationsOf(m_main)), types = Read(s_types);
    for (const Result<CXmlPart>* const part : {&main, &relations, &types})
        if (!*part)
            return tl::unexpected(part->error());
    if (const Result<> set = SetShow(); !set)
        return set;

    // The slides and their order.
    constexpr int firstId = 256;
    std::set<int> taken;
    QStringList oldSlides;
    for (const CXmlPart::Element& element : main->GetElements())
        if (element.name == u"sldId") {
            taken.insert(element.attributes.value("id"_L1).toInt());
            oldSlides.append(m_relations[GetRelationId(element)].target);
        }
    QString added;
    int id = firstId;
    for (size_t i = 0; i < m_slides.size(); ++i, ++id) {
        while (taken.contains(id))
            ++id;
        const QString relation = Relate(u"orvSlide%1"_s.arg(id), {u"slide"_s, m_slides[i]});
        added += u"<p:sldId%1 id=\"%2\" r:id=\"%3\"/>"_s.arg(s_names).arg(id).arg(relation);
    }
    const auto insertList = [&main](std::initializer_list<QStringView> after, const QString& list) {
        for (const QStringView name : after)
            if (const CXmlPart::Element* const before = main->Find(name))
                return main->InsertAfter(*before, list);
    };
    if (!m_notesId.isEmpty())
        insertList({u"sldMasterIdLst"},
            u"<p:notesMasterIdLst%1><p:notesMasterId r:id=\"%2\"/></p:notesMasterIdLst>"_s.arg(s_names, m_notesId));
    if (const CXmlPart::Element* const list = main->Find(u"sldIdLst"); !list)
        insertList({u"handoutMasterIdLst", u"notesMasterIdLst", u"sldMasterIdLst"},
            u"<p:sldIdLst%1>%2</p:sldIdLst>"_s.arg(s_names, added));
    else if (comesLast)
        main->InsertAtEnd(*list, added);
    else
        main->InsertAtBegin(*list, added);
    for (const QString& slide : comesLast ? oldSlides : QStringList())
        if (const Result<> set = SetTimes(slide, slideSeconds); !set)
            return set;

    for (const auto& [name, relation] : m_newRelations)
        relations->InsertAtEnd(relations->GetRoot(), WriteRelation(name, relation));
    bool knowsJpeg = false;
    for (const CXmlPart::Element& element : types->GetElements()) {
        knowsJpeg |= element.attributes.value("Extension"_L1).compare(u"jpeg", Qt::CaseInsensitive) == 0;
        if (element.attributes.value("PartName"_L1) == u'/' + m_main) // a template becomes a presentation
            types->Remove(element);
    }
    if (!knowsJpeg)
        types->InsertAtBegin(types->GetRoot(),
            u"<Default xmlns=\"http://schemas.openxmlformats.org/package/2006/content-types\" Extension=\"jpeg\""
            " ContentType=\"image/jpeg\"/>"_s);
    m_types.emplace_back(m_main, s_mainType);
    for (const auto& [part, type] : m_types)
        types->InsertAtEnd(types->GetRoot(), WriteType(part, type));
    Put(m_main, main->ToUtf8());
    Put(RelationsOf(m_main), relations->ToUtf8());
    Put(s_types, types->ToUtf8());
    if (!m_outcome)
        return m_outcome;

    const auto tell
        = [&progress](uint64_t done, uint64_t total) { return progress(total ? double(done) / double(total) : 0); };
    const Result<> applied = CArchives::Get().Apply(m_archive, m_changes, tell);
    return applied ? CopyFile(m_archive, path, IfThere::Replace) : applied;
}
