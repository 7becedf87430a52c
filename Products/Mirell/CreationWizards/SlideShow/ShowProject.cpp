#include "Products/Mirell/CreationWizards/SlideShow/ShowProject.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/CXMLParser.h"
#include "Products/Mirell/CreationWizards/SlideShow/ShowFields.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr const char* KindNames[] = {"Slideshow", "Screensaver", "Flash"};
constexpr int LongestMs = 3'600'000;

class CFieldWriter {
public:
    CFieldWriter(CXMLNode& node, const QString& key)
        : m_node(node)
        , m_key(key)
    {
    }
    void operator()(int value) const { m_node.AddChildInt(m_key, value); }
    void operator()(ColorRef value) const
    {
        m_node.AddChildText(m_key, QString::number(uint32_t(value), 16).toUpper());
    }
    void operator()(const QString& value) const { m_node.AddChildText(m_key, value); }
    void operator()(const QStringList& value) const
    {
        if (value.isEmpty())
            return;
        CXMLNode* const list = m_node.AddChild(m_key);
        for (const QString& file : value)
            list->AddChildText(u"AudioFile"_s, file);
    }
    void operator()(const FontRecord& value) const
    {
        m_node.AddChildText(m_key, QString::fromLatin1(value.ToBytes().toHex().toUpper()));
    }

private:
    CXMLNode& m_node;
    const QString m_key;
};

// The number that a text begins with.
int ToNumber(const QString& text)
{
    return atoi(text.toLatin1().constData());
}

void Take(const CXMLNode& node, int& value)
{
    value = ToNumber(node.Text());
}
void Take(const CXMLNode& node, ColorRef& value)
{
    value = ColorRef(strtoul(node.Text().toLatin1().constData(), nullptr, 16));
}
void Take(const CXMLNode& node, QString& value)
{
    value = node.Text();
}
void Take(const CXMLNode& node, QStringList& value)
{
    value.clear();
    for (const CXMLNode* file : node.GetChildrenNamed(u"AudioFile"))
        value.append(file->Text());
}
void Take(const CXMLNode& node, FontRecord& value)
{
    const QByteArray text = node.Text().toLatin1();
    value = FontRecord::FromBytes(text.size() == 2 * FontRecord::Size ? QByteArray::fromHex(text) : QByteArray());
}

void ReadFields(const CXMLNode& node, std::span<const ShowField> fields, CGaldenoOptions& options)
{
    for (const ShowField& field : fields)
        if (const CXMLNode* const stored = node.FindChild(QString::fromLatin1(field.key)))
            std::visit([&](auto member) { Take(*stored, options.*member); }, field.member);
}

void WriteFields(CXMLNode& node, std::span<const ShowField> fields, const CGaldenoOptions& options)
{
    for (const ShowField& field : fields)
        std::visit(
            [&](auto member) { CFieldWriter(node, QString::fromLatin1(field.key))(options.*member); }, field.member);
}

constexpr const char* BackgroundKeys[] = {"BGColorR", "BGColorG", "BGColorB"};

void ReadFlash(const CXMLNode& node, CGaldenoOptions& options)
{
    const CGaldenoOptions before = options;
    ReadFields(node, FlashFields, options);
    const auto keep = [&](int CGaldenoOptions::*member, int least) {
        if (options.*member < least)
            options.*member = before.*member;
    };
    for (const auto member :
        {&CGaldenoOptions::transitionSeconds, &CGaldenoOptions::delaySeconds, &CGaldenoOptions::framesPerSecond})
        keep(member, 1);
    keep(&CGaldenoOptions::flashWidth, 2);
    keep(&CGaldenoOptions::flashHeight, 2);
    uint32_t colour = 0;
    for (const char* key : BackgroundKeys) {
        const CXMLNode* const stored = node.FindChild(QString::fromLatin1(key));
        if (!stored)
            return;
        colour = colour << 8 | (uint32_t(ToNumber(stored->Text())) & 0xFF);
    }
    options.flashBackground = colour;
}

} // namespace

