#include "Products/Mirell/Baskets/CImageBasketGroup.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Baskets/BasketFile.h"
#include "Products/Mirell/Shell/IApplication.h"

#include <QApplication>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_writeDelayMs = 400;
constexpr uint32_t s_usualMost = 5, s_limit = 50;
constexpr auto s_extension = ".basket"_L1;

orv::RegKey Key()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\Image Basket Group"_s};
}

int ReadMost()
{
    const uint32_t most = Key().GetDWORD(u"MaxNumberBaskets"_s, s_usualMost);
    if (most > s_limit)
        static_cast<void>(Key().SetDWORD(u"MaxNumberBaskets"_s, s_limit));
    return static_cast<int>(std::min(most, s_limit));
}

QString PathOf(const QString& folder, int number)
{
    return u"%1/%2%3"_s.arg(folder).arg(number, 3, 10, QChar(u'0')).arg(s_extension);
}

// What became of one basket, for a worker: all that its file needs, or nothing when the basket was deleted.
struct Change {
    int number;
    std::optional<QString> title;
    CDirRefTable items;
};

// Answers what went wrong, for the person.
QString WriteOut(const QString& folder, const Change& change)
{
    const QString path = PathOf(folder, change.number);
    if (!change.title) {
        if (orv::FileExists(path) && !orv::MoveToTrash(path) && !orv::DeleteFile(path))
            return Str(221010, "A deleted basket may come back at the next start");
        return {};
    }
    BasketFile basket{*change.title, {}};
    for (const DirEntryRefCountPtr& entry : change.items)
        if (!CPrivateFolderRoot::IsPrivate(*entry)) // whose names nobody finds here
            basket.paths.append(entry->GetPath());
    const QByteArray text = WriteBasket(basket);
    if (const auto old = orv::ReadWholeFile(path); old && *old == text)
        return {};
    orv::Result<> done = orv::CreateFolders(folder);
    if (done)
        done = orv::ReplaceFile(path, text);
    return done
        ? QString()
        : Str(221011, "The basket “%1” can't be saved").arg(basket.title, QString::fromStdString(done.error().message));
}

// Its folder is there without it. A drive that isn't mounted may leave an empty folder behind.
bool IsGone(const IDirEntry& entry)
{
    const QString path = entry.GetPath(), mountPoint = orv::FindMountPoint(path);
    const auto isDriveMissing
        = [&](QLatin1StringView drives) { return path.startsWith(drives) && !mountPoint.startsWith(drives); };
    return !entry.Exists(true) && orv::IsFolder(path.section(u'/', 0, -2)) && !isDriveMissing("/media/"_L1)
        && !isDriveMissing("/run/media/"_L1) && !isDriveMissing("/mnt/"_L1);
}

} // namespace

CImageBasketGroup::CImageBasketGroup(IApplication& application)
    : CImageBasketGroup(application.GetDataManager(), orv::LocalDataPath(u"Orv Systems/Baskets/250Hemlar"_s))
{
    connect(this, &CImageBasketGroup::Failed, this,
        [](const QString& text) { MirellMessageBox(QApplication::activeWindow(), text); });
}

CImageBasketGroup::CImageBasketGroup(CDataManager& data, QString folder)
    : m_data(data)
    , m_folder(std::move(folder))
    , m_most(ReadMost())
{
    m_writers.Start(u"Read the baskets"_s,
        [this, port = m_port](auto&) { port.Post([this, reading = Read(m_folder, m_data)] { OnRead(reading); }); });
}

CImageBasketGroup::~CImageBasketGroup()
{
    m_port.Close();
    m_lookers.QuitAll(true);
    m_writers.QuitAll(true);
    for (const Basket& basket : m_baskets) // an entry may have another path since
        m_changed.insert(basket.number);
    Write(true);
}

// Files

