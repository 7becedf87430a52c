#include "Products/Mirell/Burn/Model/CBurnBasket.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/Shell/IApplication.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr uint64_t BlockSize = 2048;
constexpr qsizetype LongestName = 240; // room for a number; file systems have 255 bytes
constexpr int DeepestFolder = 32;

// What every system can read.
QString MakeDiscFileName(QString name)
{
    name = orv::ToDisplayName(name);
    for (const QChar forbidden : u"/\\:*?\"<>|\n\r\t"_s)
        name.replace(forbidden, u'_');
    while (name.toUtf8().size() > LongestName) {
        const QString extension = orv::GetExtension(name);
        const qsizetype end = extension.isEmpty() ? name.size() : name.size() - extension.size() - 1;
        name.remove(std::max<qsizetype>(end - 1, 0), 1);
    }
    return name.isEmpty() ? u"_"_s : name;
}

struct Listing {
    BurnFolder top{};
    std::set<QString> read{}; // the folders here of which all was listed
};

void Collect(const DirEntryRefCountPtr& folder, BurnFolder& into, std::set<QString>& read, const std::stop_token& quit,
    int depth = 0)
{
    CDirRefTable children;
    const bool isWhole = depth <= DeepestFolder && !orv::StaysSilent(folder->GetPath(), quit)
        && folder->EnumerateChildren(children, [&](auto&) { return !quit.stop_requested(); })
        && !(children.IsEmpty() && orv::IsDiskAway(folder->GetPath()));
    (isWhole ? read : into.unread).insert(folder->GetPath());
    for (const DirEntryRefCountPtr& child : children) {
        if (quit.stop_requested())
            return;
        if (child->IsFolder() && !child->IsLink()) {
            if (!child->IsHidden()) {
                into.folders.push_back({.name = child->GetName()});
                Collect(child, into.folders.back(), read, quit, depth + 1);
            }
        } else if (!child->IsFolder() && CBurnBasket::Takes(*child) && !child->IsXmpFile()) {
            into.files.push_back({child->GetName(), child}); // sidecars come with their pictures
        }
    }
}

// Wherever they are by now: people move and rename the basket's folders. Nor are those missed that have gone from one.
void ForgetUnread(BurnFolder& folder, const std::set<QString>& read)
{
    std::erase_if(folder.unread,
        [&](const QString& path) { return read.contains(path) || read.contains(orv::GetParentPath(path)); });
    for (BurnFolder& below : folder.folders)
        ForgetUnread(below, read);
}

void Write(const BurnFolder& folder, orv::CXMLNode& node)
{
    const auto toAddress = [](const QString& path) { return QString::fromLatin1(ToUrl(path).toEncoded()); };
    for (const BurnFile& file : folder.files) {
        orv::CXMLNode* const child = node.AddChild(u"File"_s);
        child->AddChildBase64(u"Name"_s, file.name);
        child->AddChildText(u"Address"_s, toAddress(file.entry->GetPath()));
    }
    for (const QString& path : folder.unread)
        node.AddChildText(u"Unread"_s, toAddress(path));
    for (const BurnFolder& below : folder.folders) {
        orv::CXMLNode* const child = node.AddChild(u"Folder"_s);
        child->AddChildBase64(u"Name"_s, below.name);
        Write(below, *child);
    }
}

} // namespace

uint64_t GetDiscBytes(DiscSize size)
{
    constexpr uint64_t bytes[]
        = {681'984'000, 737'280'000, 4'700'372'992, 8'543'666'176, 25'025'314'816, 50'050'629'632};
    return bytes[static_cast<int>(size)];
}

QString GetDiscSizeName(DiscSize size)
{
    constexpr int names[] = {orv::TextId(227800, "CD, 650 MB"), orv::TextId(227801, "CD, 700 MB"),
        orv::TextId(227802, "DVD, 4.7 GB"), orv::TextId(227803, "DVD, 8.5 GB"), orv::TextId(227804, "Blu-ray, 25 GB"),
        orv::TextId(227805, "Blu-ray, 50 GB")};
    return Str(names[static_cast<int>(size)]);
}

// ---- a folder

BurnFolder* BurnFolder::Find(int folderID)
{
    if (id == folderID)
        return this;
    for (BurnFolder& folder : folders)
        if (BurnFolder* const found = folder.Find(folderID))
            return found;
    return nullptr;
}

BurnFolder* BurnFolder::FindParent(int folderID)
{
    for (BurnFolder& folder : folders) {
        if (folder.id == folderID)
            return this;
        if (BurnFolder* const found = folder.FindParent(folderID))
            return found;
    }
    return nullptr;
}

