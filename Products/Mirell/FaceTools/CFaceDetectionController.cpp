#include "Products/Mirell/FaceTools/CFaceDetectionController.h"

#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Faces/FaceImages.h"
#include "Common/PImage/ToQImage.h"
#include "Products/Mirell/FaceTools/FaceNaming.h"

using namespace Qt::StringLiterals;

FaceID CFaceDetectionController::Picture::ToStored(FaceID id) const
{
    const auto its = drawn.find(id);
    return its == drawn.end() ? id : its->second;
}

FaceID CFaceDetectionController::Picture::ToShown(FaceID id) const
{
    const auto its = std::ranges::find(drawn, id, [](const auto& pair) { return pair.second; });
    return its == drawn.end() ? id : its->first;
}

CFaceDetectionController::CFaceDetectionController(std::shared_ptr<CCatalogPeople> people)
    : m_people(std::move(people))
{
    ListenToCatalog();
}

CFaceDetectionController::~CFaceDetectionController()
{
    m_people->Faces().RemoveListener(m_faceListener);
    m_people->Persons().RemoveListener(m_personListener);
    m_port.Close();
    m_threads.QuitAll(true); // after the last change
}

// News come from any thread and in any number.
void CFaceDetectionController::ListenToCatalog()
{
    const auto tell = [this, port = m_port, hasNews = m_hasNews](const auto&...) {
        if (!hasNews->exchange(true))
            port.Post([this, hasNews] {
                *hasNews = false;
                ReadAgain();
            });
    };
    m_faceListener = m_people->Faces().AddListener({.workStarted = tell,
        .workEnded = tell,
        .facesReplaced = tell,
        .nothingStored = tell,
        .faceBoxChanged = tell,
        .manualFaceAdded = tell,
        .faceRemoved = tell,
        .facesRemoved = tell,
        .descriptorsRemoved = {},
        .descriptorsChanged = {},
        .thumbnailsMade = {},
        .modelProblemChanged = tell});
    m_personListener = m_people->Persons().AddListener({.personsLoaded = tell,
        .personAdded = {},
        .personDeleted = tell,
        .personRenamed = tell,
        .thumbnailSet = {},
        .faceUnassigned = tell,
        .manualFaceUnassigned = tell,
        .faceAssigned = tell,
        .facesAssigned = tell,
        .manualFaceAssigned = tell,
        .manualFacesAssigned = tell,
        .statesChanged = tell});
}

void CFaceDetectionController::SetPicture(const DirEntryRefCountPtr& entry, int page)
{
    if (m_picture ? entry == m_picture->entry && page == m_picture->page : entry.IsEmpty())
        return;
    Q_EMIT Leaving();
    m_picture.reset();
    if (entry) {
        m_picture = std::make_shared<Picture>();
        m_picture->entry = entry;
        m_picture->page = page;
    }
    m_pixels = {};
    m_contents = {.state = entry ? State::Searching : State::NoPicture};
    m_highlighted = {};
    m_changes = 0;
    Q_EMIT Changed();
    ReadAgain();
}

void CFaceDetectionController::SetPixels(const orv::CDIBPtr& pixels)
{
    if (pixels == m_pixels)
        return;
    m_pixels = pixels;
    Q_EMIT Changed();
}

// ---- What is there

ShownFace* CFaceDetectionController::Find(FaceID id)
{
    const auto face = std::ranges::find(m_contents.faces, id, &ShownFace::id);
    return face == m_contents.faces.end() ? nullptr : &*face;
}

const ShownFace* CFaceDetectionController::FindFace(FaceID id) const
{
    return const_cast<CFaceDetectionController*>(this)->Find(id);
}

QImage CFaceDetectionController::GetFacePicture(FaceID id) const
{
    const ShownFace* const face = FindFace(id);
    return face ? orv::ToQImage(CropManualFaceThumbnail(m_pixels, ToBox(face->place))) : QImage();
}

QStringList CFaceDetectionController::GetPersonNames() const
{
    return m_people->Persons().GetAllPersonNames();
}

auto CFaceDetectionController::Read(Picture& picture, CCatalogPeople& people) -> Contents
{
    const DirEntryRefCountPtr& entry = picture.entry;
    const auto stored = ReadFaces(entry, picture.page, people.Persons());
    Contents contents{.state = State::Searched};
    for (const StoredFace& face : stored.value_or(std::vector<StoredFace>()))
        contents.faces.push_back({.id = picture.ToShown(face.record.FACE_ID),
            .place = ::IsInPicture(face.record) ? ToPlace(face.record.display) : QRectF(),
            .name = face.name,
            .isSuggested = face.state == FaceAssignment::Suggested});
    std::ranges::stable_sort(contents.faces, {},
        [](const ShownFace& face) { return std::pair(!face.IsInPicture(), face.place.center().x()); });
    if (!contents.faces.empty())
        return contents;
    if (entry->IsExcluded() || entry->IsOnUnmountedVolume() || !stored)
        contents.state = State::Unavailable;
    else if (!CanDetectFaces(*entry))
        contents.state = entry->IsCatalogable() && !CPrivateFolderRoot::IsPrivate(*entry) ? State::WrongFormat
                                                                                          : State::WrongFolder;
    else if (IsFaceDetectionUpToDate(entry, false))
        contents.state = State::Searched;
    else if (contents.problem = people.Faces().GetModelProblem(); !contents.problem.isEmpty())
        contents.state = State::NoModels;
    else {
        if (people.Faces().GetSettings().detection && !std::exchange(picture.wasQueued, true))
            people.QueueFirst(entry);
        contents.state = people.GetProgress().waiting > 0 ? State::Searching : State::NotSearched;
    }
    return contents;
}