Result<> SaveShowProject(const QString& path, const ShowProject& project)
{
    const bool isFlash = project.options.kind == ShowKind::Flash;
    CXMLParser document;
    document.CreateDocument();
    CXMLNode& root = *document.GetRoot()->AddChild(u"MiniGaldeno"_s);
    root.AddChildText(u"Type"_s, QString::fromLatin1(KindNames[size_t(project.options.kind)]));
    root.AddChildText(u"Version"_s, u"1.0.0"_s);
    CXMLNode& options = *root.AddChild(u"Options"_s);
    if (isFlash) {
        WriteFields(options, FlashFields, project.options);
        for (int shift = 16; const char* key : BackgroundKeys) {
            options.AddChildInt(QString::fromLatin1(key), int(project.options.flashBackground >> shift & 0xFF));
            shift -= 8;
        }
    } else
        WriteFields(options, ShowFields, project.options);

    CXMLNode& files = *root.AddChild(u"Files"_s);
    for (const CGaldenoFile& slide : project.slides) {
        CXMLNode& file = *files.AddChild(u"File"_s);
        file.AddChildText(u"Filename"_s, slide.entry->GetPath());
        file.AddChildInt(u"SlideDuration"_s, slide.slideMs);
        file.AddChildInt(u"Transition"_s, slide.transition);
        if (!slide.transitionName.isEmpty())
            file.AddChildText(u"TransitionName"_s, slide.transitionName);
        file.AddChildInt(u"TransitionDuration"_s, slide.transitionMs);
        if (!slide.caption.isEmpty())
            file.AddChildText(u"Caption"_s, slide.caption);
        if (isFlash)
            continue;
        file.AddChildInt(u"AudioMode"_s, int(slide.audio));
        if (!slide.audioFile.isEmpty())
            file.AddChildText(u"AudioFile"_s, slide.audioFile);
    }
    return ReplaceFile(path, document.ToUtf8());
}

Result<LoadedProject> LoadShowProject(const QString& path, const CGaldenoOptions& options, CDataManager& data)
{
    const Result<QByteArray> bytes = ReadWholeFile(path);
    if (!bytes)
        return tl::unexpected(bytes.error());
    CXMLParser document;
    if (!document.ParseUtf8(*bytes))
        return Failure("no project");
    const CXMLNode* const top = document.GetRoot();
    const CXMLNode* const root = top->Name() == u"MiniGaldeno" ? top : top->FindChild(u"MiniGaldeno");
    const auto find = [&](QStringView name) { return root ? root->FindChild(name) : nullptr; };
    const CXMLNode *const kind = find(u"Type"), *const version = find(u"Version"), *const fields = find(u"Options"),
                          *const files = find(u"Files");
    if (!kind || !version || !fields || !files || version->Text() != u"1.0.0")
        return Failure("no project of this version");

    LoadedProject loaded{{options, {}}};
    for (size_t i = 0; i < std::size(KindNames); ++i)
        if (kind->Text() == QLatin1String(KindNames[i]))
            loaded.project.options.kind = ShowKind(i);
    ReadFields(*fields, ShowFields, loaded.project.options);
    ReadFlash(*fields, loaded.project.options);
    if (const CXMLNode* const single = fields->FindChild(u"AudioFile"); single && !fields->FindChild(u"AudioFiles"))
        loaded.project.options.audioFiles = {single->Text()};

    for (const auto& file : files->GetChildren()) {
        QString name;
        file->GetChildText(u"Filename", name);
        const DirEntryRefCountPtr entry = name.isEmpty() ? DirEntryRefCountPtr() : data.GetEntryForPath(name);
        if (!entry || !entry->Exists(true)) {
            ++loaded.missing;
            continue;
        }
        CGaldenoFile slide{.entry = entry, .audio = SlideAudio::File};
        const auto number = [&](QStringView key, int& value) {
            if (const CXMLNode* const stored = file->FindChild(key))
                value = ToNumber(stored->Text());
        };
        int audio = 0;
        number(u"SlideDuration", slide.slideMs);
        number(u"Transition", slide.transition);
        number(u"TransitionDuration", slide.transitionMs);
        for (int* const time : {&slide.slideMs, &slide.transitionMs})
            *time = std::clamp(*time, 0, LongestMs); // others would add up to anything
        number(u"AudioMode", audio);
        slide.audio = audio == 0 ? SlideAudio::File : audio == 1 ? SlideAudio::OfPicture : SlideAudio::None;
        file->GetChildText(u"TransitionName", slide.transitionName);
        file->GetChildText(u"Caption", slide.caption);
        file->GetChildText(u"AudioFile", slide.audioFile);
        if (!slide.audioFile.isEmpty() && !FileExists(slide.audioFile)) {
            slide.audio = SlideAudio::File;
            slide.audioFile.clear();
            ++loaded.missing;
        }
        loaded.project.slides.push_back(slide);
    }
    return loaded;
}