QString BurnFolder::MakeFreeName(const QString& wanted) const
{
    return orv::MakeUniqueName(MakeDiscFileName(wanted), u'_', [this](const QString& name) {
        const auto isSame = [&](const auto& each) { return each.name.compare(name, Qt::CaseInsensitive) == 0; };
        return std::ranges::none_of(files, isSame) && std::ranges::none_of(folders, isSame);
    });
}

void BurnFolder::ForEachFile(
    const std::function<void(const BurnFile&, const QString&)>& call, const QString& above) const
{
    for (const BurnFile& file : files)
        call(file, above + file.name);
    for (const BurnFolder& folder : folders)
        folder.ForEachFile(call, above + folder.name + u'/');
}

// ---- the basket

CBurnBasket::CBurnBasket(IApplication& application)
    : CBurnBasket(application.GetDataManager())
{
}

CBurnBasket::CBurnBasket(CDataManager& data)
    : m_data(data)
{
}

CBurnBasket::~CBurnBasket()
{
    m_port.Close();
    m_counters.QuitAll(true);
    m_listers.QuitAll(true);
}

const BurnFolder& CBurnBasket::GetFolder(int id) const
{
    const BurnFolder* const folder = const_cast<BurnFolder&>(m_root).Find(id);
    return folder ? *folder : m_root;
}

bool CBurnBasket::Contains(const DirEntryRefCountPtr& entry) const
{
    bool contains = false;
    m_root.ForEachFile([&](const BurnFile& file, const QString&) { contains |= file.entry == entry; });
    return contains;
}

bool CBurnBasket::Takes(const IDirEntry& entry)
{
    return entry.GetKind() == EntryKind::Item && !entry.IsVolumeRoot();
}

void CBurnBasket::AddFile(BurnFolder& folder, const DirEntryRefCountPtr& entry, const QString& name)
{
    if (std::ranges::none_of(folder.files, [&](const BurnFile& file) { return file.entry == entry; }))
        folder.files.push_back({folder.MakeFreeName(name), entry});
}

void CBurnBasket::Merge(BurnFolder& into, const BurnFolder& from)
{
    for (const BurnFile& file : from.files)
        AddFile(into, file.entry, file.name);
    for (const BurnFolder& folder : from.folders) {
        auto same = std::ranges::find_if(into.folders,
            [&](const BurnFolder& each) { return each.name.compare(folder.name, Qt::CaseInsensitive) == 0; });
        if (same == into.folders.end())
            same = into.folders.insert(same, {.id = ++m_lastID, .name = into.MakeFreeName(folder.name)});
        same->unread.insert(folder.unread.begin(), folder.unread.end());
        Merge(*same, folder);
    }
}

void CBurnBasket::Add(int folderID, const CDirRefTable& entries)
{
    BurnFolder* const folder = m_root.Find(folderID);
    CDirRefTable folders;
    bool isChanged = false;
    for (const DirEntryRefCountPtr& entry : entries) {
        if (!Takes(*entry) && !entry->IsVolumeRoot())
            continue;
        if (entry->IsFolder()) {
            folders.Add(entry);
        } else {
            AddFile(folder ? *folder : m_root, entry, entry->GetName());
            isChanged = true;
        }
    }
    if (isChanged)
        OnChanged();
    if (folders.IsEmpty())
        return;
    const auto list = [this, port = m_port, folders, folderID](auto& quit) {
        const auto listed = std::make_shared<Listing>();
        for (const DirEntryRefCountPtr& entry : folders) {
            listed->top.folders.push_back({.name = entry->GetName()});
            Collect(entry, listed->top.folders.back(), listed->read, quit.GetStopToken());
        }
        port.Post([this, listed, folderID, stop = quit.GetStopToken()] {
            if (stop.stop_requested())
                return;
            --m_listings;
            ForgetUnread(m_root, listed->read);
            BurnFolder* const target = m_root.Find(folderID);
            Merge(target ? *target : m_root, listed->top);
            OnChanged();
        });
    };
    if (m_listers.Start(u"Folders for the burn basket"_s, list) != 0) {
        ++m_listings;
        Q_EMIT Changed();
    }
}