CImageBasketGroup::Reading CImageBasketGroup::Read(const QString& folder, CDataManager& data)
{
    Reading reading;
    orv::CFolderReader files(folder);
    while (files.Next()) {
        const QString name = files.Name();
        bool isNumber = false;
        const int number = name.chopped(std::min(name.size(), s_extension.size())).toInt(&isNumber);
        if (!name.endsWith(s_extension) || !isNumber || number <= 0)
            continue;
        reading.lastNumber = std::max(reading.lastNumber, number);
        const auto text = orv::ReadWholeFile(folder + u'/' + name);
        const auto basket = text ? ReadBasket(*text) : orv::Result<BasketFile>(orv::Failure(text.error().message));
        if (!basket) {
            reading.failures << Str(221012, "The basket in “%1” can't be read")
                                    .arg(folder + u'/' + name, QString::fromStdString(basket.error().message));
            continue;
        }
        Basket& read = reading.baskets.emplace_back(Basket{number, basket->title});
        for (const QString& path : basket->paths)
            read.items.Add(data.GetEntryForPath(path));
    }
    std::ranges::sort(reading.baskets, {}, &Basket::number);
    return reading;
}

void CImageBasketGroup::OnRead(Reading reading)
{
    m_baskets = std::move(reading.baskets);
    m_lastNumber = reading.lastNumber;
    for (Basket& basket : m_baskets)
        if (basket.title.isEmpty())
            basket.title = Str(32556, "Picture basket");
    if (m_baskets.empty())
        m_baskets.push_back({++m_lastNumber, Str(32556, "Picture basket")});
    m_active = std::clamp(static_cast<int>(Key().GetDWORD(u"ActiveBasket"_s, 0)), 0, GetCount() - 1);
    Q_EMIT BasketsChanged();
    if (!reading.failures.isEmpty())
        Q_EMIT Failed(reading.failures.join(u'\n'));
}

void CImageBasketGroup::Changed(int number)
{
    m_changed.insert(number);
    m_writeDelay.start(s_writeDelayMs, this);
}

void CImageBasketGroup::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_writeDelay.timerId() && !m_isWriting) { // else it comes again
        m_writeDelay.stop();
        Write(false);
    }
}

void CImageBasketGroup::Write(bool waits)
{
    std::vector<Change> changes;
    for (const int number : std::exchange(m_changed, {})) {
        const auto basket = std::ranges::find(m_baskets, number, &Basket::number);
        if (basket == m_baskets.end())
            changes.push_back({number, {}, {}});
        else
            changes.push_back({number, basket->title, basket->items});
    }
    const auto writeAll = [changes, folder = m_folder] {
        QStringList failures;
        for (const Change& change : changes)
            if (const QString failure = WriteOut(folder, change); !failure.isEmpty())
                failures << failure;
        return failures;
    };
    if (waits) {
        for (const QString& failure : writeAll())
            qWarning("%s", qPrintable(failure));
        return;
    }
    m_isWriting = true;
    m_writers.Start(u"Write the baskets"_s, [this, port = m_port, writeAll](auto&) {
        port.Post([this, failures = writeAll()] {
            m_isWriting = false;
            if (!failures.isEmpty())
                Q_EMIT Failed(failures.join(u'\n'));
        });
    });
}

// Baskets

void CImageBasketGroup::SetActive(int basket)
{
    if (basket < 0 || basket >= GetCount() || basket == m_active)
        return;
    m_active = basket;
    m_missing = {};
    KeepActive();
    Q_EMIT BasketsChanged();
}

void CImageBasketGroup::KeepActive() const
{
    static_cast<void>(Key().SetDWORD(u"ActiveBasket"_s, static_cast<uint32_t>(m_active)));
}

QString CImageBasketGroup::GetFreeTitle() const
{
    QString title = Str(32556, "Picture basket");
    for (int number = 2; std::ranges::count(m_baskets, title, &Basket::title) > 0; ++number)
        title = u"%1 %2"_s.arg(Str(32556, "Picture basket")).arg(number);
    return title;
}

void CImageBasketGroup::NewBasket()
{
    if (!CanAddBasket())
        return;
    m_baskets.push_back({++m_lastNumber, GetFreeTitle()});
    Changed(m_lastNumber);
    SetActive(GetCount() - 1);
}

void CImageBasketGroup::Rename(int basket, const QString& title)
{
    Basket& renamed = m_baskets[static_cast<size_t>(basket)];
    if (const QString name = title.simplified(); !name.isEmpty() && name != renamed.title) {
        renamed.title = name;
        Changed(renamed.number);
        Q_EMIT BasketsChanged();
    }
}