void CFaceDetectionController::ReadAgain()
{
    if (!m_picture || m_changes > 0)
        return; // the last change reads it
    if (std::exchange(m_isReading, true)) {
        m_isOutdated = true;
        return;
    }
    Enqueue([this, port = m_port, picture = m_picture, people = m_people] {
        port.Post([this, picture, contents = Read(*picture, *people)] {
            m_isReading = false;
            if (std::exchange(m_isOutdated, false) || picture != m_picture)
                return ReadAgain();
            if (m_changes > 0 || contents == m_contents)
                return;
            m_contents = contents;
            Q_EMIT Changed();
        });
    });
}

// ---- Changes

void CFaceDetectionController::Enqueue(std::function<void()> work)
{
    const std::lock_guard lock(m_queue->lock);
    m_queue->work.push_back(std::move(work));
    if (std::exchange(m_queue->isRunning, true))
        return;
    m_threads.Start(u"Faces of a picture"_s, [queue = m_queue](auto&) {
        for (;;) {
            std::function<void()> next;
            {
                const std::lock_guard guard(queue->lock);
                if (queue->work.empty()) {
                    queue->isRunning = false;
                    return;
                }
                next = std::move(queue->work.front());
                queue->work.pop_front();
            }
            next();
        }
    });
}

void CFaceDetectionController::Change(std::function<bool(Picture&, CCatalogPeople&)> change)
{
    ++m_changes;
    Q_EMIT Changed();
    Q_EMIT Storing(++m_unstored);
    Enqueue([this, port = m_port, picture = m_picture, people = m_people, change = std::move(change)] {
        port.Post([this, picture, succeeded = change(*picture, *people)] {
            Q_EMIT Storing(--m_unstored);
            if (picture == m_picture && --m_changes == 0)
                ReadAgain();
            if (!succeeded)
                Q_EMIT Refused(picture->entry);
        });
    });
}

FaceID CFaceDetectionController::AddFace(const QRectF& place)
{
    if (!m_picture)
        return {};
    const FaceID id{--m_lastDrawn};
    m_contents.faces.push_back({.id = id, .place = place});
    Change([=](Picture& picture, CCatalogPeople& people) {
        const FaceID stored = people.Faces().AddManualFace(picture.entry, ToBox(place), picture.page, {});
        if (stored.value == 0)
            return false;
        picture.drawn[id] = stored;
        people.MakeThumbnails(picture.entry);
        return true;
    });
    return id;
}

void CFaceDetectionController::MoveFace(FaceID id, const QRectF& place)
{
    ShownFace* const face = Find(id);
    if (!face || face->place == place)
        return;
    face->place = place;
    Change([=](Picture& picture, CCatalogPeople& people) {
        if (!people.Faces().UpdateFaceBox(picture.entry, picture.ToStored(id), ToBox(place), {}))
            return false;
        people.MakeThumbnails(picture.entry);
        return true;
    });
}

void CFaceDetectionController::RemoveFace(FaceID id)
{
    if (std::erase_if(m_contents.faces, [=](const ShownFace& face) { return face.id == id; }) != 0)
        Change([=](Picture& picture, CCatalogPeople& people) {
            return people.Faces().RemoveFace(picture.entry, picture.ToStored(id));
        });
}

namespace {

// What the catalog says of it now counts, not what was shown.
template<class Do>
bool WithStored(const DirEntryRefCountPtr& entry, int page, FaceID id, CCatalogPeople& people, const Do& act)
{
    const auto faces = ReadFaces(entry, page, people.Persons());
    if (!faces)
        return false;
    const auto face = std::ranges::find(*faces, id, [](const StoredFace& one) { return one.record.FACE_ID; });
    return face != faces->end() && act(*face);
}

} // namespace

void CFaceDetectionController::NameFace(FaceID id, const QString& name)
{
    ShownFace* const face = Find(id);
    if (!face || (face->name == name.trimmed() && !face->isSuggested))
        return;
    face->name = name.trimmed();
    face->isSuggested = false;
    Change([=](Picture& picture, CCatalogPeople& people) {
        return WithStored(picture.entry, picture.page, picture.ToStored(id), people,
            [&](const StoredFace& stored) { return ::NameFace(people, picture.entry, stored, name); });
    });
}

void CFaceDetectionController::AnswerSuggestion(FaceID id, bool isRight)
{
    const ShownFace* const face = Find(id);
    if (!face || !face->isSuggested)
        return;
    Change([=](Picture& picture, CCatalogPeople& people) { // it stays a suggestion until the catalog agrees
        return WithStored(picture.entry, picture.page, picture.ToStored(id), people,
            [&](const StoredFace& stored) { return ::AnswerSuggestion(people, stored, isRight); });
    });
}

void CFaceDetectionController::Highlight(FaceID id)
{
    if (std::exchange(m_highlighted, id) != id)
        Q_EMIT Highlighted();
}