void CBurnBasket::SetFiles(int folderID, const CDirRefTable& entries)
{
    BurnFolder* const folder = m_root.Find(folderID);
    if (!folder)
        return;
    const std::vector<BurnFile> old = std::exchange(folder->files, {});
    for (const DirEntryRefCountPtr& entry : entries) {
        const auto known = std::ranges::find(old, entry, &BurnFile::entry);
        AddFile(*folder, entry, known == old.end() ? entry->GetName() : known->name);
    }
    OnChanged();
}

int CBurnBasket::MakeFolder(int parentID, const QString& name)
{
    BurnFolder* const parent = m_root.Find(parentID);
    BurnFolder& above = parent ? *parent : m_root;
    above.folders.push_back({.id = ++m_lastID, .name = above.MakeFreeName(name)});
    const int id = m_lastID;
    OnChanged();
    return id;
}

bool CBurnBasket::Rename(int folderID, const QString& name)
{
    BurnFolder* const parent = m_root.FindParent(folderID);
    BurnFolder* const folder = m_root.Find(folderID);
    if (!parent || !folder || name.trimmed().isEmpty())
        return false;
    const QString old = std::exchange(folder->name, QString()), wanted = MakeDiscFileName(name.trimmed());
    const bool isFree = parent->MakeFreeName(wanted) == wanted;
    folder->name = isFree ? wanted : old;
    if (isFree && wanted != old)
        OnChanged();
    return isFree;
}

bool CBurnBasket::RenameFile(int folderID, const DirEntryRefCountPtr& entry, const QString& name)
{
    BurnFolder* const folder = m_root.Find(folderID);
    const auto file
        = folder ? std::ranges::find(folder->files, entry, &BurnFile::entry) : std::vector<BurnFile>::iterator();
    if (!folder || file == folder->files.end() || name.trimmed().isEmpty())
        return false;
    const QString old = std::exchange(file->name, QString()), wanted = MakeDiscFileName(name.trimmed());
    const bool isFree = folder->MakeFreeName(wanted) == wanted;
    file->name = isFree ? wanted : old;
    if (isFree && wanted != old)
        OnChanged();
    return isFree;
}

void CBurnBasket::MoveFolder(int folderID, int parentID)
{
    BurnFolder* const from = m_root.FindParent(folderID);
    BurnFolder* const moved = m_root.Find(folderID);
    if (!from || !moved || moved->Find(parentID) || from->id == parentID || !m_root.Find(parentID))
        return; // not into itself
    BurnFolder folder = std::move(*moved);
    std::erase_if(from->folders, [&](const BurnFolder& each) { return &each == moved; });
    BurnFolder& target = *m_root.Find(parentID); // found anew: the folders have moved up
    folder.name = target.MakeFreeName(folder.name);
    target.folders.push_back(std::move(folder));
    OnChanged();
}

void CBurnBasket::RemoveFolder(int folderID)
{
    if (BurnFolder* const parent = m_root.FindParent(folderID)) {
        std::erase_if(parent->folders, [&](const BurnFolder& each) { return each.id == folderID; });
        OnChanged();
    }
}

void CBurnBasket::Remove(const CDirRefTable& entries)
{
    size_t removed = 0;
    const std::function<void(BurnFolder&)> removeFrom = [&](BurnFolder& folder) {
        removed += std::erase_if(folder.files, [&](const BurnFile& file) { return entries.Find(file.entry) >= 0; });
        std::ranges::for_each(folder.folders, removeFrom);
    };
    removeFrom(m_root);
    if (removed > 0)
        OnChanged();
}

void CBurnBasket::Forget(const std::function<bool(const DirEntryRefCountPtr&)>& goes)
{
    const std::function<size_t(BurnFolder&)> forget = [&](BurnFolder& folder) {
        size_t count = std::erase_if(folder.files, [&](const BurnFile& file) { return goes(file.entry); });
        for (auto below = folder.folders.begin(); below != folder.folders.end();) {
            const size_t gone = forget(*below);
            count += gone;
            below = gone > 0 && below->IsEmpty() ? folder.folders.erase(below) : std::next(below);
        }
        return count;
    };
    if (forget(m_root) > 0)
        OnChanged();
}

void CBurnBasket::Empty()
{
    m_listers.QuitAll(false);
    m_listings = 0; // a dead drive may hold one for long
    m_root = {};
    OnChanged();
    m_isSaved = true;
}

void CBurnBasket::SetDiscSize(DiscSize size)
{
    if (std::exchange(m_discSize, size) != size)
        Q_EMIT SizeChanged();
}

// ---- its size