void CImageBasketGroup::Delete(int basket)
{
    const int number = m_baskets[static_cast<size_t>(basket)].number;
    m_baskets.erase(m_baskets.begin() + basket);
    Changed(number);
    if (m_baskets.empty())
        m_baskets.push_back({++m_lastNumber, Str(32556, "Picture basket")});
    m_active = std::clamp(m_active > basket ? m_active - 1 : m_active, 0, GetCount() - 1);
    m_missing = {};
    KeepActive();
    Q_EMIT BasketsChanged();
}

// Their pictures

void CImageBasketGroup::SetItems(int basket, const CDirRefTable& items)
{
    Basket& changed = m_baskets[static_cast<size_t>(basket)];
    changed.items = items;
    Changed(changed.number);
    Q_EMIT ItemsChanged(basket);
}

void CImageBasketGroup::Add(const CDirRefTable& entries)
{
    if (m_active < 0)
        return;
    CDirRefTable items = GetItems(m_active);
    if (!items.MergeNew(entries.Filter(Takes)).IsEmpty())
        SetItems(m_active, items);
}

void CImageBasketGroup::Remove(const CDirRefTable& entries)
{
    if (m_active < 0)
        return;
    CDirRefTable items = GetItems(m_active);
    items.RemoveEntries(entries);
    if (items.GetCount() != GetItems(m_active).GetCount())
        SetItems(m_active, items);
}

bool CImageBasketGroup::Contains(const DirEntryRefCountPtr& entry) const
{
    return m_active >= 0 && GetItems(m_active).Find(entry) >= 0;
}

bool CImageBasketGroup::Takes(const IDirEntry& entry)
{
    return entry.IsImage() && !entry.IsFolder() && !entry.IsArchive();
}

// News

void CImageBasketGroup::RemoveFromAll(const CDirRefTable& entries)
{
    for (int basket = 0; basket < GetCount(); ++basket) {
        CDirRefTable items = GetItems(basket);
        items.RemoveEntries(entries);
        if (items.GetCount() != GetItems(basket).GetCount())
            SetItems(basket, items);
    }
}

// People deleted them. What was only moved, or replaced by another file, is still there.
void CImageBasketGroup::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    m_lookers.Start(u"Look what was deleted"_s, [this, port = m_port, entries = CDirRefTable(entries)](auto&) mutable {
        entries.RemoveIf([](const DirEntryRefCountPtr& entry) { return entry->Exists(true); });
        if (!entries.IsEmpty())
            port.Post([this, entries] { RemoveFromAll(entries); });
    });
}

void CImageBasketGroup::OnDirEntrySwapped(const DirEntryRefCountPtr& old, const DirEntryRefCountPtr& by)
{
    for (int basket = 0; basket < GetCount(); ++basket)
        if (const int index = GetItems(basket).Find(old); index >= 0 && old != by) {
            CDirRefTable items = GetItems(basket);
            if (items.Find(by) >= 0)
                items.RemoveAt(index);
            else
                items.SetAt(index, by);
            SetItems(basket, items);
        }
}

void CImageBasketGroup::OnDirEntryRenamed(const DirEntryRefCountPtr& /*entry*/)
{
    for (const Basket& basket : m_baskets) // it may be a folder that holds some
        if (!basket.items.IsEmpty())
            Changed(basket.number);
}

void CImageBasketGroup::OnVolumeChanged(const orv::Volume& /*volume*/, bool /*isThere*/)
{
    LookForMissing();
}

void CImageBasketGroup::LookForMissing()
{
    if (m_active < 0)
        return;
    m_lookers.QuitAll(false);
    m_lookers.Start(u"Look for missing pictures"_s, [this, port = m_port, items = GetItems(m_active)](auto& quit) {
        Missing missing;
        for (const DirEntryRefCountPtr& entry : items) {
            if (quit.IsQuitRequested())
                return;
            if (!entry->Exists(true))
                ++(IsGone(*entry) ? missing.gone : missing.away);
        }
        port.Post([this, missing, stop = quit.GetStopToken()] {
            if (stop.stop_requested())
                return;
            m_missing = missing;
            Q_EMIT MissingChanged();
        });
    });
}

void CImageBasketGroup::RemoveGone()
{
    m_lookers.Start(u"Look for missing pictures"_s, [this, port = m_port, gone = GetItems(m_active)](auto&) mutable {
        gone.RemoveIf([](const DirEntryRefCountPtr& entry) { return !IsGone(*entry); });
        port.Post([this, gone] {
            Remove(gone);
            LookForMissing();
        });
    });
}