void CBurnBasket::OnChanged()
{
    m_isSaved = false;
    Q_EMIT Changed();
    CDirRefTable files;
    m_root.ForEachFile([&](const BurnFile& file, const QString&) { files.Add(file.entry); });
    m_counters.QuitAll(false);
    m_counters.Start(u"Size of the burn basket"_s, [this, port = m_port, files](auto& quit) {
        uint64_t bytes = 0;
        for (const DirEntryRefCountPtr& file : files) {
            if (quit.IsQuitRequested())
                return;
            const auto size = static_cast<uint64_t>(file->GetFileSize(LoadMode::CatalogOrFile).value_or(0));
            bytes += (size + BlockSize - 1) / BlockSize * BlockSize;
        }
        port.Post([this, bytes, count = files.GetCount(), stop = quit.GetStopToken()] {
            if (stop.stop_requested())
                return;
            m_bytes = bytes;
            m_fileCount = count;
            Q_EMIT SizeChanged();
        });
    });
}

// ---- on disk

QByteArray CBurnBasket::ToXml() const
{
    orv::CXMLParser document;
    document.CreateDocument();
    orv::CXMLNode* const top = document.GetRoot()->AddChild(u"BurnBasket"_s);
    top->SetVersionAttribute(1, 0);
    top->AddChildInt(u"DiscSize"_s, static_cast<int32_t>(m_discSize));
    Write(m_root, *top);
    return document.ToUtf8();
}

bool CBurnBasket::FromXml(const QByteArray& text)
{
    orv::CXMLParser document;
    uint32_t major = 0, minor = 0;
    orv::CXMLNode* const top
        = document.ParseUtf8(text) && document.GetRoot() ? document.GetRoot()->FindChild(u"BurnBasket") : nullptr;
    if (!top || !top->CheckVersion(1, major, minor))
        return false;
    BurnFolder root;
    int lastID = 0;
    const auto toPath
        = [](const QString& address) { return FromUrl(QUrl::fromEncoded(address.toLatin1(), QUrl::StrictMode)); };
    const std::function<bool(const orv::CXMLNode&, BurnFolder&)> read
        = [&](const orv::CXMLNode& node, BurnFolder& folder) {
              for (const orv::CXMLNode* const child : node.GetChildrenNamed(u"File")) {
                  QString name, address;
                  const QString path = child->GetChildBase64(u"Name", name) && child->GetChildText(u"Address", address)
                      ? toPath(address)
                      : QString();
                  const DirEntryRefCountPtr entry = m_data.GetEntryForPath(path);
                  if (!entry)
                      return false;
                  folder.files.push_back({folder.MakeFreeName(name), entry});
              }
              for (const orv::CXMLNode* const child : node.GetChildrenNamed(u"Unread"))
                  folder.unread.insert(toPath(child->Text()));
              for (const orv::CXMLNode* const child : node.GetChildrenNamed(u"Folder")) {
                  QString name;
                  if (!child->GetChildBase64(u"Name", name))
                      return false;
                  folder.folders.push_back({.id = ++lastID, .name = folder.MakeFreeName(name)});
                  if (!read(*child, folder.folders.back()))
                      return false;
              }
              return true;
          };
    if (!read(*top, root))
        return false;
    int32_t size = static_cast<int32_t>(m_discSize);
    top->GetChildInt(u"DiscSize", size);
    m_discSize = static_cast<DiscSize>(std::clamp(size, 0, static_cast<int32_t>(DiscSize::BluRay50)));
    Empty(); // of what is still on its way, too
    m_root = std::move(root);
    m_lastID = lastID;
    OnChanged();
    m_isSaved = true;
    return true;
}

// ---- news

// The private folder was closed. What else was deleted is told when the disc is burned.
void CBurnBasket::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    Forget([&](const DirEntryRefCountPtr& entry) {
        return CPrivateFolderRoot::IsPrivate(*entry) && entries.Find(entry) >= 0;
    });
}

void CBurnBasket::OnDirEntryRenamed(const DirEntryRefCountPtr& /*entry*/)
{
    m_isSaved = m_isSaved && IsEmpty(); // the saved list has its old path
}

void CBurnBasket::OnDirEntrySwapped(const DirEntryRefCountPtr& old, const DirEntryRefCountPtr& by)
{
    bool isChanged = false;
    const std::function<void(BurnFolder&)> swapIn = [&](BurnFolder& folder) {
        for (BurnFile& file : folder.files)
            if (file.entry == old && old != by) {
                file.entry = by;
                isChanged = true;
            }
        std::ranges::for_each(folder.folders, swapIn);
    };
    swapIn(m_root);
    if (isChanged)
        OnChanged();
}
